#include "edit/pdf-manip/text_edit/page_text.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <ranges>

#include "base/support/enum_table.h"
#include "base/support/number_text.h"
#include "base/support/split.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"
#include "base/support/work.h"

namespace pdf_manip::text_edit {
namespace {

using geometry::Affine;
using text_run::Glyph;
using text_run::Separation;
using text_run::Show;
using text_run::TextSource;
using text_run::TextState;

// No characters, so that no search text can hold them.
constexpr char32_t kLineEnd = 0x110000;
constexpr char32_t kSeam = 0x110001;

bool may_be(char32_t shown, char32_t sought) {
  return shown == sought ||
         (sought == U' ' ? shown == kSeam
                         : support::is_hyphen(sought) && support::is_hyphen(shown));
}

// The end of `sought` in a text if that has it at `start`, and otherwise 0. A seam can be a space
// or nothing. A soft hyphen can be nothing or a hyphen, also one that ends a word and its line.
// Tatweels only draw an Arabic word out.
size_t end_of(std::u32string_view sought, std::u32string_view text, size_t start,
              support::WorkTally& work) {
  constexpr int kMostAtOnce = 2;  // as each start in a long run of them would go through the rest
  size_t end = start;
  for (const char32_t c : sought) {
    // Most starts are given up at once, but not on a page that repeats one letter.
    work.add(1);
    const bool follows_soft_hyphen = end > start && text[end - 1] == support::kSoftHyphen;
    if (c == U' ' && follows_soft_hyphen && end < text.size() && text[end] != c) continue;
    if (c == support::kSoftHyphen) {
      end += end < text.size() && support::is_hyphen(text[end]);
      continue;
    }
    for (int left_out = 0; end < text.size() && !may_be(text[end], c); ++end) {
      if (text[end] == support::kTatweel) continue;
      const bool is_optional = text[end] == kSeam || text[end] == support::kSoftHyphen;
      if (!is_optional || ++left_out > kMostAtOnce) return 0;
    }
    if (end++ == text.size()) return 0;
  }
  return end;
}

// Text to be compared, in which a run of white space is one space. Where a word may go on in the
// next line, there is only a soft hyphen, and after the hyphen of a number a seam.
struct Comparable {
  Comparable(std::u32string_view text, bool ignore_case) {
    characters.reserve(text.size());
    places.reserve(text.size());
    bool starts_line = false;
    for (uint32_t i = 0; i < text.size(); ++i) {
      const bool is_space = text[i] == kLineEnd || support::is_whitespace(text[i]);
      starts_line |= text[i] == kLineEnd;
      if (is_space && characters.ends_with(U' ')) continue;
      if (!is_space && std::exchange(starts_line, false)) join_broken_word(text[i]);
      characters += is_space ? U' ' : ignore_case ? support::fold_case(text[i]) : text[i];
      places.push_back(i);
    }
  }

  std::u32string characters;
  std::vector<uint32_t> places;  // in the text, by character

