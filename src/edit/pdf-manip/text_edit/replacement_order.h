// In which order the characters of a replacement stand on the page.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "edit/pdf-manip/text_edit/covered_letters.h"
#include "edit/pdf-manip/text_edit/page_text.h"

namespace pdf_manip::text_edit {

struct Order {
  // Which characters of the line, as it is read, stand there from left to right.
  std::vector<uint32_t> as_seen(std::string_view line) const;
  // The text, as it is read, with the brackets that are drawn there: "(" opens Hebrew text as ")".
  std::string with_drawn_brackets(std::string_view text) const;
  // The same by the names that the font of the old text has for them, as far as `names_shapes`
  // tells.
  std::string with_named_brackets(std::string_view text) const;

  // Where lines start. Nothing if their characters stand as they are read.
  std::optional<bool> starts_on_right;
  // The right-to-left letter that lines follow on the page. Only for those that start on the right.
  std::string letter_before;
  // Whether the font of the old text names a bracket by its shape. Those of Hebrew and Arabic text
  // can name it by its meaning. Nothing if there is no telling: all fonts then get what is read,
  // but for brackets that come in pairs.
  std::optional<bool> names_shapes = true;
  // Whether the words and numbers of a line stand from right to left, whatever signs join them.
  bool turns_parts = false;
};

// A number that replaces itself stands as it did, and another one of its shape likewise.
// `match` describes the range, and `is_from_right` tells whether its last glyph stands to the left
// of its first one.
Order order_of_replacement(const PageText& page, TextRange range, const TextMatch& match,
                           bool is_from_right, std::string_view replacement,
                           CoveredLetters& letters);

}  // namespace pdf_manip::text_edit
