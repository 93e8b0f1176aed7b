/*
 * Turns a font's name and descriptor into what is needed to choose a face and to describe it. The
 * constructor reads the name, the descriptor and its flags once, and the other methods work from
 * these without changing them. One path matches the name against the standard fonts; another
 * gathers the hints into a fallback query. Style comes from the name and flags alone, while the
 * outline data also draws on the parsed font program, whose metrics are scaled to 1000 units per
 * em.
 */
#include "draw/pdf-interpret/font/description.h"

#include <algorithm>
#include <cmath>

#include "base/support/ascii.h"
#include "base/support/enum_table.h"
#include "draw/pdf-interpret/font/program.h"
#include "fonts/font-data/glyph_names.h"

namespace pdf_interpret::font {
namespace {

using font_data::StandardFont;
using pdf_syntax::Dict;
using pdf_syntax::Name;

// The first that a name contains decides.
constexpr struct {
  // Just long enough for "helvetica" and its terminating null. The order of the rows matters:
  // "sans" stands before "serif", so a name with "sans serif" in it gives Helvetica and not Times.
  char keyword[10];
  StandardMatch family;
} kFamilyKeywords[] = {
    {"helvetica", {StandardFont::Helvetica, true}},
    {"arial", {StandardFont::Helvetica, false}},
    {"sans", {StandardFont::Helvetica, false}},
    {"courier", {StandardFont::Courier, true}},
    {"mono", {StandardFont::Courier, false}},
    {"times", {StandardFont::TimesRoman, true}},
    {"serif", {StandardFont::TimesRoman, false}},
    {"dingbats", {StandardFont::ZapfDingbats, false}},
};

constexpr support::EnumTable<FontStretch, std::string_view> kStretchNames = {
    {{FontStretch::Normal, "Normal"},
     {FontStretch::UltraCondensed, "UltraCondensed"},
     {FontStretch::ExtraCondensed, "ExtraCondensed"},
     {FontStretch::Condensed, "Condensed"},
     {FontStretch::SemiCondensed, "SemiCondensed"},
     {FontStretch::SemiExpanded, "SemiExpanded"},
     {FontStretch::Expanded, "Expanded"},
     {FontStretch::ExtraExpanded, "ExtraExpanded"},
     {FontStretch::UltraExpanded, "UltraExpanded"}}};

// The keywords are in lower case, so callers pass a text that has been lowered.
bool contains_any(std::string_view text, std::initializer_list<std::string_view> keywords) {
  return std::ranges::any_of(
      keywords, [&](std::string_view keyword) { return support::contains(text, keyword); });
}

std::optional<std::string> read_font_name(const Dict& dict, std::string_view key) {
  const auto name = dict.get<Name>(key);
  if (!name) return std::nullopt;
  return std::string(font_data::strip_subset_prefix(name->as_str()));
}

FontStretch read_stretch(const Dict& descriptor) {
  const Name name = descriptor.get<Name>("FontStretch").value_or(Name());
  return kStretchNames.find(name.view()).value_or(FontStretch::Normal);
}

}  // namespace

// Without a descriptor the dictionary is empty and the flags are 0, so later lookups fall back to
// their defaults and need no check of their own.
FontDescription::FontDescription(const Dict& font, const Dict& owner_of_descriptor)
    : base_font_(read_font_name(font, "BaseFont")),
      descriptor_(owner_of_descriptor.get<Dict>("FontDescriptor").value_or(Dict())),
      flags_(descriptor_.get<uint32_t>("Flags").value_or(0)) {}

std::optional<StandardMatch> FontDescription::select_standard_font() const {
  if (!base_font_) return std::nullopt;
  if (const auto font = font_data::standard_font_named(*base_font_)) return {{*font, true}};
  if (const auto font = font_data::standard_font_aliased(*base_font_)) return {{*font, false}};

  // The space keeps a keyword from arising where the end of one name meets the start of the other.
  const Name family_name = descriptor_.get<Name>("FontFamily").value_or(Name());
  const std::string names = support::to_ascii_lower(*base_font_ + ' ' + family_name.to_string());
  for (const auto& [keyword, family] : kFamilyKeywords) {
    if (!support::contains(names, keyword)) continue;
    // Dingbats have no bold or italic variant to choose, so the styles are not looked at.
    if (!is_latin(family.font)) return family;
    // Either sign is enough: a weight of 600 makes the font bold even if its name says nothing.
    const bool bold = descriptor_.get<uint32_t>("FontWeight").value_or(0) >= 600 ||
                      contains_any(names, {"bold", "demi"});
    // The angle is negative for a face that leans to the right, hence the absolute value: -12
    // counts as italic, -3 does not.
    const bool italic = std::abs(descriptor_.get<float>("ItalicAngle").value_or(0)) > 5 ||
                        contains_any(names, {"italic", "oblique"});
    return {{with_style(family.font, bold, italic), family.is_standard}};
  }
  return std::nullopt;
}

FallbackFontQuery FontDescription::fallback_query() const {
  const FontStyle hints = style();
  FallbackFontQuery query{.post_script_name = base_font_,
                          .font_name = read_font_name(descriptor_, "FontName"),
                          .is_fixed_pitch = has(FontFlag::FixedPitch),
                          .is_serif = has(FontFlag::Serif),
                          .is_italic = hints.is_italic,
                          .is_small_cap = has(FontFlag::SmallCap),
                          .stretch = read_stretch(descriptor_)};
  if (const auto family = descriptor_.get<Name>("FontFamily")) query.font_family = family->as_str();
  // Without a /FontWeight the query keeps its default weight.
  query.weight = descriptor_.get<uint32_t>("FontWeight").value_or(query.weight);
  // The limit is higher than in select_standard_font: a weight of 600 is not bold here unless the
  // name says so.
  query.is_bold = query.weight >= 700 || hints.is_bold;
  return query;
}

FontStyle FontDescription::style() const {
  FontStyle style = style_by_name(base_font_.value_or(""));
  // The flag can only add italic. If it is unset, an "oblique" in the name still counts.
  style.is_italic |= has(FontFlag::Italic);
  return style;
}

std::optional<OutlineFontData> FontDescription::outline_font_data(
    const FontProgram& program) const {
  if (program.format() == FontProgram::Format::Type1) return std::nullopt;
  OutlineFontData data{.metrics = metrics_of(program),
                       .is_italic = has(FontFlag::Italic),
                       .is_serif = has(FontFlag::Serif),
                       .is_monospace = has(FontFlag::FixedPitch)};
  if (const sfnt::Face* face = program.face()) {
    const sfnt::FaceMetrics own = face->metrics();
    // A weight of 0 counts as unknown and leaves the field empty.
    if (own.weight != 0) data.weight = own.weight;
    data.is_italic |= own.is_italic;
    data.is_monospace |= own.is_monospace;
  }
  return data;
}

FontStyle style_by_name(std::string_view postscript_name) {
  const std::string name = support::to_ascii_lower(postscript_name);
  return {.postscript_name = std::string(postscript_name),
          .is_bold = contains_any(name, {"bold", "demi", "heavy", "black"}),
          .is_italic = contains_any(name, {"italic", "oblique", "slant"})};
}

std::optional<OutlineFontMetrics> metrics_of(const FontProgram& program) {
  const sfnt::Face* face = program.face();
  if (face == nullptr || face->units_per_em() == 0) return std::nullopt;
  const sfnt::FaceMetrics own = face->metrics();
  // With 2048 units per em, an ascender of 1536 becomes 750. The check above keeps this from
  // dividing by zero.
  const double scale = 1000.0 / face->units_per_em();
  OutlineFontMetrics metrics{.ascent = own.ascender * scale, .descent = own.descender * scale};
  if (own.cap_height) metrics.cap_height = *own.cap_height * scale;
  if (own.x_height) metrics.x_height = *own.x_height * scale;
  return metrics;
}

}  // namespace pdf_interpret::font
