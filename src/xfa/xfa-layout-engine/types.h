// Lengths and boxes. A length is in points unless it is a Measurement; y grows downward.
#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <string_view>

namespace xfa_layout_engine::types {

inline constexpr double kUnbounded = std::numeric_limits<double>::max();

struct Size {
  double width = 0;
  double height = 0;

  friend bool operator==(const Size&, const Size&) = default;
};

// US Letter.
inline constexpr Size kDefaultPageSize{612, 792};

enum class MeasurementUnit : uint8_t { In, Cm, Mm, Pt, Em, Percent };

struct Measurement {
  double value = 0;
  MeasurementUnit unit = MeasurementUnit::In;

  // "0.5in", "2.54 cm", "50%"; a bare number is in inches. Nothing for any other text, nor for a
  // length that is not finite in points.
  static std::optional<Measurement> parse(std::string_view text);

  // An em is 12 points, and 100% is 3.
  double to_points() const;
};

struct Rgb {
  uint8_t red = 0;
  uint8_t green = 0;
  uint8_t blue = 0;

  friend bool operator==(const Rgb&, const Rgb&) = default;
};

enum class TextAlign : uint8_t { Left, Center, Right, Justify };
enum class VerticalAlign : uint8_t { Top, Middle, Bottom };

enum class CaptionPlacement : uint8_t { Left, Top, Right, Bottom, Inline };

// What the template does not set for the caption itself is absent.
struct Caption {
  std::string text;
  CaptionPlacement placement = CaptionPlacement::Left;
  std::optional<double> reserve;
  std::optional<double> font_size;
  std::optional<std::string> typeface;
  std::optional<std::string> font_weight;
  std::optional<std::string> font_posture;
  std::optional<Rgb> font_color;
  std::optional<TextAlign> h_align;
  std::optional<VerticalAlign> v_align;
  double margin_left = 0;
  double margin_right = 0;
  // What it needs of the width above or below the content, if the box is to be as wide as that.
  double natural_width = 0;
};

struct BoxModel {
  // Present when the template fixes them.
  std::optional<double> width;
  std::optional<double> height;
  std::optional<Caption> caption;
  // Of the anchor point, inside the margins of a positioned parent.
  double x = 0;
  double y = 0;
  // Counter-clockwise around the anchor point, from 0 to 3. All lengths are as before turning.
  int quarter_turns = 0;
  // The margins.
  double top_inset = 0;
  double right_inset = 0;
  double bottom_inset = 0;
  double left_inset = 0;
  double border_width = 0;
  // Bounds of a side that is not fixed. A minimum above its maximum wins.
  double min_w = 0;
  double max_w = kUnbounded;
  double min_h = 0;
  double max_h = kUnbounded;

  // What the margins, the border and the caption's reserve add to the content.
  Size surround() const;
  Size outer_size(Size content) const;
};

enum class LayoutStrategy : uint8_t {
  Positioned,
  TopToBottom,
  LeftToRightTB,
  RightToLeftTB,
  Table,
  Row,
  RightToLeftRow,
};

constexpr bool is_row(LayoutStrategy strategy) {
  return strategy == LayoutStrategy::Row || strategy == LayoutStrategy::RightToLeftRow;
}

std::string_view to_string(LayoutStrategy strategy);

}  // namespace xfa_layout_engine::types
