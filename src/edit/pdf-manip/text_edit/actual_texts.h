// The /ActualText of text that an edit replaces. It must go too, as other readers would copy it in
// place of the new text.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "edit/pdf-manip/text_edit/page_text.h"

namespace pdf_manip::text_edit {

// The marked content that has one for some of the glyphs, by index. Not so where an empty one only
// silences text that is printed again: it stays for the new text. Nothing if one says more than
// that, so that the glyphs cannot be replaced.
std::optional<std::vector<uint32_t>> removable_actual_texts(const text_run::Scan& scan,
                                                            GlyphRange glyphs);

}  // namespace pdf_manip::text_edit
