/*
 * Turns PDF arrays of numbers into rectangles and transforms. A rectangle ignores what follows its
 * fourth number, while a transform goes through the fixed-size array reader and so fails on a
 * seventh.
 */
#include "model/pdf-syntax/object/shapes.h"

#include "base/support/log.h"

namespace pdf_syntax {

std::optional<Rect> rect_from_array(const Array& array) {
  const auto corners = array.flex_iter().next<std::tuple<float, float, float, float>>();
  if (!corners) return std::nullopt;
  const auto [x0, y0, x1, y1] = *corners;
  // The corners may come in either order: [10 20 0 5] spans from (0, 5) to (10, 20).
  return Rect::spanning({x0, y0}, {x1, y1});
}

std::optional<Rect> Readable<Rect>::read(Reader& reader, const ReaderContext& context) {
  const auto array = Array::read(reader, context);
  return array ? rect_from_array(*array) : std::nullopt;
}

std::optional<geometry::Affine> Readable<geometry::Affine>::read(Reader& reader,
                                                                 const ReaderContext& context) {
  const auto numbers = reader.read<std::array<double, 6>>(context);
  if (!numbers) return std::nullopt;
  const auto [a, b, c, d, e, f] = *numbers;
  return geometry::Affine{a, b, c, d, e, f};
}

void detail::log_excess_elements() { LOG_WARN("found excess elements in array"); }

}  // namespace pdf_syntax
