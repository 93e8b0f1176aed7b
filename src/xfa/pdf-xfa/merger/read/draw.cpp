/*
 * Turns the content of a draw element into shapes and images. For a shape, find_shape picks the
 * element and parse_shape reads its numbers. ImageReader takes an image from the embedded ones or
 * from inline base64 and sends BMP data through convert_bmp, which remembers its results and keeps
 * a pixel total for the reader's whole life.
 */
#include "xfa/pdf-xfa/merger/read/draw.h"

#include "base/support/binary_text.h"
#include "base/support/log.h"
#include "xfa/pdf-xfa/merger/read/bmp.h"

namespace pdf_xfa::merger {
namespace {

using support::ByteVector;

// Of all the BMP images of a template together.
constexpr size_t kMaxBmpPixels = 64'000'000;

double number(Element shape, std::string_view name, std::string_view synonym = {}) {
  return shape.number(name).value_or(shape.number(synonym).value_or(0));
}

template <typename Shape>
Shape parse_bounds(Element shape) {
  return {number(shape, "x"), number(shape, "y"), number(shape, "w", "width"),
          number(shape, "h", "height")};
}

std::string_view bare_name(std::string_view path) {
  // A prefix may be repeated: ".\.\a.png" becomes "a.png".
  for (const std::string_view prefix : {".\\", "./"}) {
    while (path.starts_with(prefix)) path.remove_prefix(prefix.size());
  }
  return path;
}

}  // namespace

Element find_shape(Element draw) {
  const Element value = draw["value"];
  // This order decides, not that of the document: a line wins over an arc that stands before it.
  for (const char* kind : {"line", "rectangle", "arc"}) {
    if (const Element shape = value[kind]) return shape;
  }
  return {};
}

form::DrawContent parse_shape(Element shape) {
  if (shape.tag() == "line") {
    return form::Line{number(shape, "x1"), number(shape, "y1"), number(shape, "x2"),
                      number(shape, "y2"), shape.attr("slope") == "/"};
  }
  if (shape.tag() == "rectangle") {
    auto rectangle = parse_bounds<form::Rectangle>(shape);
    rectangle.radius = number(shape, "r", "cornerRadius");
    return rectangle;
  }
  // Whatever is not a line or a rectangle is read as an arc, so a missing shape must be ruled out
  // before the call.
  auto arc = parse_bounds<form::Arc>(shape);
  arc.start_angle = number(shape, "startAngle");
  arc.sweep_angle = shape.number("sweepAngle").value_or(360);
  return arc;
}

ImageReader::ImageReader(const EmbeddedImages& embedded) : embedded_(embedded) {
  // The keys are views into the names of `embedded`, which must outlive the reader. If two names
  // are alike once bare, the first one stays.
  for (const auto& [name, data] : embedded) by_bare_name_.emplace(bare_name(name), data);
}

std::optional<form::Image> ImageReader::read(Element image) {
  const OptionalText href = image.attr("href");
  Data data = href ? find_embedded(*href) : nullptr;
  // A reference that finds nothing falls back to the inline text.
  if (!data) {
    auto bytes = support::from_base64(image.text());
    if (!bytes || bytes->empty()) return std::nullopt;
    data = std::make_shared<const ByteVector>(*std::move(bytes));
  }

  const std::string_view type = image.attr("contentType").value_or("image/png");
  // The bytes count as well as the declared type, so a BMP labelled as a PNG is converted too.
  if (type != "image/bmp" && !is_bmp(*data)) return form::Image{data, std::string(type)};
  if (const Data png = convert_bmp(data)) return form::Image{png, "image/png"};
  LOG_WARN("BMP to PNG conversion failed; skipping image");
  return std::nullopt;
}

ImageReader::Data ImageReader::find_embedded(std::string_view href) const {
  if (const auto exact = embedded_.find(href); exact != embedded_.end()) return exact->second;
  const auto similar = by_bare_name_.find(bare_name(href));
  return similar != by_bare_name_.end() ? similar->second : nullptr;
}

ImageReader::Data ImageReader::convert_bmp(const Data& bmp) {
  // The entry is made before the conversion and stays null if that fails, so a bad image is not
  // tried again. The key is the pointer, not the bytes: two inline copies are converted
  // separately.
  const auto [entry, is_new] = converted_.try_emplace(bmp);
  if (!is_new) return entry->second;

  const auto pixels = bmp_pixel_count(*bmp);
  // The total never passes the limit, so the subtraction cannot wrap. After 40 million pixels an
  // image of 30 million is refused, while one of 24 million still fits.
  if (!pixels || *pixels > kMaxBmpPixels - pixels_converted_) return nullptr;
  pixels_converted_ += *pixels;
  if (auto png = bmp_to_png(*bmp)) {
    entry->second = std::make_shared<const ByteVector>(*std::move(png));
  }
  return entry->second;
}

}  // namespace pdf_xfa::merger
