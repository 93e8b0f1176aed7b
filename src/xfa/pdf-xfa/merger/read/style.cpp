/*
 * Works out how an element looks: borders, fill, font, paragraph, check mark and rich text.
 * parse_node_style passes one FormNodeStyle through helpers that each fill in a part. Their order
 * matters, because some steps fill only what is still empty and others need a value read earlier.
 * A draw with a shape takes its outline from that shape, other elements from their own border and
 * that of their widget.
 */
#include "xfa/pdf-xfa/merger/read/style.h"

#include <algorithm>
#include <cmath>

#include "base/support/ascii.h"
#include "base/support/unicode.h"
#include "xfa/pdf-xfa/merger/read/color.h"
#include "xfa/pdf-xfa/merger/read/draw.h"
#include "xfa/pdf-xfa/merger/read/rich_text.h"
#include "xfa/pdf-xfa/merger/read/text.h"

namespace pdf_xfa::merger {
namespace {

using form::BorderStyle;
using form::Edges;
using form::FormNodeStyle;

constexpr double kDefaultThickness = 0.5;

void read_check_button(Element element, FormNodeStyle& style) {
  const Element button = element["ui"]["checkButton"];
  if (!button) return;

  // The items of the field itself go before those inside the button.
  const Element items = element["items"] ? element["items"] : button["items"];
  const auto values = items.children();
  auto value = values.begin();
  for (auto* state : {&style.check_on_value, &style.check_off_value, &style.check_neutral_value}) {
    // The items stand for on, off and neutral in that order. A list of "1" and "0" leaves the
    // neutral value unset.
    if (value != values.end()) *state = Element(*value++).text();
  }

  if (const auto size = button.length("size"); size > 0) style.check_size = *size;
  style.check_at_right = !element["caption"] || element["caption"].is_hidden();
  const std::string mark = support::to_ascii_lower(button.attr("mark").value_or(""));
  for (const char* known : {"check", "circle", "cross", "diamond", "square", "star"}) {
    // An unknown mark is ignored, and "Circle" is stored as "circle".
    if (mark == known) style.check_mark = mark;
  }
}

bool has_stroke(Element edge) { return edge.attr("stroke") != "none"; }
bool is_drawn(Element edge) { return !edge.is_hidden() && has_stroke(edge); }

// One edge serves all sides; a missing bottom is like the top, and a missing left like the right.
Edges<Element> spread_over_sides(const std::vector<Element>& edges) {
  const auto edge_or = [&](size_t i, Element other) { return i < edges.size() ? edges[i] : other; };
  // There must be at least one edge. The result runs top, right, bottom, left: three edges a, b, c
  // become a, b, c, b.
  const Element right = edge_or(1, edges[0]);
  return {edges[0], right, edge_or(2, edges[0]), edge_or(3, right)};
}

template <typename T>
std::optional<Edges<T>> unless_uniform(const Edges<T>& sides) {
  // If the four sides agree, the single value for the border is enough. With thicknesses 2, 0.5,
  // 2, 0.5 the first occurs twice, not four times, so the list is kept.
  if (std::ranges::count(sides, sides[0]) == 4) return std::nullopt;
  return sides;
}

void read_edges(Element border, BorderStyle& style) {
  std::vector<Element> edges;
  for (const Element child : border.children()) {
    if (child.tag() == "edge") edges.push_back(child);
  }
  if (edges.empty()) return;

  // The first edge that is drawn speaks for the whole border. If there is none, the first edge
  // does, so that there is always one to read.
  const auto drawn = std::ranges::find_if(edges, is_drawn);
  const Element primary = drawn != edges.end() ? *drawn : edges[0];
  const double thickness = primary.length("thickness").value_or(kDefaultThickness);
  // Without a stroke or a positive thickness, border_thickness stays unset.
  if (has_stroke(primary) && thickness > 0) style.border_thickness = thickness;
  style.border_color = parse_xfa_color(primary["color"]);
  style.border_stroke = primary.attr("stroke");

  const Edges<Element> sides = spread_over_sides(edges);
  Edges<form::Rgb> colors;
  Edges<double> thicknesses;
  Edges<std::string> strokes;
  for (size_t i = 0; i < sides.size(); ++i) {
    style.edge_visible[i] = is_drawn(sides[i]);
    // A side needs a definite value here so that the four can be compared, whereas border_color
    // above may stay empty.
    colors[i] = parse_xfa_color(sides[i]["color"]).value_or(form::Rgb{});
    thicknesses[i] = sides[i].length("thickness").value_or(kDefaultThickness);
    strokes[i] = sides[i].attr("stroke").value_or("");
  }
  style.edge_colors = unless_uniform(colors);
  style.edge_thicknesses = unless_uniform(thicknesses);
  style.edge_strokes = unless_uniform(strokes);
}

// The first fill that is read wins.
void read_fill(Element owner, BorderStyle& style) {
  const Element fill = owner["fill"];
  if (!style.fill_color && !fill.is_hidden()) style.fill_color = parse_fill_color(fill);
}

void read_outline(Element border_or_shape, BorderStyle& style) {
  read_edges(border_or_shape, style);
  read_fill(border_or_shape, style);
  const Element corner = border_or_shape["corner"];
  // The radius of a corner that is not round is ignored.
  if (corner.attr("join") == "round") style.corner_radius = corner.length("radius");
}

Element widget_border(Element element) {
  for (const Element widget : element["ui"].children()) {
    // A border directly inside ui belongs to no widget and is passed over.
    if (widget.tag() != "border" && widget["border"]) return widget["border"];
  }
  return {};
}

void read_borders(Element element, FormNodeStyle& style) {
  // Before the border, so that the element's own fill wins over the one in its border.
  read_fill(element, style);
  if (const Element own = element["border"]; !own.is_hidden()) read_outline(own, style);

  const Element inner = widget_border(element);
  const bool is_check_button(element["ui"]["checkButton"]);
  // A check button without this style would be drawn in a box.
  if (!inner || (inner.is_hidden() && !is_check_button)) return;
  BorderStyle& widget = style.widget_border.emplace();
  // The style made above stays empty, which tells a check button with a hidden border from one
  // with no border at all.
  if (inner.is_hidden()) return;
  read_outline(inner, widget);
  // A border that has, say, just a fill still gets an outline on a check button.
  if (is_check_button && !inner["edge"]) widget.border_thickness = kDefaultThickness;
}

// The number of a text like "80%".
std::optional<double> number_before(std::string_view unit, std::string_view text) {
  // For "80%" and the unit "%" this gives 80. A text without the unit gives nothing, not a bare
  // number.
  if (!text.ends_with(unit)) return std::nullopt;
  text.remove_suffix(unit.size());
  return parse_finite(support::trim(text));
}

std::optional<double> parse_letter_spacing(std::string_view text, double font_size) {
  if (!text.ends_with("em")) return parse_dim(text);
  const auto ems = number_before("em", text);
  // Both factors may be finite and their product still overflow, so the product is tested.
  if (!ems || !std::isfinite(*ems * font_size)) return std::nullopt;
  return *ems * font_size;
}

void read_font(Element font, FormNodeStyle& style) {
  if (!font) return;
  const auto trimmed = [&](std::string_view name) {
    return support::trim(font.attr(name).value_or(""));
  };
  style.typeface = font.attr("typeface");
  style.generic_family = font.attr("genericFamily");
  style.font_weight = font.attr("weight");
  style.font_posture = font.attr("posture");
  style.font_size = font.length("size");
  style.font_color = parse_xfa_color(font["fill"]["color"]);
  // The colour in the fill goes first, and the attribute is just a fallback.
  if (!style.font_color) style.font_color = parse_plain_color(trimmed("color"));
  if (const auto percent = number_before("%", trimmed("fontHorizontalScale"))) {
    style.font_horizontal_scale = *percent / 100;
  }
  // Needs the size read above, since an em is relative to it: "0.5em" at the fallback size of 10
  // gives 5.
  style.letter_spacing =
      parse_letter_spacing(trimmed("letterSpacing"), style.font_size.value_or(10));
  style.underline = is_underlined(font);
  style.line_through = is_struck(font);
}

void read_paragraph(Element para, FormNodeStyle& style) {
  style.space_above = para.length("spaceAbove");
  style.space_below = para.length("spaceBelow");
  style.margin_left = para.length("marginLeft");
  style.margin_right = para.length("marginRight");
  // Zero and negative heights are ignored, as is a missing one, which compares as less than 0.
  if (const auto height = para.length("lineHeight"); height > 0) style.line_height = height;
  style.v_align = parse_vertical_align(para);
}

}  // namespace

FormNodeStyle parse_node_style(Element element) {
  FormNodeStyle style;
  read_check_button(element, style);
  // With a shape, the border of the draw itself is not read.
  if (const Element shape = element.tag() == "draw" ? find_shape(element) : Element()) {
    read_outline(shape, style);
    // A shape without an edge is still outlined; one with an edge keeps what that says, even if it
    // is not drawn.
    if (!shape["edge"]) style.border_thickness = kDefaultThickness;
  } else {
    read_borders(element, style);
  }
  const Element font = element["font"];
  read_font(font, style);
  read_paragraph(element["para"], style);
  // After read_paragraph, since these margins fill only what the para left open.
  read_rich_text_margins(element, style);
  style.rich_text_spans = read_rich_text(element, font);
  const Element caption = element["caption"];
  // A caption without a font of its own is compared with the font of the element.
  style.caption_spans = read_rich_text(caption, caption["font"] ? caption["font"] : font);
  return style;
}

}  // namespace pdf_xfa::merger
