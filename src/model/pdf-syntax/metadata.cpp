/*
 * Fills a Metadata from the information dictionary, looking up each field on its own, so that a
 * missing or mistyped one stays empty without affecting the others.
 */
#include "model/pdf-syntax/metadata.h"

#include "model/pdf-syntax/object/object.h"

namespace pdf_syntax {

Metadata Metadata::from_info(const Dict& info) {
  const auto text = [&](std::string_view key) {
    const auto string = info.get<String>(key);
    return string ? std::optional(support::to_vector(string->bytes())) : std::nullopt;
  };
  // Empty too if the string is no date, such as one without "D:".
  const auto date = [&](std::string_view key) {
    const auto string = info.get<String>(key);
    return string ? DateTime::from_bytes(string->bytes()) : std::nullopt;
  };
  return {
      .creation_date = date("CreationDate"),
      .modification_date = date("ModDate"),
      .title = text("Title"),
      .author = text("Author"),
      .subject = text("Subject"),
      .keywords = text("Keywords"),
      .creator = text("Creator"),
      .producer = text("Producer"),
  };
}

}  // namespace pdf_syntax
