#include "xfa/pdf-xfa/merger/read/rich_text.h"

#include <algorithm>

#include "base/support/ascii.h"
#include "base/support/unicode.h"
#include "xfa/pdf-xfa/merger/read/color.h"
#include "xfa/pdf-xfa/merger/read/css.h"

namespace pdf_xfa::merger {
namespace {

using form::RichTextSpan;
// A span that has no text yet.
using InheritedStyle = RichTextSpan;

template <typename Target, typename Value>
void set_if_given(std::optional<Target>& target, const std::optional<Value>& value) {
  if (value) target = *value;
}

template <typename Target, typename Value>
void set_if_unset(std::optional<Target>& target, const std::optional<Value>& value) {
  if (!target) target = value;
}

void decorate(InheritedStyle& style, std::string_view decoration) {
  if (support::contains(decoration, "underline")) {
    style.underline = true;
  } else if (support::contains(decoration, "line-through")) {
    style.line_through = true;
  } else if (decoration == "none") {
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
    if (property == "text-decoration") decorate(style, value);
  }
}

bool is_styled(const RichTextSpan& span) {
  return span.font_size || span.font_family || span.font_weight || span.font_style || span.color ||
         span.underline || span.line_through;
}

class SpanCollector {
 public:
  std::vector<RichTextSpan> collect(const xml::Node& body) && {
    bool is_first_paragraph = true;
    for (const xml::Node& child : body.children()) {
      if (child.is_text()) add_words(*child.text(), {});
      if (child.name() != "p") continue;
      if (!std::exchange(is_first_paragraph, false) && !spans_.empty()) add("\n", {});
      add_element(child, {});
    }
    return std::move(spans_);
  }

 private:
  void add_element(const xml::Node& element, InheritedStyle style) {
    const std::string_view tag = element.name();
    if (tag == "br") return add("\n", {});
    if (tag == "b" || tag == "strong") style.font_weight = "bold";
    if (tag == "i" || tag == "em") style.font_style = "italic";
    if (tag == "u") style.underline = true;

    const std::string_view css = element.attribute("style").value_or("");
    const bool keeps_spaces = tag == "span" && support::contains(css, "xfa-spacerun:yes");
    if (!keeps_spaces) merge_with_css(style, css);

    for (const xml::Node& child : element.children()) {
      if (child.is_element()) {
        add_element(child, style);
      } else if (child.is_text()) {
        keeps_spaces ? add(*child.text(), style) : add_words(*child.text(), style);
      }
    }
  }

  // White space around the words becomes one space between them and their neighbours.
  void add_words(std::string_view text, const InheritedStyle& style) {
    const std::string_view words = support::trim(text);
    if (words.empty() || words.data() != text.data()) space_pending_ = true;
    if (words.empty()) return;
    add(words, style);
    space_pending_ = support::trim_end(text).size() < text.size();
  }

  void add(std::string_view text, const InheritedStyle& style) {
    if (text.empty()) return;
    const bool needs_space = std::exchange(space_pending_, false) && ends_in_word() &&
                             support::trim_start(text).size() == text.size();
    spans_.emplace_back(style).text.append(needs_space ? " " : "").append(text);
  }

  bool ends_in_word() const {
    if (spans_.empty()) return false;
    const std::string& last = spans_.back().text;
    return support::trim_end(last).size() == last.size();
  }

  std::vector<RichTextSpan> spans_;
  bool space_pending_ = false;
};

std::optional<double> parse_margin(std::string_view value) {
  const auto length = parse_dim(value);
  return length >= 0 ? length : std::nullopt;
}

void apply_leading_styles(Element ex_data, form::FormNodeStyle& style) {
  for (const auto& [property, value] : leading_declarations(ex_data)) {
    if (property == "font-weight") {
      set_if_unset(style.font_weight, parse_css_font_weight(value == "600" ? "normal" : value));
    }
    if (property == "font-style") set_if_unset(style.font_posture, parse_css_font_style(value));
    if (property == "font-family") set_if_unset(style.typeface, parse_css_font_family(value));
    if (property == "color") set_if_unset(style.font_color, parse_css_color(value));
    if (property == "margin-top") set_if_unset(style.space_above, parse_margin(value));
    if (property == "margin-bottom") set_if_unset(style.space_below, parse_margin(value));
  }
}

}  // namespace

void apply_rich_text(Element element, form::FormNodeStyle& style) {
  const Element ex_data = element["value"]["exData"];
  apply_leading_styles(ex_data, style);

  const OptionalText type = ex_data.attr("contentType");
  if (type != "text/html" && type != "text/xml") return;
  const auto nodes = ex_data->subtree();
  const auto body = std::ranges::find(nodes, std::string_view("body"), &xml::Node::name);
  if (body == nodes.end()) return;

  auto spans = SpanCollector().collect(*body);
  if (std::ranges::any_of(spans, is_styled)) style.rich_text_spans = std::move(spans);
}

}  // namespace pdf_xfa::merger
