#include "edit/pdf-redact/plan/occurrences.h"

#include <algorithm>
#include <unordered_set>

namespace pdf_redact {
namespace {

using pdf_manip::text_run::MarkedContent;
using search_redact::TextMatcher;
using tavorine_extract::text::Separation;
using Characters = std::span<const PositionedChar>;

// Beyond this, a box could not be written as reals.
constexpr Rect kPaintable = {-1e37, -1e37, 1e37, 1e37};

void add_match(const Scan& scan, Characters match, Occurrences& found) {
  ++found.count;
  bool is_new_line = true;
  for (const PositionedChar& character : match) {
    found.shows[scan.glyphs[character.glyph].show] = true;
    is_new_line |= character.separation == Separation::NewLine;
    if (!kPaintable.contains(character.box)) continue;
    if (std::exchange(is_new_line, false)) found.boxes.push_back(character.box);
    found.boxes.back() = found.boxes.back().unite(character.box);
  }
}

// An /ActualText around a match of the glyphs goes with that match, and makes no second one. Any
// other that has a part in a match takes all its glyphs along.
void add_by_actual_text(const TextMatcher& matcher, const Scan& scan, Characters told,
                        Occurrences& found) {
  std::unordered_set<std::optional<uint32_t>> settled = {std::nullopt};
  for (size_t i = 0; i < scan.shows.size(); ++i) {
    if (found.shows[i]) settled.insert(scan.actual_text_of(scan.shows[i]));
  }
  std::unordered_set<std::optional<uint32_t>> matched;
  for (const auto [start, end] : matcher.find_among(told)) {
    if (start == end) continue;
    bool is_new = false;
    const size_t last = scan.glyphs[told[end - 1].glyph].show;
    for (size_t i = scan.glyphs[told[start].glyph].show; i <= last; ++i) {
      const auto owner = scan.actual_text_of(scan.shows[i]);
      if (settled.contains(owner)) continue;
      matched.insert(owner);
      is_new = true;
    }
    if (is_new) add_match(scan, told.subspan(start, end - start), found);
  }
  for (size_t i = 0; i < scan.shows.size(); ++i) {
    if (matched.contains(scan.actual_text_of(scan.shows[i]))) found.shows[i] = true;
  }
}

}  // namespace

Result<Occurrences> find_occurrences(const TextMatcher& matcher,
                                     tavorine_extract::text::Extractor& extractor, const Page& page,
                                     const Scan& scan) {
  Occurrences found{.shows = std::vector<bool>(scan.shows.size())};
  TRY_ASSIGN(const auto characters, extractor.characters(page, scan));
  for (const auto [start, end] : matcher.find_among(characters)) {
    add_match(scan, Characters(characters).subspan(start, end - start), found);
  }
  const auto has_text = [](const MarkedContent& marked) {
    return marked.with_actual_text.has_value();
  };
  if (std::ranges::any_of(scan.marked_content, has_text)) {
    TRY_ASSIGN(const auto told, tavorine_extract::text::with_actual_texts(page, scan, characters));
    add_by_actual_text(matcher, scan, told, found);
  }
  return found;
}

}  // namespace pdf_redact
