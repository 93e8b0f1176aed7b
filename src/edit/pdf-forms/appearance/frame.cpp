/*
 * Turns a widget's background and border entries into drawing operations, and starts a form
 * XObject with them. Frame reads and normalises the entries once, so that an empty list of
 * components or dashes means that the part is not drawn or the line is solid. FramedForm checks
 * the rectangle, works out the turn and the size of the box, and only then asks Frame for content
 * in the coordinates of that box.
 */
#include "edit/pdf-forms/appearance/frame.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/geometry/quarter_turns.h"
#include "edit/pdf-forms/appearance/operation.h"

namespace tavorine_forms {
namespace {

using tavorine_morsane::Lookup;

constexpr size_t kMaxDashes = 8;
constexpr int64_t kMaxCombCells = 100;

std::vector<float> floats(const Lookup& array) {
  const auto numbers = array.numbers().value_or(std::vector<double>());
  return {numbers.begin(), numbers.end()};
}

std::vector<float> colour(const Lookup& array) {
  std::vector<float> components = floats(array);
  // Any other count is dropped here, which lets append_colour treat whatever is neither 1 nor 3 as
  // CMYK.
  const size_t count = components.size();
  if (count != 1 && count != 3 && count != 4) components.clear();
  return components;
}

void append_colour(std::string& out, const std::vector<float>& components, bool is_stroke) {
  const size_t count = components.size();
  const std::string_view op = is_stroke ? (count == 1   ? "G"
                                           : count == 3 ? "RG"
                                                        : "K")
                                        : (count == 1   ? "g"
                                           : count == 3 ? "rg"
                                                        : "k");
  append_operation(out, components, op);
}

// Counter-clockwise, from 0 to 3.
int64_t quarter_turns(const Lookup& widget) {
  const int64_t degrees = widget["MK"]["R"].integer().value_or(0);
  // The mask also brings negative and large angles into range: -90 gives -1 & 3 = 3, and 450 gives
  // 5 & 3 = 1. An angle that is no multiple of 90 counts as no turn.
  return degrees % 90 == 0 ? (degrees / 90) & 3 : 0;
}

}  // namespace

Frame::Frame(const Lookup& widget)
    : background_(colour(widget["MK"]["BG"])), border_(colour(widget["MK"]["BC"])) {
  const Lookup style = widget["BS"];
  const Lookup border = widget["Border"];
  // A /BS replaces /Border as a whole: even if it lacks a width or dashes, those of /Border are
  // not used. In /Border the width is the third element and the dashes are the fourth.
  const Lookup dashes = style ? style["D"] : border.at(3);
  const Lookup width = style ? style["W"] : border.at(2);
  line_width_ = std::max(static_cast<float>(width.number().value_or(1)), 0.0f);
  const std::string_view name = style["S"].name().value_or(dashes.array() && !style ? "D" : "S");
  style_ = name.empty() ? 'S' : name.front();
  if (style_ == 'D') dashes_ = dashes.array() ? floats(dashes) : std::vector<float>{3};
  // A pattern without any positive length has nothing to draw, so it gives way to a solid line, as
  // does one that is too long.
  const bool has_length = std::ranges::any_of(dashes_, [](float dash) { return dash > 0; });
  if (!has_length || dashes_.size() > kMaxDashes) dashes_.clear();
  // In PDF a line width of 0 means the thinnest line a device can draw, not none, so the border
  // itself has to go.
  if (line_width_ == 0) border_.clear();
}

float Frame::thickness() const {
  if (border_.empty()) return 0;
  // Beveled and inset borders have a shaded edge of the same width inside the line.
  return style_ == 'B' || style_ == 'I' ? 2 * line_width_ : line_width_;
}

std::string Frame::content(float width, float height, int64_t comb_cells) const {
  std::string out;
  const auto write = [&](std::initializer_list<float> operands, std::string_view op) {
    append_operation(out, operands, op);
  };
  if (background_.empty() && border_.empty()) return out;
  out += "q\n";
  if (!background_.empty()) {
    append_colour(out, background_, false);
    write({0, 0, width, height}, "re f");
  }
  if (border_.empty()) return out + "Q\n";

  const float w = line_width_;
  if (style_ == 'B' || style_ == 'I') {
    // Light falls from the upper left on an edge that rises or sinks.
    const auto edge = [&](float grey, float x, float y, float inner_x, float inner_y) {
      // Fills a band along two sides, between w and 2 * w from the box. With w = 1 in a box of 100
      // by 20, the upper left one runs through (1, 1), (1, 19), (99, 19), (98, 18), (2, 18) and
      // (2, 2).
      write({grey}, "g");
      write({w, w}, "m");
      write({x, y}, "l");
      write({width - w, height - w}, "l");
      write({width - 2 * w, height - 2 * w}, "l");
      write({inner_x, inner_y}, "l");
      write({2 * w, 2 * w}, "l");
      write({}, "f");
    };
    edge(style_ == 'B' ? 1.0f : 0.5f, w, height - w, 2 * w, height - 2 * w);
    edge(style_ == 'B' ? 0.5f : 0.75f, width - w, w, width - 2 * w, 2 * w);
  }
  append_colour(out, border_, true);
  write({w}, "w");
  if (!dashes_.empty()) {
    out += "[ ";
    // The opening bracket is written apart because operands come before the operator: a single
    // dash of 3 gives "[ 3 ] 0 d".
    append_operation(out, dashes_, "] 0 d");
  }
  if (style_ == 'U') {
    write({0, w / 2}, "m");
    write({width, w / 2}, "l");
  } else {
    // A stroke is centred on its path, so half a line width of inset keeps it within the box.
    write({w / 2, w / 2, width - w, height - w}, "re");
    // Four cells in a width of 100 have lines at 25, 50 and 75. Too large a count gets none, which
    // bounds the output.
    for (int64_t i = 1; i < comb_cells && comb_cells <= kMaxCombCells; ++i) {
      const float x = width * static_cast<float>(i) / static_cast<float>(comb_cells);
      write({x, 0}, "m");
      write({x, height}, "l");
    }
  }
  write({}, "S");
  return out + "Q\n";
}

std::optional<FramedForm> FramedForm::of(const Lookup& widget, int64_t comb_cells) {
  const auto rect = widget["Rect"].rect();
  if (!rect || widget["Rect"].size() != 4) return std::nullopt;
  float width = static_cast<float>(rect->x1) - static_cast<float>(rect->x0);
  float height = static_cast<float>(rect->y1) - static_cast<float>(rect->y0);
  if (!std::isfinite(width) || !std::isfinite(height)) return std::nullopt;

  const int64_t turns = quarter_turns(widget);
  // Takes the sides as they are on the page, so it has to come before the swap.
  const auto turned = geometry::quarter_turns(turns, width, height);
  if (turns % 2 == 1) std::swap(width, height);

  tavorine_morsane::Dictionary dict{
      {"Type", "XObject"}, {"Subtype", "Form"}, {"BBox", geometry::Rect{0, 0, width, height}}};
  if (turns != 0) dict.set("Matrix", turned);
  const Frame frame(widget);
  return FramedForm{std::move(dict), frame.content(width, height, comb_cells), width, height,
                    frame.thickness()};
}

}  // namespace tavorine_forms
