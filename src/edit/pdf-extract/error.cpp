/*
 * Builds the two errors of text extraction, each pairing a kind that callers can test with a
 * finished message that names the page.
 */
#include "edit/pdf-extract/error.h"

#include <fmt/core.h>

namespace tavorine_extract::error {

ExtractError ExtractError::page_out_of_range(uint64_t page, size_t page_count) {
  return {PageOutOfRange,
          fmt::format("page {} out of range (document has {} pages)", page, page_count)};
}

ExtractError ExtractError::unreadable(uint64_t page, std::string_view reason) {
  return {Unreadable, fmt::format("cannot read the text of page {}: {}", page, reason)};
}

}  // namespace tavorine_extract::error
