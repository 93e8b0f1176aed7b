// The quotation marks, apostrophes and dashes of a replacement. People type "O'Neill" in the place
// of "O’Brien", in a font that often has the "’" alone.
#pragma once

#include <string>
#include <string_view>

namespace pdf_manip::text_edit {

// The replacement with such signs of the old text in the place of those that are typed for them.
// Quotation marks and apostrophes take one that stands on the same side of a word, or stay as typed
// if there is none. Dashes go by their order. If it has more, they start again. A printed sign in
// it is meant as it is, and so are all of them if nothing else changes.
std::string with_signs_of(std::string_view old_text, std::string_view replacement);

}  // namespace pdf_manip::text_edit
