/*
 * Finds the marked content whose /ActualText has to go when a range of glyphs is replaced. The
 * glyphs are first grouped by the marked content that speaks for them, nested ones included, and
 * each group is then checked. An empty text over a second copy is passed over, and one that cannot
 * be removed makes the whole answer nothing. Copied texts and the longer searches are charged to
 * the limits on memory and work.
 */
#include "edit/pdf-manip/text_edit/actual_texts.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/work.h"

namespace pdf_manip::text_edit {
namespace {

using text_run::Glyph;
using text_run::MarkedContent;
using text_run::Scan;
using text_run::Show;

// A property that gives no text reads as an empty one.
std::string told_by(const MarkedContent& marked) {
  std::string text = marked.properties["ActualText"].text().value_or("");
  support::spend_memory(text.size());
  return text;
}

// The glyphs among these that have an /ActualText, by marked content. One can lie in another.
std::map<uint32_t, GlyphRange> glyphs_by_owner(const Scan& scan, GlyphRange glyphs) {
  constexpr uint64_t kWorkPerOwner = 50;
  std::map<uint32_t, GlyphRange> owned;
  for (uint32_t i = glyphs.first; i <= glyphs.last; ++i) {
    for (auto owner = scan.actual_text_of(scan.show_of(scan.glyphs[i])); owner;) {
      support::spend_work(kWorkPerOwner);
      // Only the first glyph of an owner makes an entry, and later ones move its end: glyphs 3 to
      // 5 give {3, 3}, then {3, 4} and {3, 5}. A glyph within two nested owners widens both
      // ranges.
      owned.try_emplace(*owner, GlyphRange{i, i}).first->second.last = i;
      const auto outer = scan.marked_content[*owner].parent;
      owner = outer ? scan.marked_content[*outer].with_actual_text : std::nullopt;
    }
  }
  return owned;
}

bool shows_nothing_else(const Scan& scan, const MarkedContent& marked, GlyphRange glyphs) {
  const auto is_in = [&](uint32_t glyph) {
    // For glyph 0 the index before it wraps round to the largest number, which this bound turns
    // away like the one past the last glyph.
    if (glyph >= scan.glyphs.size()) return false;
    const Show& show = scan.show_of(scan.glyphs[glyph]);
    return show.container == marked.container && show.op_index > marked.op_index &&
           show.op_index < marked.end;
  };
  // With glyphs 5 to 8 replaced, neither 4 nor 9 may lie inside, or the text would speak for
  // glyphs that stay. A first glyph drawn by a form within the marked content has another
  // container, and fails too.
  if (!is_in(glyphs.first) || is_in(glyphs.first - 1) || is_in(glyphs.last + 1)) return false;

  constexpr uint64_t kWorkPerOperation = 10;
  const auto operations = scan.containers[marked.container].content.operations();
  const size_t end = std::min<size_t>(marked.end, operations.size());
  const auto enclosed = operations.subspan(marked.op_index, end - marked.op_index);
  support::spend_work(kWorkPerOperation * enclosed.size());
  // Anything else painted in between may be part of what the text speaks for.
  return std::ranges::none_of(enclosed, content_editor::is_painter, &Operation::op);
}

// Whether capitals stand for small letters, or the other way round. They do not tell how to show
// any others.
bool differs_by_case_alone(const Scan& scan, GlyphRange glyphs, std::string_view told) {
  const auto letters_of = [](std::string_view text) {
    std::u32string letters = support::to_utf32(support::to_plain_letters(text));
    std::erase_if(letters, support::is_whitespace);
    return letters;
  };
  std::string shown;
  for (uint32_t i = glyphs.first; i <= glyphs.last; ++i) shown += scan.glyphs[i].code->text;
  const std::u32string letters = letters_of(shown);
  const std::u32string others = letters_of(told);
  // Equal letters do not count. "ADA QUILL" shown for "AdaQuill" does, as blanks are dropped and
  // only the case differs.
  return letters != others &&
         std::ranges::equal(letters, others, {}, support::fold_case, support::fold_case);
}

// Whether the same is printed elsewhere in its place, as where text is to look bold, and is not
// silent there.
bool is_second_copy(const Scan& scan, uint32_t index) {
  constexpr uint32_t kMostBetween = 4000;  // as many as a full page has
  constexpr double kFarthest = 0.25;       // in heights of the glyph
  constexpr uint64_t kWorkPerGlyph = 5;
  constexpr uint64_t kWorkPerCell = 100;
  const Glyph& glyph = scan.glyphs[index];
  if (glyph.code->is_blank) return false;
  const geometry::Rect cell = scan.cell(glyph);
  // The smaller number is taken off so that the index cannot fall below 0: glyph 100 searches from
  // 0, and glyph 5000 from 1000.
  const uint32_t first = index - std::min(index, kMostBetween);
  const size_t end = std::min<size_t>(scan.glyphs.size(), index + kMostBetween);
  support::spend_work(kWorkPerGlyph * (end - first));
  return std::any_of(scan.glyphs.begin() + first, scan.glyphs.begin() + end,
                     [&](const Glyph& other) {
                       // Leaving out its own show also leaves out the glyph itself. These cheap
                       // tests come before the cells, which cost more work.
                       if (other.show == glyph.show || other.code->text != glyph.code->text)
                         return false;
                       support::spend_work(kWorkPerCell);
                       const geometry::Point offset = scan.cell(other).center() - cell.center();
                       // In a cell 12 high the centers must be less than 3 apart. The negation
                       // also turns away a NaN distance.
                       if (!(std::hypot(offset.x, offset.y) < kFarthest * cell.height()))
                         return false;
                       const auto owner = scan.actual_text_of(scan.show_of(other));
                       // A copy under an empty /ActualText is silent as well, so it cannot be the
                       // one that is read.
                       return !owner || !told_by(scan.marked_content[*owner]).empty();
                     });
}

}  // namespace

std::optional<std::vector<uint32_t>> removable_actual_texts(const Scan& scan, GlyphRange glyphs) {
  std::vector<uint32_t> removable;
  for (const auto& [owner, owned] : glyphs_by_owner(scan, glyphs)) {
    const MarkedContent& marked = scan.marked_content[owner];
    const std::string told = told_by(marked);
    if (told.empty() && is_second_copy(scan, owned.first)) continue;
    const Operation& start =
        scan.containers[marked.container].content.operations()[marked.op_index];
    // A name instead of a dictionary points to properties in the resources, which other marked
    // content can share.
    if (!start.operand().is<Dictionary>() || !shows_nothing_else(scan, marked, owned) ||
        differs_by_case_alone(scan, owned, told)) {
      return std::nullopt;
    }
    removable.push_back(owner);
  }
  return removable;
}

}  // namespace pdf_manip::text_edit
