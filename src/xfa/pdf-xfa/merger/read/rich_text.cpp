#include "xfa/pdf-xfa/merger/read/rich_text.h"

#include <algorithm>

#include "base/support/ascii.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "xfa/pdf-xfa/merger/read/color.h"
#include "xfa/pdf-xfa/merger/read/css.h"
#include "xfa/pdf-xfa/merger/read/text.h"

namespace pdf_xfa::merger {
namespace {

using form::RichTextSpan;
// A span that has no text yet.
using InheritedStyle = RichTextSpan;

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
    if (property == "text-decoration") decorate(style, value);
  }
}

bool is_styled(const RichTextSpan& span) {
  return span.font_size || span.font_family || span.font_weight || span.font_style || span.color ||
         span.underline || span.line_through;
}

class SpanCollector {
 public:
  std::vector<RichTextSpan> collect(const xml::Node& body, const InheritedStyle& style) && {
    bool is_first_paragraph = true;
    for (const xml::Node& child : body.children()) {
      if (child.is_text()) add_words(*child.text(), style);
      if (child.name() != "p") continue;
      if (!is_first_paragraph && !spans_.empty()) add("\n", {});
      is_first_paragraph = false;
      add_element(child, style);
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
    const bool needs_space =
        space_pending_ && ends_in_word() && support::trim_start(text).size() == text.size();
    space_pending_ = false;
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

void read_margins(Element ex_data, form::FormNodeStyle& style) {
  for (const auto& [property, value] : parse_declarations(ex_data.attr("style").value_or(""))) {
    const auto length = parse_dim(value);
    if (!(length >= 0)) continue;
    if (property == "margin-top" && !style.space_above) style.space_above = length;
    if (property == "margin-bottom" && !style.space_below) style.space_below = length;
  }
}

// Sets a property of `common` to the value that it has in more than `share` of the text, which is
// at least half.
template <typename Property>
void find_common(const std::vector<RichTextSpan>& spans, Property RichTextSpan::*property,
                 double share, RichTextSpan& common) {
  const auto weight = [](const RichTextSpan& span) {
    return support::count_code_points(support::trim(span.text));
  };
  // Characters that disagree cancel each other out, which leaves the value of any majority.
  const RichTextSpan* leader = &common;
  size_t lead = 0;
  size_t total = 0;
  for (const RichTextSpan& span : spans) {
    total += weight(span);
    if (span.*property == leader->*property) {
      lead += weight(span);
    } else if (weight(span) <= lead) {
      lead -= weight(span);
    } else {
      lead = weight(span) - lead;
      leader = &span;
    }
  }
  size_t agreeing = 0;
  for (const RichTextSpan& span : spans) {
    if (span.*property == leader->*property) agreeing += weight(span);
  }
  if (static_cast<double>(agreeing) > share * static_cast<double>(total)) {
    common.*property = leader->*property;
  }
}

}  // namespace

RichText read_rich_text(Element owner) {
  const Element ex_data = owner["value"]["exData"];
  const OptionalText type = ex_data.attr("contentType");
  if (type != "text/html" && type != "text/xml") return {};
  const auto nodes = ex_data->subtree();
  const auto body = std::ranges::find(nodes, std::string_view("body"), &xml::Node::name);
  if (body == nodes.end()) return {};

  InheritedStyle style;
  for (const Element outer : {ex_data, Element(*body)}) {
    merge_with_css(style, outer.attr("style").value_or(""));
  }
  RichText text{SpanCollector().collect(*body, style), {}};
  const auto adopt = [&](auto property, double share) {
    find_common(text.spans, property, share, text.common);
  };
  // In too large a size the text would run over its neighbours. Otherwise a few words do not style
  // all the rest.
  constexpr double kClearMajority = 0.75;
  adopt(&RichTextSpan::font_size, 0.5);
  adopt(&RichTextSpan::font_family, kClearMajority);
  adopt(&RichTextSpan::font_weight, kClearMajority);
  adopt(&RichTextSpan::font_style, kClearMajority);
  adopt(&RichTextSpan::color, kClearMajority);
  adopt(&RichTextSpan::text_align, kClearMajority);
  adopt(&RichTextSpan::underline, kClearMajority);
  adopt(&RichTextSpan::line_through, kClearMajority);
  return text;
}

void apply_rich_text(Element element, form::FormNode& node, form::FormNodeStyle& style) {
  read_margins(element["value"]["exData"], style);
  RichText text = read_rich_text(element);
  const RichTextSpan& common = text.common;
  set_if_given(node.font_metrics.font_size, common.font_size);
  set_if_given(node.font_metrics.h_align, common.text_align);
  if (common.font_family) node.font_metrics.use_typeface(*common.font_family);
  set_if_given(style.typeface, common.font_family);
  set_if_given(style.font_weight, common.font_weight);
  set_if_given(style.font_posture, common.font_style);
  set_if_given(style.font_color, common.color);
  style.underline |= common.underline;
  style.line_through |= common.line_through;
  if (std::ranges::any_of(text.spans, is_styled)) style.rich_text_spans = std::move(text.spans);
}

}  // namespace pdf_xfa::merger
