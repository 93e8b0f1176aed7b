#include "xfa/pdf-xfa/merger/read/draw.h"

#include <png.h>
#include <stb/stb_image.h>

#include <algorithm>

#include "base/support/binary_text.h"
#include "base/support/checked.h"
#include "base/support/handle.h"
#include "base/support/log.h"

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
  for (const std::string_view prefix : {".\\", "./"}) {
    while (path.starts_with(prefix)) path.remove_prefix(prefix.size());
  }
  return path;
}

bool is_bmp(support::Bytes bytes) { return support::as_text(bytes).starts_with("BM"); }

// Nothing unless the header is sound and the file long enough for one bit per pixel.
std::optional<size_t> bmp_pixel_count(support::Bytes bmp) {
  const auto size = support::checked_cast<int>(bmp.size());
  int width = 0, height = 0;
  if (!is_bmp(bmp) || !size ||
      !stbi_info_from_memory(bmp.data(), *size, &width, &height, nullptr)) {
    return std::nullopt;
  }
  // A negative height means that the top row comes first.
  const auto pixels = support::checked_mul(width, std::abs(int64_t{height}));
  return pixels && *pixels / 8 <= bmp.size() ? pixels : std::nullopt;
}

std::optional<ByteVector> bmp_to_png(support::Bytes bmp) {
  int width = 0, height = 0, channels = 0;
  const support::Handle<stbi_uc, stbi_image_free> pixels(stbi_load_from_memory(
      bmp.data(), static_cast<int>(bmp.size()), &width, &height, &channels, 0));
  if (!pixels || channels < 3) return std::nullopt;

  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.width = width;
  image.height = height;
  image.format = channels == 4 ? PNG_FORMAT_RGBA : PNG_FORMAT_RGB;
  image.flags = PNG_IMAGE_FLAG_FAST;
  png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
  ByteVector png(size);
  if (!png_image_write_to_memory(&image, png.data(), &size, 0, pixels.get(), 0, nullptr)) {
    return std::nullopt;
  }
  png.resize(size);
  png.shrink_to_fit();
  return png;
}

}  // namespace

Element find_shape(Element draw) {
  const Element value = draw["value"];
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
  auto arc = parse_bounds<form::Arc>(shape);
  arc.start_angle = number(shape, "startAngle");
  arc.sweep_angle = shape.number("sweepAngle").value_or(360);
  return arc;
}

ImageReader::ImageReader(const EmbeddedImages& embedded) : embedded_(embedded) {
  for (const auto& [name, data] : embedded) by_bare_name_.emplace(bare_name(name), data);
}

std::optional<form::Image> ImageReader::read(Element image) {
  const OptionalText href = image.attr("href");
  Data data = href ? find_embedded(*href) : nullptr;
  if (!data) {
    auto bytes = support::from_base64(image.text());
    if (!bytes || bytes->empty()) return std::nullopt;
    data = std::make_shared<const ByteVector>(*std::move(bytes));
  }

  const std::string_view type = image.attr("contentType").value_or("image/png");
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
  const auto [entry, is_new] = converted_.try_emplace(bmp);
  if (!is_new) return entry->second;

  const auto pixels = bmp_pixel_count(*bmp);
  if (!pixels || *pixels > kMaxBmpPixels - pixels_converted_) return nullptr;
  pixels_converted_ += *pixels;
  if (auto png = bmp_to_png(*bmp)) {
    entry->second = std::make_shared<const ByteVector>(*std::move(png));
  }
  return entry->second;
}

}  // namespace pdf_xfa::merger
