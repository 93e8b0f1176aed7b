/*
 * Passes the glyphs of a scan, show by show, to support::MisplacedTexts and keeps what it tells of
 * the misplaced ones. Paragraph and /ActualText are brought up to date before the glyphs of a
 * show, so that each glyph is judged under its own.
 */
#include "edit/pdf-manip/scan/misplaced_texts.h"

#include <optional>
#include <utility>

#include "base/support/misplaced_texts.h"
#include "base/support/work.h"

namespace pdf_manip::text_run {

std::unordered_map<uint32_t, std::optional<std::string>> find_misplaced_texts(const Scan& scan) {
  std::unordered_map<uint32_t, std::optional<std::string>> texts;
  support::MisplacedTexts page;
  std::optional<uint32_t> paragraph;
  std::optional<uint32_t> owner;
  for (const Show& show : scan.shows) {
    const auto next_paragraph =
        show.marked_content ? scan.marked_content[*show.marked_content].with_mcid : std::nullopt;
    // Shows in a row with the same MCID, or with none, stay in one paragraph.
    if (std::exchange(paragraph, next_paragraph) != next_paragraph) page.start_paragraph();
    const auto next_owner = scan.actual_text_of(show);
    if (std::exchange(owner, next_owner) != next_owner) {
      page.end_actual_text();
      if (owner) {
        std::string text = scan.marked_content[*owner].properties["ActualText"].text().value_or("");
        support::spend_memory(text.size());
        page.start_actual_text(std::move(text));
      }
    }
    for (uint32_t i = show.first_glyph; i < show.first_glyph + show.glyph_count; ++i) {
      const Code& code = *scan.glyphs[i].code;
      // The question after this names no glyph, so this call has to come first.
      const std::string* text = page.text_of({show.state.font, code.value}, code.text);
      if (!page.is_misplaced()) continue;
      constexpr size_t kBytesPerGlyph = 80;
      support::spend_memory(kBytesPerGlyph + (text ? text->size() : 0));
      // A null text is entered as well: a glyph that is misplaced without a known text differs
      // from one that has no entry.
      texts.emplace(i, text ? std::optional(*text) : std::nullopt);
    }
  }
  return texts;
}

}  // namespace pdf_manip::text_run
