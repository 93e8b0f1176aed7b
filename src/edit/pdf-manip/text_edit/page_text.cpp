/*
 * Turns the scan of a page into a string of characters and, for each glyph, the range of
 * characters it stands for, and answers questions about ranges of that string. The constructor has
 * `read` build this from the glyphs, and a second time with /ActualText if there is some; the
 * other methods work on these results. They get from characters to the page by `glyphs_of`, a
 * binary search in `places`, which leads on to shows, marked content and matrices. The methods
 * about reading direction weigh right-to-left letters against others, near the range and on the
 * whole page.
 */
#include "edit/pdf-manip/text_edit/page_text.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/work.h"

namespace pdf_manip::text_edit {
namespace {

using geometry::Affine;
using text_run::Glyph;
using text_run::Separation;
using text_run::Show;
using text_run::TextSource;
using text_run::TextState;

// How much of a line is looked at. There can be as many matches in it as letters.
constexpr uint32_t kFarthest = 1000;

}  // namespace

// `read` works on `scan_`, which is declared before `spelt_` and so is filled when that is
// initialized. The members must keep this order.
PageText::PageText(text_run::Scan scan, uint32_t number, const DocumentRevision& revision)
    : scan_(std::move(scan)),
      number_(number),
      revision_(revision),
      spelt_(read(TextSource::Glyphs)) {
  const auto has_text = [](const text_run::MarkedContent& marked) {
    return marked.with_actual_text.has_value();
  };
  if (std::ranges::any_of(scan_.marked_content, has_text)) told_ = read(TextSource::ActualText);
}

const Typefaces& PageText::typefaces() const {
  if (!typefaces_) typefaces_.emplace(scan_);
  return *typefaces_;
}

PageText::Text PageText::read(TextSource source) const {
  Text text;
  std::u32string& characters = text.characters;
  characters.reserve(scan_.glyphs.size() + scan_.glyphs.size() / 8);
  text.places.reserve(scan_.glyphs.size());
  // Gives the glyphs before `end` that have no place yet the characters from `start` to the
  // present end of the text. If `start` is that end, the place is empty, as for glyphs without
  // text.
  const auto place_glyphs = [&](size_t end, uint32_t start) {
    const Place place{start, static_cast<uint32_t>(characters.size())};
    while (text.places.size() < end) text.places.push_back(place);
  };
  text_run::Reader reader(scan_, source);
  for (text_run::Piece piece; reader.next(piece);) {
    // What the reader leaves out has no text.
    place_glyphs(piece.first_glyph, characters.size());
    // Most text is this simple.
    if (piece.separation == Separation::None && piece.text.size() == 1 && !piece.is_actual_text) {
      // One byte of UTF-8 is ASCII, so it is no right-to-left letter and no mark that joins the
      // character before it. It needs none of the steps below.
      characters += static_cast<uint8_t>(piece.text[0]);
      text.places.push_back(
          {static_cast<uint32_t>(characters.size()) - 1, static_cast<uint32_t>(characters.size())});
      continue;
    }

    text.has_right_to_left_letters |= support::has_right_to_left_letters(piece.text);
    std::string_view rest = piece.text;
    // A piece without text still gets one character, so that its glyphs have a place that is not
    // empty and can be found by `glyphs_of`.
    const char32_t first =
        rest.empty() ? support::kReplacementCharacter : support::pop_code_point(rest);
    if (piece.separation == Separation::NewLine && !characters.empty()) characters += kLineEnd;
    if (piece.separation == Separation::Seam) characters += kSeam;
    if (piece.separation == Separation::Gap && !support::is_whitespace(first) &&
        !support::is_whitespace(characters.back())) {
      characters += U' ';
    }
    // A mark joins the character before it if the two have a composed form. After an "e" at 4,
    // U+0301 turns that into "é", and the glyph of the mark gets the place from 4 to 5, too.
    const auto both = piece.separation == Separation::None && !characters.empty()
                          ? support::compose(characters.back(), first)
                          : std::nullopt;
    if (both) characters.pop_back();
    const uint32_t start = characters.size();
    characters += both.value_or(first);
    while (!rest.empty()) characters += support::pop_code_point(rest);
    place_glyphs(piece.last_glyph + 1, start);
  }
  place_glyphs(scan_.glyphs.size(), characters.size());
  if (text.has_right_to_left_letters) {
    // A few glyphs can have the letters of a whole book.
    constexpr uint64_t kBytesPerLetter = 200;
    // The characters beyond one per glyph. For 100 glyphs with 350 characters, 250 * 200 = 50,000
    // bytes are charged before the work below; with no more characters than glyphs, nothing is.
    const size_t letters = std::max(characters.size(), scan_.glyphs.size()) - scan_.glyphs.size();
    support::spend_memory(kBytesPerLetter * letters);
    text.right_to_left_surplus = support::right_to_left_surplus(support::to_utf8(characters));
    text.lines = read_lines(PlacedText(scan_, characters, text.places), characters.size());
  }
  return text;
}

GlyphRange PageText::glyphs_of(TextRange range) const {
  const std::vector<Place>& places = text(range.source).places;
  // From the first glyph whose place ends after the start of the range to the last whose place
  // starts before its end. With the places 0-1, 1-1, 1-3 and 3-4, the range 1-3 gives the third
  // glyph alone. The space put in for a gap belongs to no glyph, so a range of just that would
  // give a `first` beyond `last`.
  const auto first = std::ranges::upper_bound(places, range.start, {}, &Place::end);
  const auto beyond = std::ranges::lower_bound(places, range.end, {}, &Place::start);
  return {static_cast<uint32_t>(first - places.begin()),
          static_cast<uint32_t>(beyond - places.begin() - 1)};
}

std::string PageText::letter_before(TextRange range) const {
  // Some operations under an /ActualText have no part of it.
  if (range.start == range.end) return "";
  const uint32_t length = range.end - range.start;
  std::u32string_view line = text(range.source).characters;
  line = line.substr(range.start, length + kFarthest);
  line = line.substr(0, line.find(kLineEnd));
  // What is left is the rest of the line after the range. If the line ends within the range,
  // nothing is left.
  line.remove_prefix(std::min<size_t>(length, line.size()));
  support::spend_work(line.size());
  const auto letter = std::ranges::find_if(line, support::is_right_to_left);
  if (letter != line.end()) return support::to_utf8(*letter);

  // Some producers draw the parts of a line from the right.
  constexpr uint64_t kWorkPerLetter = 100;
  const std::u32string_view characters = text(range.source).characters;
  const Glyph& first = glyph_of(range.start, range.source);
  const uint32_t farthest = range.start - std::min(range.start, kFarthest);
  for (uint32_t i = range.start; i-- > farthest && characters[i] != kLineEnd;) {
    if (!support::is_right_to_left(characters[i])) continue;
    support::spend_work(kWorkPerLetter);
    // A letter drawn earlier counts if it stands ahead of the range, which is to the right of it
    // in a line drawn from left to right.
    if (step(first, glyph_of(i, range.source)) > 0) return support::to_utf8(characters[i]);
  }
  return "";
}

bool PageText::is_line_from_right(std::span<const TextRange> parts) const {
  const Text& text = this->text(parts.front().source);
  if (text.lines.surplus.empty()) return false;
  // The letters of the match are taken out of the count for its line, one up or down for each. In
  // a line with 8 letters from the right and 5 Latin ones, 3 becomes 8 if the match has the Latin
  // ones.
  const std::ptrdiff_t surplus_of_line = text.lines.surplus[parts.front().start];
  std::ptrdiff_t surplus = surplus_of_line;
  for (const TextRange part : parts) {
    for (uint32_t i = part.start; i < part.end; ++i) {
      const char32_t c = text.characters[i];
      if (c < kLineEnd) surplus -= support::is_right_to_left(c) - support::is_left_to_right(c);
    }
  }
  // Code and English lists start on the left on any page.
  if (surplus_of_line < 0 && !text.lines.are_from_right[parts.front().start]) return false;
  if (surplus <= 0) return surplus == 0 && text.right_to_left_surplus > 0;
  // Among English text, an Arabic name beside the match tells nothing unless it is twice as long.
  const std::ptrdiff_t surplus_of_match = surplus_of_line - surplus;
  // This is the surplus of the rest plus twice that of the match. For a match of 5 Latin letters,
  // 9 Arabic ones beside it give 4 - 5 = -1, which is too few, and 10 give 5 - 5 = 0, which is
  // enough.
  return text.right_to_left_surplus >= 0 || surplus_of_line + surplus_of_match >= 0;
}

std::string PageText::letters_around(TextRange range) const {
  const Text& text = this->text(range.source);
  if (text.right_to_left_surplus <= 0) return "";
  std::string letters;
  // Adds the nearest letter on one side. A number met before the line ends is added in its place,
  // and makes the check at the end fail; numbers in other lines are passed over.
  const auto add_first = [&](auto&& characters) {
    constexpr uint64_t kWorkPerCharacter = 10;
    bool is_in_line = true;
    for (const char32_t c : characters | std::views::take(kFarthest)) {
      support::spend_work(kWorkPerCharacter);
      is_in_line &= c != kLineEnd;
      if (c == kSeam || c == kLineEnd) continue;
      if (support::is_right_to_left(c) || support::is_left_to_right(c) ||
          (is_in_line && support::is_numeric(c))) {
        return support::append_utf8(letters, c);
      }
    }
  };
  const std::u32string_view characters = text.characters;
  add_first(characters.substr(0, range.start) | std::views::reverse);
  add_first(characters.substr(range.end));
  return std::ranges::all_of(support::to_utf32(letters), support::is_right_to_left) ? letters : "";
}

std::span<const Show> PageText::shows_of(GlyphRange glyphs) const {
  const uint32_t first = scan_.glyphs[glyphs.first].show;
  // Counts on the glyphs being in the order of their shows, so that those of the range lie side by
  // side.
  return std::span(scan_.shows).subspan(first, scan_.glyphs[glyphs.last].show - first + 1);
}

double PageText::step(const Glyph& from, const Glyph& to) const {
  const Affine matrix = scan_.matrix_at(from);
  const geometry::Point along{matrix.a, matrix.b};
  const TextState& state = scan_.show_of(from).state;
  const double em = state.em() * state.scaling() * (scan_.is_mirrored(from) ? -1 : 1);
  // Projects a move onto the baseline. Dividing by the square of its length undoes the scale of
  // the matrix, so that the result is in em at any size or rotation.
  const auto ahead = [&](geometry::Point move) {
    return dot(move, along) / dot(along, along) / em;
  };
  const double start = ahead(scan_.matrix_at(to).translation() - matrix.translation());
  const double middle = ahead(scan_.cell(to).center() - scan_.cell(from).center());
  return start * middle < 0 ? 0 : middle;
}

bool PageText::is_tagged(TextRange range) const {
  return std::ranges::any_of(shows_of(glyphs_of(range)), [&](const Show& show) {
    return show.marked_content && scan_.marked_content[*show.marked_content].with_mcid;
  });
}

}  // namespace pdf_manip::text_edit
