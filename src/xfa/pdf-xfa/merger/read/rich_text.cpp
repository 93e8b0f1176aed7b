/*
 * Splits XHTML values into spans of uniform style. inherit_styles first works out a style for each
 * element of the tree, from its parent's style, its tag and its CSS. read_rich_text then walks the
 * stretches of text, looks up the style of the element around each and joins neighbours that look
 * the same. read_rich_text_margins is separate and fills in paragraph spacing that is still unset.
 */
#include "xfa/pdf-xfa/merger/read/rich_text.h"

#include <cmath>

#include "base/support/ascii.h"
#include "base/support/work.h"
#include "xfa/pdf-xfa/merger/read/color.h"
#include "xfa/pdf-xfa/merger/read/css.h"
#include "xfa/pdf-xfa/merger/read/text.h"
#include "xfa/xfa-dom-resolver/xhtml.h"

namespace pdf_xfa::merger {
namespace {

using form::RichTextSpan;
// A span that has no text yet.
using InheritedStyle = RichTextSpan;

// An unreadable CSS value thus leaves the inherited one in place.
template <typename Target, typename Value>
void set_if_given(Target& target, const std::optional<Value>& value) {
  if (value) target = *value;
}

void decorate(InheritedStyle& style, std::string_view decoration) {
  if (support::contains(decoration, "underline")) {
    style.underline = true;
  } else if (support::contains(decoration, "line-through")) {
    style.line_through = true;
  } else if (decoration == "none") {
    // Takes away inherited lines as well, such as those of the font.
    style.underline = style.line_through = false;
  }
}

void merge_with_css(InheritedStyle& style, std::string_view css) {
  for (const auto& [property, value] : parse_declarations(css)) {
    if (property == "font-size") set_if_given(style.font_size, parse_css_font_size(value));
    if (property == "font-family") set_if_given(style.font_family, parse_css_font_family(value));
    if (property == "font-weight") set_if_given(style.font_weight, parse_css_font_weight(value));
    if (property == "font-style") set_if_given(style.font_style, parse_css_font_style(value));
    if (property == "color") set_if_given(style.color, parse_css_color(value));
    if (property == "text-align") style.text_align = parse_text_align(value);
    // A negative or unreadable margin becomes 0 rather than the inherited one.
    if (property == "margin-left") style.margin_left = std::fmax(parse_dim(value).value_or(0), 0);
    if (property == "text-decoration") decorate(style, value);
  }
}

void merge_with_element(InheritedStyle& style, const xml::Node& element) {
  const std::string_view tag = element.name();
  if (tag == "b" || tag == "strong") style.font_weight = "bold";
  if (tag == "i" || tag == "em") style.font_style = "italic";
  if (tag == "u") style.underline = true;
  const std::string_view css = element.attribute("style").value_or("");
  // Comes after the tags, so CSS can override them: a <b> with font-weight:normal ends up normal.
  // The style of a spacerun only marks its blanks; skipping it keeps the span in one piece with
  // its neighbours.
  if (tag != "span" || !support::contains(css, "xfa-spacerun:yes")) merge_with_css(style, css);
}

// The style of each element of `top`'s subtree, by its place there. Each has its parent's first.
std::vector<InheritedStyle> inherit_styles(const xml::Node& top, const InheritedStyle& outer) {
  // The code below needs these nodes to lie in one array, with `top` first and parents before
  // their children. Then the distance from `top` is an index, and a parent's style is complete
  // when a child copies it.
  const auto nodes = top.subtree();
  support::spend_memory(nodes.size() * sizeof(InheritedStyle));
  std::vector<InheritedStyle> styles(nodes.size());
  for (const xml::Node& node : nodes) {
    if (!node.is_element()) continue;
    InheritedStyle& style = styles[&node - &top];
    style = &node == &top ? outer : styles[node.parent() - &top];
    merge_with_element(style, node);
  }
  return styles;
}

}  // namespace

form::RichTextSpans read_rich_text(Element owner, Element font) {
  const Element ex_data = owner["value"]["exData"];
  const OptionalText type = ex_data.attr("contentType");
  // A missing exData has no type and leaves here, so there is a node to dereference below.
  if (type != "text/html" && type != "text/xml") return {};

  // Fields left unset mean that the text looks as its font says.
  const InheritedStyle plain{.underline = is_underlined(font), .line_through = is_struck(font)};
  const std::vector<InheritedStyle> styles = inherit_styles(*ex_data, plain);
  form::RichTextSpans spans;
  const InheritedStyle* last = &plain;
  bool is_styled = false;
  for (const auto& [text, element] : xfa_dom_resolver::xhtml::stretches_of(*ex_data)) {
    const InheritedStyle& style = styles[element - &*ex_data];
    // Compared with the last style and not with the last span, which already has text and would
    // never be equal.
    if (spans.empty() || style != *last) spans.push_back(style);
    spans.back().text += text;
    last = &style;
    is_styled |= style != plain;
  }
  return is_styled ? spans : form::RichTextSpans();
}

void read_rich_text_margins(Element owner, form::FormNodeStyle& style) {
  const Element ex_data = owner["value"]["exData"];
  for (const auto& [property, value] : parse_declarations(ex_data.attr("style").value_or(""))) {
    const auto length = parse_dim(value);
    // An absent length compares as less than 0, so this skips unreadable margins as well as
    // negative ones.
    if (!(length >= 0)) continue;
    if (property == "margin-top" && !style.space_above) style.space_above = length;
    if (property == "margin-bottom" && !style.space_below) style.space_below = length;
  }
}

}  // namespace pdf_xfa::merger
