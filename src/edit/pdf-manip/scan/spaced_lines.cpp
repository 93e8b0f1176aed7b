#include "edit/pdf-manip/scan/spaced_lines.h"

#include "base/support/line_spacing.h"
#include "base/support/words.h"
#include "base/support/work.h"

namespace pdf_manip::text_run {

std::vector<SpacedLine> find_spaced_lines(const Scan& scan) {
  constexpr double kMaxOverlap = 0.25;
  constexpr uint64_t kWorkPerGlyph = 200;
  const std::vector<Glyph>& glyphs = scan.glyphs;
  // In em, before the glyph at a place. Nothing if that starts another line.
  const auto gap_before = [&](size_t i) {
    const auto gap = i < glyphs.size() ? scan.gap(glyphs[i - 1], glyphs[i]) : std::nullopt;
    return gap > -kMaxOverlap && gap < support::LineSpacing::kWidestGap ? gap : std::nullopt;
  };
  const auto is_beside_blank = [&](size_t i) {
    return glyphs[i - 1].code->is_blank != glyphs[i].code->is_blank &&
           !adds_to_letter(glyphs[i - 1]) && scan.may_space_letters(glyphs[i - 1], glyphs[i]);
  };

  std::vector<SpacedLine> lines;
  size_t end = 0;  // of the last line that was looked at
  for (size_t i = 1; i < glyphs.size(); ++i) {
    // Hardly any line has a gap after its blanks.
    if (!glyphs[i - 1].code->is_blank || !is_beside_blank(i) ||
        !(gap_before(i) >= support::kLeastWordGap)) {
      continue;
    }
    size_t start = i - 1;
    while (start > end && gap_before(start)) --start;
    support::LineSpacing spacing;
    size_t letters = 1;
    for (end = start + 1; const auto gap = gap_before(end); ++end) {
      const support::LineSpacing::Gap on_page = scan.on_page(*gap, glyphs[end - 1]);
      letters += !adds_to_letter(glyphs[end]);
      spacing.add(on_page, glyphs[end - 1].code->text, glyphs[end].code->text);
      if (!is_beside_blank(end)) continue;
      const TextState& state = scan.show_of(glyphs[end]).state;
      spacing.add_beside_blank(on_page, glyphs[end - 1].code->is_blank,
                               state.char_spacing / state.em());
    }
    support::spend_work(kWorkPerGlyph * (end - start));
    const double letter_spacing = spacing.letter_spacing(letters);
    if (letter_spacing > 0) {
      lines.push_back({static_cast<uint32_t>(start), static_cast<uint32_t>(end), letter_spacing});
    }
    i = end;
  }
  return lines;
}

}  // namespace pdf_manip::text_run
