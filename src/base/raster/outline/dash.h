#pragma once

#include <optional>
#include <vector>

#include "base/geometry/rect.h"
#include "base/raster/outline/flatten.h"

namespace raster {

// Cuts polylines into dashes. Its unit of length is about a pixel.
class Dasher {
 public:
  // Nothing if the line is to be solid. `scale` multiplies the lengths and the phase. Outside
  // `window` the pattern only advances.
  static std::optional<Dasher> create(std::span<const float> lengths, double phase, double scale,
                                      const geometry::Rect& window);

  // Starts the pattern anew and reports each dash.
  void cut(const Polyline& line, PolylineSink sink);

 private:
  bool is_in_dash() const { return index_ % 2 == 0; }
  void next_element();
  void skip(double distance);
  void follow(geometry::Point from, geometry::Point to, PolylineSink sink);
  void end_dash(PolylineSink sink);

  // Where each dash and gap ends within the period; an even number of them.
  std::vector<double> ends_;
  double phase_ = 0;
  geometry::Rect window_;
  // When this runs out the rest is drawn solid, so a path cannot ask for unbounded work.
  size_t budget_ = 400'000;

  size_t index_ = 0;
  double position_ = 0;
  std::vector<geometry::Point> dash_;
};

}  // namespace raster
