#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "api/pdf-engine/text/extraction_device.h"

namespace pdf_engine::text {

// What a search looks for, in either case, and the ways in which a page can have it. Any thread may
// use it.
class SearchTerm {
 public:
  explicit SearchTerm(std::string_view term);

  // For a page that is read with Detail::Seams.
  bool is_on(const PageContent& page) const;

 private:
  // An order of the term's characters that a page can have.
  struct Order {
    explicit Order(std::string_view text);

    std::string letters;
    std::vector<std::u32string> kinds;  // what each of them may be on a page
    std::string in_ascii;               // as a page in ASCII has them
  };

  // With one character for those that the search never tells apart.
  std::string comparable(std::string_view text) const;
  bool is_in_text(std::string_view text) const;
  // For comparable texts.
  bool is_in_letters(std::string_view letters) const;
  bool is_among_right_to_left(std::string_view letters) const;

  std::vector<Order> orders_;  // the first one as it is read
  // From this character on, vowel points count for nothing.
  char32_t first_optional_point_ = 0x110000;
  bool has_digit_ = false;
  bool has_turnable_brackets_ = false;
  // Whether its place among right-to-left letters can change the order in which it is read.
  bool may_be_read_otherwise_ = false;
};

}  // namespace pdf_engine::text
