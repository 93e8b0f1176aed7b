#include "edit/pdf-redact/plan/occurrences.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

namespace pdf_redact {
namespace {

using pdf_manip::text_run::MarkedContent;
using search_redact::Match;
using search_redact::TextMatcher;
using tavorine_extract::text::Separation;
using Characters = std::span<const PositionedChar>;

// Around slanted text, a common box would take in its neighbours.
bool share_a_box(const Rect& box, const Rect& character) {
  constexpr double kMaxGrowth = 1.5;
  const Rect both = box.unite(character);
  return both.width() <= kMaxGrowth * character.width() ||
         both.height() <= kMaxGrowth * character.height();
}

void add_match(Characters match, Occurrences& found) {
  ++found.count;
  bool is_new_line = true;
  for (const PositionedChar& character : match) {
    found.glyphs[character.glyph] = true;
    is_new_line |= character.separation == Separation::NewLine;
    if (!is_paintable(character.box)) continue;
    if (std::exchange(is_new_line, false) || !share_a_box(found.boxes.back(), character.box)) {
      found.boxes.push_back(character.box);
    }
    found.boxes.back() = found.boxes.back().unite(character.box);
  }
}

// Finds the glyphs without text that belong to a match. Some producers give the text of a whole
// word or line to one of its glyphs, and others draw a vowel sign in parts.
class TextlessGlyphs {
 public:
  TextlessGlyphs(const Scan& scan, Characters characters) : scan_(scan), characters_(characters) {}

  // The match with those glyphs as further characters. Fails if they stand apart, and so may be of
  // this match or of none.
  Result<std::vector<PositionedChar>> join(Match match) const {
    std::vector<PositionedChar> whole;
    uint32_t low = match.start == 0 ? 0 : characters_[match.start - 1].glyph + 1;
    for (size_t i = match.start; i < match.end; ++i) {
      PositionedChar character = characters_[i];
      const uint32_t high =
          i + 1 == characters_.size() ? scan_.glyphs.size() : characters_[i + 1].glyph;
      const uint32_t first = std::min(character.glyph, first_joined_to(character.glyph, low));
      TRY(check_apart(low == 0 ? 0 : end_joined_to(low - 1, first), first));
      for (uint32_t k = first; k < character.glyph; ++k) {
        add(k, std::exchange(character.separation, Separation::None), whole);
      }
      whole.push_back(character);
      low = end_joined_to(character.glyph, high);
      for (uint32_t k = character.glyph + 1; k < low; ++k) add(k, Separation::None, whole);
      TRY(check_apart(low, high == scan_.glyphs.size() ? high : first_joined_to(high, low)));
    }
    return whole;
  }

 private:
  // Whether the glyph goes on where the one before it ends.
  bool is_joined(uint32_t glyph) const {
    constexpr double kMaxGapInEm = 1;
    const auto& previous = scan_.glyphs[glyph - 1];
    const auto& next = scan_.glyphs[glyph];
    return scan_.show_of(previous).state.font == scan_.show_of(next).state.font &&
           scan_.separation(previous, next, kMaxGapInEm) == Separation::None;
  }
  uint32_t first_joined_to(uint32_t glyph, uint32_t low) const {
    while (glyph > low && is_joined(glyph)) --glyph;
    return glyph;
  }
  uint32_t end_joined_to(uint32_t glyph, uint32_t high) const {
    for (++glyph; glyph < high && is_joined(glyph);) ++glyph;
    return glyph;
  }

  // A code that the map merely lacks is likely to be a bullet or a space.
  Result<> check_apart(uint32_t first, uint32_t end) const {
    for (uint32_t i = first; i < end; ++i) {
      if (!scan_.glyphs[i].code->is_text_stated) continue;
      return fail(RedactError::unsupported_to_unicode(
          scan_.show_of(scan_.glyphs[i]).state.font_name,
          "it does not tell to which text a glyph beside a match belongs"));
    }
    return {};
  }

  void add(uint32_t glyph, Separation separation, std::vector<PositionedChar>& whole) const {
    whole.push_back(
        {.box = scan_.cell(scan_.glyphs[glyph]), .glyph = glyph, .separation = separation});
  }

  const Scan& scan_;
  Characters characters_;
};

// Visits each sequence with an /ActualText that a match runs into.
template <typename Visit>
void for_each_actual_text(const Scan& scan, Characters match, Visit visit) {
  std::optional<uint32_t> last_owner;
  const uint32_t last = scan.glyphs[match.back().glyph].show;
  for (uint32_t i = scan.glyphs[match.front().glyph].show; i <= last; ++i) {
    const auto owner = scan.actual_text_of(scan.shows[i]);
    if (owner && owner != last_owner) visit(*owner);
    last_owner = owner;
  }
}

// A match that the glyphs spell too makes no second one. An /ActualText that has a part in any
// other does not tell which of its glyphs that is, and takes them all along.
void add_by_actual_text(const TextMatcher& matcher, const Scan& scan, Characters characters,
                        std::span<const Match> spelt, Characters told, Occurrences& found) {
  std::unordered_map<uint32_t, size_t> spelt_in;
  for (const auto [start, end] : spelt) {
    if (start == end) continue;
    for_each_actual_text(scan, characters.subspan(start, end - start),
                         [&](uint32_t owner) { ++spelt_in[owner]; });
  }
  std::unordered_set<uint32_t> matched;
  for (const auto [start, end] : matcher.find_among(told)) {
    if (start == end) continue;
    const Characters match = told.subspan(start, end - start);
    bool is_new = false;
    for_each_actual_text(scan, match, [&](uint32_t owner) {
      size_t& unmet = spelt_in[owner];
      if (unmet > 0) {
        --unmet;
      } else {
        matched.insert(owner);
        is_new = true;
      }
    });
    if (is_new) add_match(match, found);
  }
  if (matched.empty()) return;
  for (size_t i = 0; i < scan.glyphs.size(); ++i) {
    const auto owner = scan.actual_text_of(scan.show_of(scan.glyphs[i]));
    if (owner && matched.contains(*owner)) found.glyphs[i] = true;
  }
}

}  // namespace

bool is_paintable(const Rect& box) { return Rect{-1e37, -1e37, 1e37, 1e37}.contains(box); }

Result<Occurrences> find_occurrences(const TextMatcher& matcher,
                                     tavorine_extract::text::Extractor& extractor, const Page& page,
                                     const Scan& scan) {
  Occurrences found{.glyphs = Choice(scan.glyphs.size())};
  TRY_ASSIGN(const auto characters, extractor.characters(page, scan));
  const std::vector<Match> spelt = matcher.find_among(characters);
  const TextlessGlyphs textless(scan, characters);
  for (const Match match : spelt) {
    TRY_ASSIGN(const auto whole, textless.join(match));
    add_match(whole, found);
  }
  const auto has_text = [](const MarkedContent& marked) {
    return marked.with_actual_text.has_value();
  };
  if (std::ranges::any_of(scan.marked_content, has_text)) {
    TRY_ASSIGN(const auto told, tavorine_extract::text::with_actual_texts(page, scan, characters));
    add_by_actual_text(matcher, scan, characters, spelt, told, found);
  }
  return found;
}

}  // namespace pdf_redact
