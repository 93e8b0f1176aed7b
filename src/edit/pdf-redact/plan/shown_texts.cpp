#include "edit/pdf-redact/plan/shown_texts.h"

#include "base/support/work.h"

namespace pdf_redact {

using pdf_manip::text_run::Code;
using pdf_manip::text_run::Font;

void add_stated_text(const Font& font, const Code& code, tounicode::CodeTexts& texts) {
  auto text = font.stated_text(code);
  if (!text) return;
  // The font keeps as much for the code as is kept here.
  support::spend_memory(2 * (sizeof(Code) + text->size()));
  texts.emplace(tounicode::SourceCode{code.value, code.length}, *std::move(text));
}

void ShownTexts::note(const Scan& scan, const Choice& removed) {
  for (const auto& show : scan.shows) {
    const Font& font = *show.state.font;
    if (!font.dict()["ToUnicode"]) continue;
    OfFont& known = fonts_[font.dict().dict()];
    for (uint32_t i = show.first_glyph; i < show.first_glyph + show.glyph_count; ++i) {
      const auto& code = *scan.glyphs[i].code;
      const auto [is_shown, is_new] = known.is_shown.try_emplace(&code);
      if (is_new) known.is_drawn_by_text |= font.is_drawn_by_text(code);
      if (!removed[i] && !std::exchange(is_shown->second, true)) {
        add_stated_text(font, code, known.texts);
      }
    }
  }
}

const tounicode::CodeTexts* ShownTexts::of(const Lookup& font) const {
  const auto known = fonts_.find(font.dict());
  return known != fonts_.end() && known->second.is_drawn_by_text ? &known->second.texts : nullptr;
}

}  // namespace pdf_redact
