#include "edit/pdf-manip/text_edit/match.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "base/support/enum_table.h"
#include "base/support/number_text.h"
#include "base/support/unicode.h"
#include "base/support/words.h"
#include "base/support/work.h"
#include "edit/pdf-manip/text_edit/actual_texts.h"
#include "edit/pdf-manip/text_edit/occurrence.h"
#include "edit/pdf-manip/text_edit/stretches.h"

namespace pdf_manip::text_edit {
namespace {

using geometry::Affine;
using text_run::Glyph;
using text_run::Scan;
using text_run::Show;
using text_run::TextState;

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
  return a.render_mode == b.render_mode && a.fill_color == b.fill_color &&
         a.text_rise == b.text_rise && drift <= 0.025 * m.max_scale() &&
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

// What each operation shows of a match.
std::vector<MatchSpan> spans_of(const PageText& page, const Occurrence& found,
                                const Reading& read) {
  const Scan& scan = page.scan();
  std::vector<MatchSpan> spans;
  std::map<uint32_t, std::pair<uint32_t, size_t>> ranges;  // by start: the end, and the span
  for (TextRange part : found.parts) {
    const GlyphRange glyphs = page.glyphs_of(part);
    const std::vector<Place>& places = page.text(part.source).places;
    for (const Show& show : page.shows_of(glyphs)) {
      if (show.glyph_count == 0) continue;
      const uint32_t first = std::max(glyphs.first, show.first_glyph);
      const uint32_t last = std::min(glyphs.last, show.first_glyph + show.glyph_count - 1);
      const auto box_of = [&](const Glyph& glyph) {
        return text_box(show.state, scan.matrix_at(glyph), show.state.width(*glyph.code));
      };
      geometry::Rect box = box_of(scan.glyphs[first]);
      for (uint32_t i = first + 1; i <= last; ++i) box = box.unite(box_of(scan.glyphs[i]));
      const uint32_t start = std::max(part.start, places[first].start);
      part.start = std::min(part.end, places[last].end);
      if (start < part.start) ranges.emplace(start, std::pair(part.start, spans.size()));
      spans.push_back({show.op_index, {}, box});
    }
  }

  std::vector<std::u32string> texts(spans.size());
  std::u32string gap;
  size_t last_span = spans.size();
  for (size_t i = 0; i < read.characters.size(); ++i) {
    if (read.places[i] == Reading::kNowhere) {
      gap += read.characters[i];
      continue;
    }
    const auto next = ranges.upper_bound(read.places[i]);
    if (next == ranges.begin()) continue;
    const auto [end, span] = std::prev(next)->second;
    if (read.places[i] >= end) continue;
    if (span == last_span) texts[span] += gap;
    gap.clear();
    texts[span] += read.characters[i];
    last_span = span;
  }
  for (size_t i = 0; i < spans.size(); ++i) spans[i].text = to_text(texts[i]);
  return spans;
}

std::optional<std::string> actual_text_of(const PageText& page, GlyphRange glyphs) {
  for (const Show& show : page.shows_of(glyphs)) {
    if (const auto owner = page.scan().actual_text_of(show)) {
      auto text = page.scan().marked_content[*owner].properties["ActualText"].text().value_or("");
      support::replace_control_characters(text);
      return text;
    }
  }
  return std::nullopt;
}

// A copy would still draw the old text.
bool is_in_form_that_draws_itself(const Scan& scan, const Show& show) {
  for (std::optional i = show.container; i; i = scan.containers[*i].parent) {
    if (scan.containers[*i].draws_itself) return true;
  }
  return false;
}

}  // namespace

bool has_wide_gap(const Scan& scan, GlyphRange glyphs) {
  constexpr double kWidestBlank = 1;  // in em
  const Glyph* last_letter = nullptr;
  for (uint32_t i = glyphs.first; i <= glyphs.last; ++i) {
    const Glyph& glyph = scan.glyphs[i];
    if (support::trim(glyph.code->text).empty()) continue;
    const auto gap = last_letter ? scan.gap(*last_letter, glyph) : std::nullopt;
    if (gap > kWidestBlank) {
      const auto [width, em] = scan.on_page(*gap, *last_letter);
      // A blank is spaced on both sides.
      if (width - 2 * scan.letter_spacing_of(glyph) > kWidestBlank * em) return true;
    }
    last_letter = &glyph;
  }
  return false;
}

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

bool has_one_style(const PageText& page, GlyphRange glyphs, bool may_mix_fonts) {
  const Show& show = page.scan().show_of(page.scan().glyphs[glyphs.first]);
  return std::ranges::all_of(page.shows_of(glyphs), [&](const Show& other) {
    if (&other == &show || other.glyph_count == 0) return true;
    const text_run::Font& font = *other.state.font;
    const bool has_typeface = &font == show.state.font ||
                              (may_mix_fonts && page.typefaces().are_one(font, *show.state.font));
    return has_typeface && look_alike(show, other);
  });
}

std::optional<Unsupported> obstacle_to_replacing(const PageText& page, TextRange range,
                                                 bool is_deletion) {
  const Scan& scan = page.scan();
  const GlyphRange glyphs = page.glyphs_of(range);
  const Show& show = scan.show_of(scan.glyphs[glyphs.first]);
  const PageText::Text& text = page.text(range.source);
  const auto characters =
      std::u32string_view(text.characters).substr(range.start, range.end - range.start);
  if (std::ranges::any_of(page.shows_of(glyphs), [&](const Show& part) {
        return is_in_form_that_draws_itself(scan, part);
      })) {
    return Unsupported::FormXObject;
  }
  if (characters.find(kLineEnd) != std::u32string_view::npos) return Unsupported::LineBreak;
  if (has_wide_gap(scan, glyphs)) return Unsupported::WideGap;
  if (!is_deletion && !has_one_style(page, glyphs, !needs_one_font(characters))) {
    return Unsupported::MixedStyle;
  }
  const bool has_part_of_glyph =
      range.start != text.places[glyphs.first].start || range.end != text.places[glyphs.last].end;
  const auto actual_texts = removable_actual_texts(scan, glyphs);
  if (!actual_texts || (has_part_of_glyph && !actual_texts->empty())) {
    return Unsupported::ActualText;
  }
  if (has_part_of_glyph) return Unsupported::PartialGlyph;
  if (show.state.font->is_vertical()) return Unsupported::VerticalText;
  return {};
}

TextMatch describe(const PageText& page, const Occurrence& found) {
  const TextRange range = found.parts.front();
  const Scan& scan = page.scan();
  const GlyphRange glyphs = page.glyphs_of(range);
  const Glyph& first = scan.glyphs[glyphs.first];
  const Show& show = scan.show_of(first);
  const PageText::Text& text = page.text(range.source);
  token::MatchToken token{.revision = page.revision(),
                          .page = page.number(),
                          .source = range.source,
                          .reading = found.reading};
  for (const TextRange part : found.parts) {
    const auto [first_glyph, last_glyph] = page.glyphs_of(part);
    token.parts.push_back({first_glyph, last_glyph, part.start - text.places[first_glyph].start,
                           text.places[last_glyph].end - part.end});
  }
  const Reading as_read = read(page, found);
  const bool is_in_form = show.container != 0;
  TextMatch match{.id = token.encode(),
                  .text = to_text(as_read.characters),
                  .page = page.number(),
                  .spans = spans_of(page, found, as_read),
                  .style = style_of(show.state),
                  .transform = scan.matrix_at(first),
                  .is_vertical = show.state.font->is_vertical(),
                  .container = {is_in_form ? TextContainer::FormXObject : TextContainer::Page,
                                scan.containers[show.container].id},
                  .actual_text = actual_text_of(page, glyphs)};
  match.bbox = match.spans.front().bbox;
  for (const MatchSpan& span : match.spans) match.bbox = match.bbox.unite(span.bbox);

  match.unsupported = obstacle_to_replacing(page, range);
  const auto is_replaceable = [&](TextRange part) { return !obstacle_to_replacing(page, part); };
  if (match.unsupported &&
      (std::ranges::any_of(found.parts, is_replaceable) || has_replaceable_word(page, range))) {
    match.unsupported.reset();
  }
  if (show.state.is_invisible()) {
    match.warnings.push_back({"invisible_text", "text is not painted (rendering mode 3)"});
  } else if (show.state.is_transparent()) {
    match.warnings.push_back({"invisible_text", "text is not seen (opacity 0)"});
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
