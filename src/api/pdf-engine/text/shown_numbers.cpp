/*
 * Gathers, from each text that a search of the page would look at, the runs between letters that
 * have a digit, and closes each with U+0000.
 */
#include "api/pdf-engine/text/shown_numbers.h"

#include <string_view>
#include <utility>

#include "api/pdf-engine/text/assembly.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"

namespace pdf_engine::text {
namespace {

void add_numbers(std::string_view text, std::string& numbers) {
  size_t end = numbers.size();  // of those that are complete
  bool has_digit = false;
  const auto finish = [&] {
    if (std::exchange(has_digit, false)) {
      numbers += '\0';
    } else {
      // Drops the run back to the last U+0000, so that "a-b 7" leaves only " 7".
      numbers.resize(end);
    }
    end = numbers.size();
  };
  const std::string plain = support::to_letters_and_soft_hyphens(text);
  for (std::string_view rest = plain; !rest.empty();) {
    const char32_t c = support::pop_code_point(rest);
    if (support::is_alphabetic(c)) {
      finish();
    } else {
      has_digit |= support::is_numeric(c);
      support::append_utf8(numbers, c);
    }
  }
  // No letter comes after the last run to close it.
  finish();
}

}  // namespace

std::string shown_numbers(const PageContent& page) {
  std::string numbers;
  for (std::string& text : texts_to_search(page.spans, page.rules)) {
    add_numbers(text, numbers);
    // Only a text with seams is read twice: "1", a seam and "2" then also give "12".
    if (std::erase(text, kSeam) > 0) add_numbers(text, numbers);
  }
  return numbers;
}

}  // namespace pdf_engine::text
