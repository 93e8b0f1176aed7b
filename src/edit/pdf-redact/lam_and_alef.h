// Most Arabic and Persian fonts draw lam and alef as one glyph. Many readers copy its letters in
// the wrong order: "األحمد" for "الأحمد".
#pragma once

#include <string>
#include <string_view>

namespace pdf_redact::search_redact {

// Whether the letters make such a glyph.
bool are_lam_and_alef(char32_t first, char32_t second);

// Whether a text was copied so. The article of one of its words tells it, also in "لألحمد" for
// "للأحمد". Other words can have these letters in either order.
bool has_turned_article(std::u32string_view text);

// A text as it would be copied so. All other letters keep their places.
std::string with_lam_and_alef_turned(std::string_view text);

}  // namespace pdf_redact::search_redact
