/*
 * Sorts the fonts that a page shows into typefaces by the traits their dictionaries state, and
 * finds a letter in a sister font if a font lacks it. The constructor fills the tables once from
 * the scan. After that only the cache of code_for changes, even though the method is const.
 */
#include "edit/pdf-manip/text_edit/typefaces.h"

#include <algorithm>
#include <array>
#include <map>
#include <optional>
#include <tuple>

#include "base/support/unicode.h"
#include "base/support/work.h"
#include "fonts/font-data/glyph_names.h"

namespace pdf_manip::text_edit {
namespace {

using text_run::Code;
using text_run::Font;

// What the fonts of one typeface have in common: the name, which may be missing, the weight, the
// box of all letters, and the em.
struct Traits {
  friend auto operator<=>(const Traits&, const Traits&) = default;

  // Borrowed from the font's dictionary. Traits live only as long as the map in the constructor.
  std::string_view name;
  std::optional<double> weight;
  std::optional<std::array<double, 4>> box;
  std::optional<std::array<double, 6>> type3_matrix;  // subsets of one font can differ in Font::em
  bool is_vertical;
};

Traits traits_of(const Font& font) {
  const Lookup descriptor = font.descriptor();
  const auto name = descriptor["FontName"].name();
  // Without its subset prefix, AAAAAA+Sans equals BAAAAA+Sans. BaseFont counts only where the
  // descriptor has no FontName.
  Traits traits{.name = font_data::strip_subset_prefix(
                    name ? *name : font.dict()["BaseFont"].name().value_or("")),
                .weight = descriptor["FontWeight"].number(),
                .is_vertical = font.is_vertical()};
  if (const auto box = descriptor["FontBBox"].rect()) {
    traits.box = {box->x0, box->y0, box->x1, box->y1};
  }
  if (font.dict()["Subtype"].name() == "Type3") {
    // A missing matrix counts as the usual 0.001. Fonts of other types leave the field empty and
    // so never equal a Type3 font.
    const auto m = font.dict()["FontMatrix"].matrix().value_or(geometry::Affine::scale(0.001));
    traits.type3_matrix = {m.a, m.b, m.c, m.d, m.e, m.f};
  }
  return traits;
}

}  // namespace

Typefaces::Typefaces(const text_run::Scan& scan) {
  std::map<Traits, size_t> known;
  for (const text_run::Show& show : scan.shows) {
    const Font& font = *show.state.font;
    // The index is a guess that the font starts a new typeface, corrected below if its traits are
    // known.
    const auto [entry, is_new] =
        fonts_.try_emplace(&font, Membership{typefaces_.size(), show.state.font_name});
    if (!is_new) continue;
    const Traits traits = traits_of(font);
    constexpr uint64_t kWorkPerFont = 2000;
    support::spend_work(kWorkPerFont + traits.name.size());
    size_t& typeface = entry->second.typeface;
    // Fonts without a name are not looked up, so each stays alone. With Sans, Sans and a nameless
    // font, the guesses are 0, 1 and 1: the second becomes 0, and the third keeps 1 and opens a
    // new typeface.
    if (!traits.name.empty()) typeface = known.try_emplace(traits, typeface).first->second;
    if (typeface == typefaces_.size()) typefaces_.emplace_back();
    typefaces_[typeface].push_back(&font);
  }
}

bool Typefaces::are_one(const Font& first, const Font& second) const {
  // Both fonts have to be shown in the scan, since at() throws for others.
  return fonts_.at(&first).typeface == fonts_.at(&second).typeface;
}

const Code* Typefaces::code_for(const Font& font, char32_t letter) const {
  const Code* const own = font.code_for(letter);
  if (own || letter == ' ' || needs_one_font({&letter, 1})) return own;

  const size_t typeface = fonts_.at(&font).typeface;
  // Null is kept as well, so a letter that no font has is sought once. The key can leave out the
  // asking font, as its own code was tried above.
  const auto [code, is_new] = codes_.try_emplace({typeface, letter});
  if (is_new) {
    constexpr uint64_t kWorkPerFont = 50;
    support::spend_work(kWorkPerFont * typefaces_[typeface].size());
    // The first font that has the letter wins, in the order in which the page shows them.
    for (const Font* other : typefaces_[typeface]) {
      code->second = other->code_for(letter);
      if (code->second) break;
    }
  }
  return code->second;
}

std::string_view Typefaces::resource_name(const Font& font) const {
  return fonts_.at(&font).resource_name;
}

bool needs_one_font(std::u32string_view text) {
  // Hebrew letters such as U+05D0 run from right to left too, but lie below this bound and do not
  // join.
  constexpr char32_t kFirstAfterHebrew = 0x600;
  return std::ranges::any_of(
      text, [](char32_t c) { return c >= kFirstAfterHebrew && support::is_right_to_left(c); });
}

}  // namespace pdf_manip::text_edit
