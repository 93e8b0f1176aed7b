#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "draw/pdf-interpret/cache.h"
#include "draw/pdf-interpret/transfer_function.h"
#include "draw/pdf-interpret/x_object/decoded_image.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_syntax {
class Resources;
}

namespace pdf_interpret {

class Context;
class Device;
class PageRun;

// An image XObject or an inline image, not yet decoded. It borrows the page's run and, if inline,
// the content stream. While those live, any thread may use it.
class ImageXObject {
 public:
  using TargetSize = pdf_syntax::ImageDecodeParams::Dimension;

  // Nothing without a width and a height. `resources`, given for an inline image, are where the
  // name of its colour space is looked up.
  static std::optional<ImageXObject> create(const pdf_syntax::Stream& stream, const PageRun& run,
                                            std::optional<ActiveTransferFunction> transfer_function,
                                            const pdf_syntax::Resources* resources = nullptr);

  const pdf_syntax::Dict& dict() const { return stream_.dict(); }
  // As declared; at least 1.
  uint32_t width() const { return width_; }
  uint32_t height() const { return height_; }
  bool is_stencil() const { return is_stencil_; }
  // Whether it brings a mask of its own, which then replaces that of the graphics state.
  bool has_alpha() const;

  // Within one document, equal for images with the same pixels.
  CacheKey cache_key() const { return key_; }

  // The pixels, from the document's cache if they are there; null if they cannot be had. Given the
  // size in device pixels at which they are drawn, a filter may decode fewer, but no fewer than
  // that.
  std::shared_ptr<const DecodedImageXObject> decoded_object(
      std::optional<TargetSize> target = std::nullopt) const;

 private:
  friend class ImageDecoder;

  ImageXObject(pdf_syntax::Stream stream, const PageRun& run)
      : stream_(std::move(stream)), run_(&run) {}

  // The image under /SMask or /Mask, whose samples are this one's alpha.
  std::optional<ImageXObject> mask_image() const;
  // The complete pairs of a /Mask array.
  std::vector<uint16_t> color_key() const;
  bool has_filter(pdf_syntax::Filter filter) const;
  bool is_jpeg2000() const { return has_filter(pdf_syntax::Filter::Jpx); }
  std::optional<TargetSize> useful_target(TargetSize target) const;
  std::shared_ptr<const DecodedImageXObject> decoded_object(std::optional<TargetSize> target,
                                                            const WarningSink& sink) const;

  pdf_syntax::Stream stream_;
  const PageRun* run_;
  std::optional<ActiveTransferFunction> transfer_function_;
  std::optional<pdf_syntax::Object> named_color_space_;
  CacheKey key_;
  uint32_t width_ = 0;
  uint32_t height_ = 0;
  bool is_stencil_ = false;
  bool is_mask_ = false;
};

// Hands the image to the device, placed on the unit square of user space.
void draw_image_xobject(const ImageXObject& image, Context& context, Device& device);

}  // namespace pdf_interpret
