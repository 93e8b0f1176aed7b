/*
 * Reads the text that a node shows, and the font, alignment and underlining that go with it, out
 * of the node's attributes and child elements. Children are looked up without first asking whether
 * they exist, and an absent one ends in a default or in nothing. A caption is put together from
 * the same parts as its owner, since it has a value, a font and a paragraph of its own.
 */
#include "xfa/pdf-xfa/merger/read/text.h"

#include "base/support/unicode.h"
#include "xfa/pdf-xfa/merger/read/color.h"
#include "xfa/xfa-dom-resolver/xhtml.h"

namespace pdf_xfa::merger {
namespace {

// Here a bare number is in points.
std::optional<double> parse_font_size(Element font) {
  // "12" gives 12 points, while "0" and "-3" give nothing. Text that is no bare number, such as
  // one with a unit, is read as a length instead.
  const auto points = parse_finite(support::trim(font.attr("size").value_or("")));
  if (!points) return font.length("size");
  return *points > 0 ? points : std::nullopt;
}

}  // namespace

std::string extract_value_text(Element element) {
  namespace xhtml = xfa_dom_resolver::xhtml;
  const Element value = element["value"];
  // The first kind with text wins, in this order, and rich text in exData counts only when all of
  // these are empty.
  for (const char* kind : {"text", "float", "integer", "date", "time", "dateTime", "decimal"}) {
    if (!value[kind].text().empty()) return xhtml::unindented(*value[kind]->text());
  }
  const Element ex_data = value["exData"];
  return ex_data ? xhtml::plain_text(*ex_data) : "";
}

std::optional<types::Caption> parse_caption(Element element) {
  using enum types::CaptionPlacement;
  static constexpr std::pair<std::string_view, types::CaptionPlacement> kPlacements[] = {
      {"top", Top}, {"right", Right}, {"bottom", Bottom}, {"inline", Inline}};

  const Element source = element["caption"];
  types::Caption caption;
  caption.text = extract_value_text(source);
  if (source.is_hidden() || caption.text.empty()) return std::nullopt;

  // "left" needs no entry in the table, because a missing or unknown placement ends there too.
  caption.placement = look_up(kPlacements, source.attr("placement")).value_or(Left);
  caption.reserve = source.length("reserve");
  const Element font = source["font"];
  caption.font_size = parse_font_size(font);
  caption.typeface = font.copy_attr("typeface");
  caption.font_weight = font.copy_attr("weight");
  caption.font_posture = font.copy_attr("posture");
  caption.font_color = parse_xfa_color(font["fill"]["color"]);
  caption.h_align = parse_text_align(source["para"].attr("hAlign"));
  caption.margin_left = source["para"].length("marginLeft").value_or(0);
  caption.margin_right = source["para"].length("marginRight").value_or(0);
  caption.v_align = parse_vertical_align(source["para"]);
  return caption;
}

xfa_layout_engine::text::FontMetrics parse_font_metrics(Element element) {
  const Element font = element["font"];
  xfa_layout_engine::text::FontMetrics metrics;
  // A size or alignment that the element leaves out keeps the value that FontMetrics starts with.
  if (const auto size = parse_font_size(font)) metrics.font_size = *size;
  if (const auto align = parse_text_align(element["para"].attr("hAlign"))) metrics.h_align = *align;
  metrics.use_typeface(font.attr("typeface").value_or(""));
  metrics.bold = font.attr("weight") == "bold";
  metrics.italic = font.attr("posture") == "italic";
  return metrics;
}

bool is_underlined(Element font) {
  const OptionalText lines = font.attr("underline");
  // Both words count alike, so a caller can't tell one from the other.
  return lines == "1" || lines == "2";
}

bool is_struck(Element font) { return font.attr("lineThrough") == "1"; }

std::optional<types::TextAlign> parse_text_align(OptionalText word) {
  using enum types::TextAlign;
  static constexpr std::pair<std::string_view, types::TextAlign> kAlignments[] = {
      {"center", Center}, {"right", Right}, {"justify", Justify}};
  // A missing word stays apart from an unknown one: nothing here, but Left below.
  if (!word) return std::nullopt;
  return look_up(kAlignments, word).value_or(Left);
}

std::optional<types::VerticalAlign> parse_vertical_align(Element para) {
  const OptionalText word = para.attr("vAlign");
  // As with the horizontal alignment, a missing word gives nothing and an unknown one gives a
  // default, here Top.
  if (!word) return std::nullopt;
  if (word == "middle") return types::VerticalAlign::Middle;
  return word == "bottom" ? types::VerticalAlign::Bottom : types::VerticalAlign::Top;
}

}  // namespace pdf_xfa::merger
