/*
 * Turns measurement texts into points and works out how large a box is around its content. Sizes
 * build up from the inside: surround() sums what lies around the content, and outer_size() adds
 * that and applies fixed sides or bounds.
 */
#include "xfa/xfa-layout-engine/types.h"

#include <cmath>
#include <utility>

#include "base/support/enum_table.h"
#include "base/support/number_text.h"
#include "base/support/unicode.h"

namespace xfa_layout_engine::types {

std::optional<Measurement> Measurement::parse(std::string_view text) {
  using enum MeasurementUnit;
  static constexpr std::pair<std::string_view, MeasurementUnit> kUnits[] = {
      {"", In}, {"in", In}, {"cm", Cm}, {"mm", Mm}, {"pt", Pt}, {"em", Em}, {"%", Percent}};

  text = support::trim(text);
  // Stops at the first character that is no digit, dot or minus sign. "2.54 cm" splits into 2.54
  // and "cm", while "1e3" leaves the suffix "e3", which is no unit and gives nothing.
  const std::string_view number = text.substr(0, text.find_first_not_of("-.0123456789"));
  const auto value = support::parse_double(number);
  if (!value) return std::nullopt;

  const std::string_view suffix = support::trim_start(text.substr(number.size()));
  for (const auto& [name, unit] : kUnits) {
    const Measurement length{*value, unit};
    // A number can be finite and still overflow once it is multiplied by 72.
    if (suffix == name && std::isfinite(length.to_points())) return length;
  }
  return std::nullopt;
}

double Measurement::to_points() const {
  switch (unit) {
    case MeasurementUnit::In: return value * 72;
    case MeasurementUnit::Cm: return value * 72 / 2.54;
    case MeasurementUnit::Mm: return value * 72 / 25.4;
    case MeasurementUnit::Pt: return value;
    case MeasurementUnit::Em: return value * 12;
    case MeasurementUnit::Percent: return value / 100 * 3;
  }
  return value;
}

Size BoxModel::surround() const {
  Size size{left_inset + right_inset + 2 * border_width,
            top_inset + bottom_inset + 2 * border_width};
  if (!caption || !caption->reserve) return size;
  switch (caption->placement) {
    case CaptionPlacement::Left:
    case CaptionPlacement::Right: size.width += *caption->reserve; break;
    case CaptionPlacement::Top:
    case CaptionPlacement::Bottom: size.height += *caption->reserve; break;
    case CaptionPlacement::Inline: break;
  }
  return size;
}

Size BoxModel::outer_size(Size content) const {
  const Size around = surround();
  // A fixed side ignores the content and the bounds. Otherwise the minimum is applied last and so
  // wins: 60 with a maximum of 50 and a minimum of 80 becomes 80.
  return {width.value_or(std::fmax(std::fmin(content.width + around.width, max_w), min_w)),
          height.value_or(std::fmax(std::fmin(content.height + around.height, max_h), min_h))};
}

std::string_view to_string(LayoutStrategy strategy) {
  using enum LayoutStrategy;
  static constexpr support::EnumTable<LayoutStrategy, std::string_view> kNames = {
      {{Positioned, "Positioned"},
       {TopToBottom, "TopToBottom"},
       {LeftToRightTB, "LeftToRightTB"},
       {RightToLeftTB, "RightToLeftTB"},
       {Table, "Table"},
       {Row, "Row"},
       {RightToLeftRow, "RightToLeftRow"}}};
  return kNames[strategy];
}

}  // namespace xfa_layout_engine::types
