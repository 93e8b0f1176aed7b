/*
 * Finds lines whose letters are set apart by extra spacing. It cuts the glyphs into runs wherever
 * gap_before() gives nothing, collects the gaps within a run that may tell letters from words, and
 * lets LineSpacing judge them together with the text. Runs with a positive letter spacing are
 * returned as ranges of glyph indices that leave out their end.
 */
#include "edit/pdf-manip/scan/spaced_lines.h"

#include <cmath>

#include "base/support/line_spacing.h"
#include "base/support/words.h"
#include "base/support/work.h"

namespace pdf_manip::text_run {

std::vector<SpacedLine> find_spaced_lines(const Scan& scan) {
  constexpr double kMaxOverlap = 0.25;
  constexpr uint64_t kWorkPerGap = 200;
  const std::vector<Glyph>& glyphs = scan.glyphs;
  // In em, before the glyph at a place. Nothing if that starts another line.
  const auto gap_before = [&](size_t i) -> std::optional<double> {
    if (i == glyphs.size()) return std::nullopt;
    // Most glyphs start where the last one ends.
    const Glyph& previous = glyphs[i - 1];
    const double end = previous.pen + scan.show_of(previous).state.width(*previous.code);
    if (glyphs[i].show == previous.show && glyphs[i].pen == end) return 0;
    support::spend_work(kWorkPerGap);
    const auto gap = scan.gap(previous, glyphs[i]);
    // An empty optional compares less than any number, so a missing gap ends the line here. So
    // does an overlap of 0.3 em, unless the glyph adds to a letter.
    const bool goes_on = gap > -kMaxOverlap || (gap && adds_to_letter(glyphs[i]));
    return goes_on && gap < support::LineSpacing::kWidestGap ? gap : std::nullopt;
  };
  // Some fonts name their blank a tab.
  const auto text_of = [](const Glyph& glyph) {
    return glyph.code->is_blank ? " " : std::string_view(glyph.code->text);
  };
  const auto on_page = [&](const Glyph& glyph) -> support::LineSpacing::Glyph {
    const double width = std::abs(glyph.code->width) / scan.show_of(glyph).state.font->em();
    return {text_of(glyph), scan.on_page(width, glyph).width};
  };

  std::vector<SpacedLine> lines;
  support::LineSpacing spacing;
  for (size_t start = 0, end = 0; start < glyphs.size(); start = end) {
    spacing.clear();
    for (end = start + 1; const auto gap = gap_before(end); ++end) {
      // No more gaps are needed, but the loop still has to reach the end of the line, as the next
      // one starts there.
      if (spacing.touches_blank()) continue;
      const Glyph& previous = glyphs[end - 1];
      const Glyph& next = glyphs[end];
      const bool is_beside_blank = previous.code->is_blank != next.code->is_blank;
      // Next to a blank the size of the gap does not matter, only whether the letters may be
      // spaced there. Elsewhere it has to reach kLeastWordGap.
      if (is_beside_blank ? adds_to_letter(previous) || !scan.may_space_letters(previous, next)
                          : *gap < support::kLeastWordGap) {
        continue;
      }
      spacing.add(on_page(previous), scan.on_page(*gap, previous), on_page(next));
    }
    if (!spacing.may_be_spaced()) continue;
    std::string text;
    for (size_t i = start; i < end; ++i) text += text_of(glyphs[i]);
    const double letter_spacing = spacing.letter_spacing(text);
    if (letter_spacing > 0) {
      lines.push_back({static_cast<uint32_t>(start), static_cast<uint32_t>(end), letter_spacing});
    }
  }
  return lines;
}

}  // namespace pdf_manip::text_run
