/*
 * Reads the geometry of template elements: boxes, layout strategies, occurrences, table columns
 * and pages. Each function takes one element and returns plain values without keeping state.
 * Missing or unreadable attributes fall back to a default, and a missing child element acts like
 * one without attributes, so nothing here reports an error.
 */
#include "xfa/pdf-xfa/merger/read/box.h"

#include <algorithm>
#include <cmath>

#include "base/support/number_text.h"
#include "base/support/split.h"

namespace pdf_xfa::merger {
namespace {

template <typename T>
std::optional<T> integer(Element element, std::string_view attribute) {
  const OptionalText text = element.attr(attribute);
  return text ? support::parse_integer<T>(*text) : std::nullopt;
}

// An absent length compares as not greater than 0, so it does not count as an offset.
bool is_offset(Element element) { return element.length("x") > 0 || element.length("y") > 0; }

}  // namespace

types::BoxModel parse_box_model(Element element) {
  types::BoxModel box;
  box.width = element.length("w");
  box.height = element.length("h");
  box.x = element.length("x").value_or(0);
  box.y = element.length("y").value_or(0);
  box.min_w = element.length("minW").value_or(0);
  // Without a maximum the size is unbounded, whereas a missing minimum is 0.
  box.max_w = element.length("maxW").value_or(types::kUnbounded);
  box.min_h = element.length("minH").value_or(0);
  box.max_h = element.length("maxH").value_or(types::kUnbounded);

  // Any multiple of 90 degrees.
  const double turns = std::fmod(element.number("rotate").value_or(0) / 90, 4);
  // The mask also brings negative turns into 0 to 3: -90 degrees give -1, which becomes 3, and 450
  // degrees give 5, which fmod reduces to 1.
  box.quarter_turns = static_cast<int>(std::lround(turns)) & 3;

  const Element margin = element["margin"];
  box.top_inset = margin.length("topInset").value_or(0);
  box.right_inset = margin.length("rightInset").value_or(0);
  box.bottom_inset = margin.length("bottomInset").value_or(0);
  box.left_inset = margin.length("leftInset").value_or(0);
  return box;
}

types::LayoutStrategy area_layout(Element container) {
  using enum types::LayoutStrategy;
  static constexpr std::pair<std::string_view, types::LayoutStrategy> kLayouts[] = {
      {"tb", TopToBottom}, {"lr-tb", LeftToRightTB},   {"rl-tb", RightToLeftTB}, {"table", Table},
      {"row", Row},        {"rl-row", RightToLeftRow}, {"paginate", TopToBottom}};

  const OptionalText layout = container.attr("layout");
  // An area without a layout is judged by its children: one of them with a positive x or y makes
  // it positioned, otherwise they flow from top to bottom.
  if (container.tag() == "area" && !layout) {
    return std::ranges::any_of(container.children(), is_offset) ? Positioned : TopToBottom;
  }
  // Containers without a layout, or with an unknown one, are positioned.
  return look_up(kLayouts, layout).value_or(Positioned);
}

form::Occur parse_occur(Element container) {
  const Element occur = container["occur"];
  const uint32_t min = integer<uint32_t>(occur, "min").value_or(1);
  std::optional<uint32_t> max;
  // Only "-1" leaves the maximum open. If it is missing or unreadable it equals the minimum, so
  // min 3 alone means exactly 3.
  if (occur.attr("max") != "-1") max = integer<uint32_t>(occur, "max").value_or(min);
  return form::Occur::repeating(min, max, integer<uint32_t>(occur, "initial").value_or(min));
}

std::vector<double> parse_column_widths(Element table) {
  // Far more than the columns that are laid out.
  constexpr size_t kMaxPieces = 65'536;
  const std::string_view list = table.attr("columnWidths").value_or("");
  std::vector<double> widths;
  for (const auto width : support::split(list, " \t\r\n", kMaxPieces)) {
    // Empty pieces come from repeated spaces and are dropped. An unreadable width keeps its place
    // as -1, so that the widths after it stay with their columns.
    if (!width.empty()) widths.push_back(parse_dim(width).value_or(-1));
  }
  return widths;
}

int32_t parse_column_span(Element cell) { return integer<int32_t>(cell, "colSpan").value_or(1); }

types::Size parse_page_size(Element page_area) {
  const Element medium = page_area["medium"];
  types::Size size{medium.length("short").value_or(types::kDefaultPageSize.width),
                   medium.length("long").value_or(types::kDefaultPageSize.height)};
  // The medium names its short and long sides, so portrait is the default and landscape swaps
  // them: 612 by 792 becomes 792 by 612.
  if (medium.attr("orientation") == "landscape") std::swap(size.width, size.height);
  return size;
}

std::vector<form::ContentArea> parse_content_areas(Element page_area, types::Size page) {
  std::vector<form::ContentArea> areas;
  const auto add = [&](Element element) {
    form::ContentArea& area = areas.emplace_back();
    area.name = element.attr("name").value_or("");
    area.x = element.length("x").value_or(0);
    area.y = element.length("y").value_or(0);
    area.width = element.length("w").value_or(page.width);
    area.height = element.length("h").value_or(page.height);
  };
  for (const Element child : page_area.children()) {
    if (child.tag() == "contentArea") add(child);
  }
  // An empty element has no attributes, so this area takes every default and covers the whole page
  // from its corner.
  if (areas.empty()) add(Element());
  return areas;
}

}  // namespace pdf_xfa::merger
