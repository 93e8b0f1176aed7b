#include "edit/pdf-forms/appearance/widget.h"

#include <algorithm>
#include <cmath>

#include "base/geometry/quarter_turns.h"
#include "base/support/checked.h"
#include "base/support/split.h"
#include "base/support/utf.h"
#include "edit/pdf-forms/appearance/face.h"
#include "edit/pdf-forms/appearance/frame.h"
#include "edit/pdf-forms/appearance/text_layout.h"

namespace tavorine_forms {
namespace {

using pdf_manip::TextFont;
using tavorine_morsane::Dictionary;
using tavorine_morsane::Object;
using tavorine_morsane::Stream;

TextStyle style_of(const Document& document, const Located& field) {
  const Lookup dict = document.lookup(field.object_id());
  const Lookup acroform = document.lookup_catalog()["AcroForm"];
  const Lookup own_appearance = dict.inherited("DA");
  const Lookup appearance = own_appearance.string() ? own_appearance : acroform["DA"];
  const int64_t form_alignment = acroform["Q"].integer().value_or(0);

  TextStyle style{
      .appearance = parse_da(appearance.text().value_or("")),
      .alignment = quadding_from(dict.inherited("Q").integer().value_or(form_alignment))};
  if (field.has(FieldFlag::Multiline)) {
    style.layout = TextStyle::Layout::Paragraphs;
  } else if (field.has(FieldFlag::Comb)) {
    style.comb_cells = dict.inherited("MaxLen").integer().value_or(0);
  }
  return style;
}

Dictionary font_resources(Document& document, const TextFont& font, std::string_view name,
                          std::string_view text) {
  const std::u32string characters = support::to_utf32(text);
  Object written = font.add_to(document, {characters.begin(), characters.end()});
  return {{"Font", Dictionary{{name, std::move(written)}}}};
}

// Counter-clockwise, from 0 to 3.
int64_t quarter_turns(const Lookup& widget) {
  const int64_t degrees = widget["MK"]["R"].integer().value_or(0);
  return degrees % 90 == 0 ? (degrees / 90) & 3 : 0;
}

// Lacks its /Resources.
std::optional<Stream> appearance_of(const Lookup& widget, std::span<const std::string> lines,
                                    const TextStyle& style, const TextFont& font) {
  constexpr float kInset = 2;
  const auto rect = widget["Rect"].rect();
  if (!rect || widget["Rect"].size() != 4) return std::nullopt;
  float width = static_cast<float>(rect->x1) - static_cast<float>(rect->x0);
  float height = static_cast<float>(rect->y1) - static_cast<float>(rect->y0);
  if (!std::isfinite(width) || !std::isfinite(height)) return std::nullopt;

  const int64_t turns = quarter_turns(widget);
  const auto turned = geometry::quarter_turns(turns, width, height);
  if (turns % 2 == 1) std::swap(width, height);

  Dictionary form{
      {"Type", "XObject"}, {"Subtype", "Form"}, {"BBox", geometry::Rect{0, 0, width, height}}};
  if (turns != 0) form.set("Matrix", turned);
  const Frame frame(widget);
  const TextBox box{width, height, std::max(frame.thickness() + 1, kInset)};
  return Stream(std::move(form), frame.content(width, height, style.comb_cells) +
                                     lay_out_text(lines, style, font, box));
}

std::vector<ObjectId> generate_appearances(Document& document, const Located& field,
                                           std::span<const std::string> lines,
                                           const TextStyle& style) {
  std::vector<std::string> shown;
  std::string text;
  for (const std::string& line : lines) text += shown.emplace_back(TextFont::drawable(line));
  const auto font = TextFont::for_text(text, face_for_font(style.font_name()));
  if (!font) return field.widget_ids;

  Dictionary resources;
  std::vector<ObjectId> untouched;
  for (const ObjectId widget : field.widget_ids) {
    if (auto appearance = appearance_of(document.lookup(widget), shown, style, *font)) {
      if (resources.empty()) resources = font_resources(document, *font, style.font_name(), text);
      appearance->dict.set("Resources", resources);
      const ObjectId normal = document.add_object(*std::move(appearance));
      document.get_dictionary_mut(widget).value()->set("AP", Dictionary{{"N", normal}});
    } else {
      untouched.push_back(widget);
    }
  }
  return untouched;
}

}  // namespace

std::vector<ObjectId> generate_text_widget_appearances(Document& document, const Located& field,
                                                       std::string_view text) {
  std::vector<std::string> lines;
  for (const std::string_view line : support::split_lines(text)) {
    if (lines.empty() || field.has(FieldFlag::Multiline)) {
      lines.emplace_back(line);
    } else if (!line.empty()) {
      (lines.back() += ' ') += line;
    }
  }
  if (field.has(FieldFlag::Password)) {
    for (std::string& line : lines) line.assign(support::count_code_points(line), '*');
  }
  return generate_appearances(document, field, lines, style_of(document, field));
}

std::vector<ObjectId> generate_list_appearances(Document& document, const Located& field,
                                                std::span<const std::string> options,
                                                std::set<size_t> chosen) {
  TextStyle style = style_of(document, field);
  style.layout = TextStyle::Layout::List;
  style.comb_cells = 0;
  style.marked = std::move(chosen);
  const Lookup top = document.lookup(field.object_id()).inherited("TI");
  style.top = support::saturate_cast<size_t>(top.integer().value_or(0));
  return generate_appearances(document, field, options, style);
}

}  // namespace tavorine_forms