 private:
  void join_broken_word(char32_t next) {
    constexpr size_t kEnough = 8;  // of the line, to tell
    const std::u32string_view line = characters;
    std::u32string letters(line.substr(line.size() - std::min(line.size(), kEnough)));
    std::erase(letters, kSeam);
    const std::string end = support::to_utf8(letters);
    const std::string next_line = support::to_utf8(next);
    if (support::is_number_broken(end, next_line)) characters.back() = kSeam;
    const auto start = support::before_hyphen(end, next_line);
    if (!start) return;
    characters.resize(line.size() - support::count_code_points(end.substr(start->size())) + 1);
    characters.back() = support::kSoftHyphen;
    places.resize(characters.size());
  }
};

// The text where the letters of each glyph stand as they are seen, or nothing if that is the same.
std::u32string as_seen(std::u32string_view text, std::span<const Place> glyphs) {
  std::u32string changed;
  uint32_t end = 0;
  for (const Place& glyph : glyphs) {
    // Any number of glyphs can share one long text.
    if (glyph.end <= end) continue;
    end = glyph.end;
    const auto letters = text.substr(glyph.start, glyph.end - glyph.start);
    const std::u32string seen =
        letters.size() > 1 ? text_run::letters_as_seen(letters) : std::u32string(letters);
    if (seen == letters) continue;
    if (changed.empty()) changed = text;
    changed.replace(glyph.start, seen.size(), seen);
  }
  return changed;
}

// The text with nothing to be found in the lines that have no right-to-left letter.
std::u32string with_lines_from_right_alone(std::u32string_view text) {
  std::u32string kept(text);
  for (auto line = kept.begin(), end = line; line != kept.end(); line = end) {
    end = std::find(line + 1, kept.end(), kLineEnd);
    if (std::none_of(line, end, support::is_right_to_left)) std::fill(line, end, 0);
  }
  return kept;
}

// Whether its right-to-left letters are the same when they are read from the left.
bool reads_from_both_sides(std::string_view text) {
  std::u32string letters = support::to_utf32(text);
  std::erase_if(letters, [](char32_t c) { return !support::is_right_to_left(c); });
  return std::ranges::equal(letters, letters | std::views::reverse);
}

std::string with_last_word_first(std::string_view text) {
  const std::string spaced = support::single_spaced(text);
  std::vector<std::string_view> words = support::split(spaced, " ");
  std::ranges::reverse(words);
  return fmt::to_string(fmt::join(words, " "));
}

// A search text in an order that a page may have.
struct Needle {
  std::string text;
  bool is_visual;  // as in TextRange
  bool is_turned;  // has its last word first
};

// Producers justify lines by tiny changes of spacing and scale, which no reader takes for a style.
bool look_alike(const Show& first, const Show& second) {
  const TextState& a = first.state;
  const TextState& b = second.state;
  const auto shape = [](const Show& show) {
    const TextState& state = show.state;
    return show.matrix *
           Affine::scale(state.font_size * state.horiz_scaling / 100, state.font_size);
  };
  const Affine m = shape(first);
  const Affine n = shape(second);
  const double drift = std::hypot(m.a - n.a, m.b - n.b) + std::hypot(m.c - n.c, m.d - n.d);
  return a.font == b.font && a.render_mode == b.render_mode && a.fill_color == b.fill_color &&
         a.text_rise == b.text_rise && drift <= 0.005 * m.max_scale() &&
         std::abs(a.char_spacing - b.char_spacing) <= 0.02 * std::abs(a.em());
}

// The model holds reals as floats; callers should see the 0.1 that the file says.
double as_written(double value) {
  const auto narrow = static_cast<float>(value);
  if (narrow != value || value == std::trunc(value)) return value;
  return support::parse_double(support::format_shortest(narrow)).value_or(value);
}

TextStyle style_of(const TextState& state) {
  TextStyle style{.font_name = std::string(state.font_name),
                  .font_size = as_written(state.font_size),
                  .char_spacing = as_written(state.char_spacing),
                  .word_spacing = as_written(state.word_spacing),
                  .horiz_scaling = as_written(state.horiz_scaling),
                  .text_rise = as_written(state.text_rise)};
  for (const float component : state.fill_color) style.fill_color.push_back(as_written(component));
  return style;
}

}  // namespace

Diagnostic describe(Unsupported reason) {
  using enum Unsupported;
  using Texts = std::pair<const char*, const char*>;
  static constexpr support::EnumTable<Unsupported, Texts> kTexts = {
      {{FormXObject, {"form_xobject", "match lies in a form XObject"}},
       {MixedStyle, {"mixed_style", "match spans several text styles"}},
       {ActualText, {"actual_text", "match is covered by /ActualText"}},
       {PartialGlyph, {"partial_glyph", "match covers part of a ligature"}},
       {LineBreak, {"line_break", "match goes on in another line"}},
       {WideGap, {"wide_gap", "match runs over a gap wider than one between words"}},
       {VerticalText, {"vertical_text", "match is written vertically"}}}};
  const auto& [code, message] = kTexts[reason];
  return {code, message};
}

geometry::Rect text_box(const TextState& state, const Affine& matrix, double length) {
  return matrix.map_bounds(state.extent(length, {.ascent = 0.8, .descent = -0.2}));
}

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

PageText::Text PageText::read(TextSource source) const {
  Text text;
  std::u32string& characters = text.characters;
  characters.reserve(scan_.glyphs.size() + scan_.glyphs.size() / 8);
  text.places.reserve(scan_.glyphs.size());
  const auto place_glyphs = [&](size_t end, uint32_t start) {
    const Place place{start, static_cast<uint32_t>(characters.size())};
    while (text.places.size() < end) text.places.push_back(place);
  };
  bool may_look_otherwise = false;
  text_run::Reader reader(scan_, source);
  for (text_run::Piece piece; reader.next(piece);) {
    // What the reader leaves out has no text.
    place_glyphs(piece.first_glyph, characters.size());
    // Most text is this simple.
    if (piece.separation == Separation::None && piece.text.size() == 1 && !piece.is_actual_text) {
      characters += static_cast<uint8_t>(piece.text[0]);
      text.places.push_back(
          {static_cast<uint32_t>(characters.size()) - 1, static_cast<uint32_t>(characters.size())});
      continue;
    }

    text.has_right_to_left_letters |= support::has_right_to_left_letters(piece.text);
    std::string_view rest = piece.text;
    const char32_t first =
        rest.empty() ? support::kReplacementCharacter : support::pop_code_point(rest);
    if (piece.separation == Separation::NewLine && !characters.empty()) characters += kLineEnd;
    if (piece.separation == Separation::Seam) characters += kSeam;
    if (piece.separation == Separation::Gap && !support::is_whitespace(first) &&
        !support::is_whitespace(characters.back())) {
      characters += U' ';
    }
    const auto both = piece.separation == Separation::None && !characters.empty()
                          ? support::compose(characters.back(), first)
                          : std::nullopt;
    if (both) characters.pop_back();
    const uint32_t start = characters.size();
    characters += both.value_or(first);
    may_look_otherwise |= !rest.empty();
    while (!rest.empty()) characters += support::pop_code_point(rest);
    place_glyphs(piece.last_glyph + 1, start);
  }
  place_glyphs(scan_.glyphs.size(), characters.size());
  if (may_look_otherwise) text.seen = as_seen(characters, text.places);
  return text;
}

std::vector<TextRange> PageText::find_in(TextSource source, const std::string& sought,
                                         bool ignore_case) const {
  const Text& text = text_with({.source = source});
  std::vector<Needle> needles;
  const auto add_orders = [&](const std::string& phrase, bool is_turned) {
    // A replacement could not tell how the font names its brackets.
    const auto orders = text.has_right_to_left_letters
                            ? support::possible_orders_from_right(phrase, /*may_be_mirrored=*/false)
                            : std::vector{phrase};
    for (size_t i = 0; i < orders.size(); ++i) needles.push_back({orders[i], i > 0, is_turned});
  };
  add_orders(sought, false);
  const bool is_from_right = support::has_right_to_left_letters(sought);
  const std::string turned = is_from_right ? with_last_word_first(sought) : sought;
  const bool may_be_turned = source == TextSource::Glyphs && turned != sought;
  if (may_be_turned) {
    add_orders(turned, true);
    std::ranges::stable_sort(needles, {}, &Needle::is_visual);
  }
  const bool may_be_backwards = is_from_right && !reads_from_both_sides(sought);

  std::vector<TextRange> found;
  support::WorkTally work;
  Comparable page(text.characters, ignore_case);
  bool is_page_visual = false;
  // Just one order of numbers is right beside a letter: only Arabic ones turn the parts of a date.
  const auto is_wrong_order = [&](TextRange range, std::string_view order) {
    return range.is_visual && !is_from_right &&
           order != support::logical_to_visual(sought, true, letter_before(range));
  };
  for (const auto& [order, is_visual, is_turned] : needles) {
    if (is_visual && !std::exchange(is_page_visual, true)) {
      const std::u32string& seen = text.seen.empty() ? text.characters : text.seen;
      page = Comparable(is_from_right ? seen : with_lines_from_right_alone(seen), ignore_case);
    }
    const std::u32string needle = Comparable(support::to_utf32(order), ignore_case).characters;
    for (size_t start = 0, next = 0; start < page.characters.size(); start = next) {
      next = start + 1;
      if (!may_be(page.characters[start], needle[0])) continue;
      const size_t end = end_of(needle, page.characters, start, work);
      if (end == 0) continue;
      const TextRange range{page.places[start], page.places[end - 1] + 1, source, is_visual};
      const bool is_wrong = (may_be_backwards && is_spelt_backwards(range)) ||
                            is_wrong_order(range, order) ||
                            (may_be_turned && has_turned_words(range) != is_turned) ||
                            (is_turned && surrounds_its_neighbour(range));
      // A match may start within what only looks like one.
      if (is_wrong) continue;
      found.push_back(range);
      next = end;
    }
  }
  if (needles.size() > 1) std::ranges::sort(found);

  uint32_t end = 0;
  std::erase_if(found, [&](TextRange& range) {
    if (range.start < end) return true;
    end = range.end;
    // A gap at either end has no glyph to replace.
    const GlyphRange glyphs = glyphs_of(range);
    if (glyphs.first > glyphs.last) return true;
    range.start = std::max(range.start, text.places[glyphs.first].start);
    range.end = std::min(range.end, text.places[glyphs.last].end);
    return false;
  });
  return found;
}

void PageText::find(std::string_view text, bool ignore_case,
                    support::FunctionRef<bool(TextRange)> visit) const {
  const std::string sought = support::to_letters_and_soft_hyphens(text);
  std::vector<TextRange> found = find_in(TextSource::Glyphs, sought, ignore_case);
  if (!told_.characters.empty()) {
    const auto first_glyph = [&](TextRange range) { return glyphs_of(range).first; };
    const auto last_glyph = [&](TextRange range) { return glyphs_of(range).last; };
    std::vector<TextRange> told = find_in(TextSource::ActualText, sought, ignore_case);
    // What the glyphs spell too makes no second match.
    std::erase_if(told, [&](TextRange range) {
      const auto other = std::ranges::lower_bound(found, first_glyph(range), {}, last_glyph);
      return other != found.end() && first_glyph(*other) <= last_glyph(range);
    });
    const auto middle = found.insert(found.end(), told.begin(), told.end());
    std::ranges::inplace_merge(found, middle, {}, first_glyph);
  }
  for (const TextRange range : found) {
    if (!visit(range)) return;
  }
}

std::optional<TextRange> PageText::locate(const token::MatchToken& token) const {
  const std::vector<Place>& places = text_with({.source = token.source}).places;
  if (token.first_glyph > token.last_glyph || token.last_glyph >= places.size()) return {};
  const Place first = places[token.first_glyph];
  const Place last = places[token.last_glyph];
  if (token.head >= first.end - first.start || token.tail >= last.end - last.start) return {};
  const TextRange range{first.start + token.head, last.end - token.tail, token.source,
                        token.is_visual};
  return range.start < range.end ? std::optional(range) : std::nullopt;
}

GlyphRange PageText::glyphs_of(TextRange range) const {
  const std::vector<Place>& places = text_with(range).places;
  const auto first = std::ranges::upper_bound(places, range.start, {}, &Place::end);
  const auto beyond = std::ranges::lower_bound(places, range.end, {}, &Place::start);
  return {static_cast<uint32_t>(first - places.begin()),
          static_cast<uint32_t>(beyond - places.begin() - 1)};
}

std::string PageText::text_of(TextRange range) const {
  const Text& text = text_with(range);
  std::u32string characters = (range.is_visual && !text.seen.empty() ? text.seen : text.characters)
                                  .substr(range.start, range.end - range.start);
  std::ranges::replace(characters, kLineEnd, U'\n');
  std::erase(characters, kSeam);
  std::string utf8 = support::to_utf8(characters);
  if (range.is_visual) {
    const std::string before = letter_before(range);
    utf8 =
        support::visual_to_logical(utf8 + before, /*starts_on_right=*/true).substr(before.size());
  }
  return has_turned_words(range) ? with_last_word_first(utf8) : utf8;
}

std::string PageText::letter_before(TextRange range) const {
  constexpr uint32_t kFarthest = 1000;  // there can be as many matches as letters in a line
  const uint32_t length = range.end - range.start;
  std::u32string_view line = text_with(range).characters;
  line = line.substr(range.start, length + kFarthest);
  line = line.substr(0, line.find(kLineEnd));
  line.remove_prefix(std::min<size_t>(length, line.size()));
  support::spend_work(line.size());
  const auto letter = std::ranges::find_if(line, support::is_right_to_left);
  return letter == line.end() ? "" : support::to_utf8(*letter);
}

std::span<const Show> PageText::shows_of(GlyphRange glyphs) const {
  const uint32_t first = scan_.glyphs[glyphs.first].show;
  return std::span(scan_.shows).subspan(first, scan_.glyphs[glyphs.last].show - first + 1);
}

std::vector<MatchSpan> PageText::spans_of(TextRange range) const {
  const GlyphRange glyphs = glyphs_of(range);
  const std::vector<Place>& places = text_with(range).places;
  std::vector<MatchSpan> spans;
  for (const Show& show : shows_of(glyphs)) {
    if (show.glyph_count == 0) continue;
    const uint32_t first = std::max(glyphs.first, show.first_glyph);
    const uint32_t last = std::min(glyphs.last, show.first_glyph + show.glyph_count - 1);
    const auto box_of = [&](const Glyph& glyph) {
      return text_box(show.state, scan_.matrix_at(glyph), show.state.width(*glyph.code));
    };
    geometry::Rect box = box_of(scan_.glyphs[first]);
    for (uint32_t i = first + 1; i <= last; ++i) box = box.unite(box_of(scan_.glyphs[i]));
    TextRange part = range;
    part.start = std::max(range.start, places[first].start);
    part.end = std::min(range.end, places[last].end);
    spans.push_back({show.op_index, text_of(part), box});
    range.start = part.end;
  }
  return spans;
}

std::optional<std::string> PageText::actual_text_of(GlyphRange glyphs) const {
  for (const Show& show : shows_of(glyphs)) {
    if (const auto owner = scan_.actual_text_of(show)) {
      auto text = scan_.marked_content[*owner].properties["ActualText"].text().value_or("");
      support::replace_control_characters(text);
      return text;
    }
  }
  return std::nullopt;
}

double PageText::step(const Glyph& from, const Glyph& to) const {
  const Affine matrix = scan_.matrix_at(from);
  const geometry::Point along{matrix.a, matrix.b};
  const TextState& state = scan_.show_of(from).state;
  const double em = state.em() * state.scaling() * (scan_.is_mirrored(from) ? -1 : 1);
  const auto ahead = [&](geometry::Point move) {
    return dot(move, along) / dot(along, along) / em;
  };
  const double start = ahead(scan_.matrix_at(to).translation() - matrix.translation());
  const double middle = ahead(scan_.cell(to).center() - scan_.cell(from).center());
  return start * middle < 0 ? 0 : middle;
}

PageText::Course PageText::course_of(TextRange range) const {
  const Text& text = text_with(range);
  if (!text.has_right_to_left_letters) return {};
  // A long phrase can seem to start at every word of a page.
  constexpr uint32_t kEnough = 64;
  constexpr uint64_t kWorkPerCharacter = 100;
  const uint32_t end = std::min(range.end, range.start + kEnough);
  support::spend_work(kWorkPerCharacter * (end - range.start));
  Course course;
  const Glyph* previous = nullptr;
  bool follows_blank = false;
  for (uint32_t i = range.start; i < end; ++i) {
    const char32_t c = text.characters[i];
    if (c == kSeam) continue;
    if (c == kLineEnd || support::is_left_to_right(c)) return {};
    follows_blank |= support::is_whitespace(c);
    if (!support::is_right_to_left(c)) continue;
    const Glyph& letter = glyph_of(i, range.source);
    const double ahead = previous ? step(*previous, letter) : 0;
    auto& go_ahead =
        std::exchange(follows_blank, false) ? course.words_go_ahead : course.letters_go_ahead;
    previous = &letter;
    if (!(std::abs(ahead) > 0)) continue;
    if (go_ahead.value_or(ahead > 0) != (ahead > 0)) return {};
    go_ahead = ahead > 0;
  }
  return course;
}

bool PageText::has_turned_words(TextRange range) const {
  if (range.source == TextSource::ActualText) return false;
  const auto [letters_go_ahead, words_go_ahead] = course_of(range);
  return words_go_ahead && letters_go_ahead && *words_go_ahead != *letters_go_ahead;
}

bool PageText::is_spelt_backwards(TextRange range) const {
  const auto [letters_go_ahead, words_go_ahead] = course_of(range);
  const auto go_ahead = letters_go_ahead ? letters_go_ahead : words_go_ahead;
  return go_ahead && *go_ahead != range.is_visual;
}

bool PageText::surrounds_its_neighbour(TextRange range) const {
  constexpr double kBoldOffset = 0.15;  // in em, at which some producers draw a line again
  const std::u32string_view characters = text_with(range).characters;
  const GlyphRange glyphs = glyphs_of(range);
  const Glyph& first = scan_.glyphs[glyphs.first];
  const Glyph& last = scan_.glyphs[glyphs.last];
  const auto is_within = [&](size_t i) {
    if (characters[i] == kLineEnd) return false;
    const Glyph& neighbour = glyph_of(i, range.source);
    const auto is_copy_of = [&](const Glyph& glyph) {
      return neighbour.code->text == glyph.code->text &&
             std::abs(step(glyph, neighbour)) < kBoldOffset;
    };
    return step(first, neighbour) * step(neighbour, last) > 0 && !is_copy_of(first) &&
           !is_copy_of(last);
  };
  const auto is_blank = [](char32_t c) { return c == kSeam || support::is_whitespace(c); };
  uint32_t before = range.start;
  while (before > 0 && is_blank(characters[before - 1])) --before;
  uint32_t after = range.end;
  while (after < characters.size() && is_blank(characters[after])) ++after;
  return (before > 0 && is_within(before - 1)) || (after < characters.size() && is_within(after));
}

// As between a label and its number in another column, which a replacement would move.
bool PageText::has_wide_gap(GlyphRange glyphs) const {
  constexpr double kWidestBlank = 1;  // in em
  const Glyph* last_letter = nullptr;
  for (uint32_t i = glyphs.first; i <= glyphs.last; ++i) {
    const Glyph& glyph = scan_.glyphs[i];
    if (support::trim(glyph.code->text).empty()) continue;
    if (last_letter && scan_.gap(*last_letter, glyph) > kWidestBlank) return true;
    last_letter = &glyph;
  }
  return false;
}

bool PageText::is_tagged(TextRange range) const {
  return std::ranges::any_of(shows_of(glyphs_of(range)), [&](const Show& show) {
    return show.marked_content && scan_.marked_content[*show.marked_content].with_mcid;
  });
}

TextMatch PageText::describe(TextRange range) const {
  const GlyphRange glyphs = glyphs_of(range);
  const Glyph& first = scan_.glyphs[glyphs.first];
  const Show& show = scan_.show_of(first);
  const Text& text = text_with(range);
  const token::MatchToken token{.revision = revision_,
                                .page = number_,
                                .first_glyph = glyphs.first,
                                .last_glyph = glyphs.last,
                                .head = range.start - text.places[glyphs.first].start,
                                .tail = text.places[glyphs.last].end - range.end,
                                .source = range.source,
                                .is_visual = range.is_visual};
  const bool is_in_form = show.container != 0;
  TextMatch match{.id = token.encode(),
                  .text = text_of(range),
                  .page = number_,
                  .spans = spans_of(range),
                  .style = style_of(show.state),
                  .transform = scan_.matrix_at(first),
                  .is_vertical = show.state.font->is_vertical(),
                  .container = {is_in_form ? TextContainer::FormXObject : TextContainer::Page,
                                scan_.containers[show.container].id},
                  .actual_text = actual_text_of(glyphs)};
  match.bbox = match.spans.front().bbox;
  for (const MatchSpan& span : match.spans) match.bbox = match.bbox.unite(span.bbox);

  const auto differs = [&](const Show& other) {
    return &other != &show && other.glyph_count > 0 && !look_alike(show, other);
  };
  if (is_in_form) {
    match.unsupported = Unsupported::FormXObject;
  } else if (std::u32string_view(text.characters)
                 .substr(range.start, range.end - range.start)
                 .find(kLineEnd) != std::u32string_view::npos) {
    match.unsupported = Unsupported::LineBreak;
  } else if (has_turned_words(range) || has_wide_gap(glyphs)) {
    match.unsupported = Unsupported::WideGap;
  } else if (std::ranges::any_of(shows_of(glyphs), differs)) {
    match.unsupported = Unsupported::MixedStyle;
  } else if (match.actual_text) {
    match.unsupported = Unsupported::ActualText;
  } else if (token.head != 0 || token.tail != 0) {
    match.unsupported = Unsupported::PartialGlyph;
  } else if (match.is_vertical) {
    match.unsupported = Unsupported::VerticalText;
  }
  if (show.state.is_invisible()) {
    match.warnings.push_back({"invisible_text", "text is not painted (rendering mode 3)"});
  }
  // The file can name long texts once and have them described with every match.
  constexpr uint64_t kBytesPerSpan = 600;
  constexpr uint64_t kCopies = 6;  // of a character, with those that the caller gets
  support::spend_memory(kBytesPerSpan * (match.spans.size() - 1) +
                        kCopies * (match.style.font_name.size() +
                                   (match.actual_text ? match.actual_text->size() : 0)));
  return match;
}

}  // namespace pdf_manip::text_edit
