// The digits and letters of a replacement that have several kinds, such as the Persian and the
// Arabic ones. People type "1403" in the place of "۱۴۰۲", in a font that often has no other digits.
#pragma once

#include <string>
#include <string_view>

namespace pdf_manip::text_edit {

// The replacement, as long as it is, with the kinds of the old text in the place of those that are
// typed for them. They are meant as they are if nothing else changes, or if Latin letters come or
// go; words that take the place of others with such letters stay as typed, too.
std::string with_kinds_of(std::string_view old_text, std::string_view replacement);

}  // namespace pdf_manip::text_edit
