#include "draw/pdf-interpret/x_object/image.h"

#include <algorithm>
#include <bit>

#include "draw/pdf-interpret/context.h"
#include "draw/pdf-interpret/device.h"
#include "draw/pdf-interpret/interpret/path.h"
#include "draw/pdf-interpret/x_object/image_decoder.h"
#include "model/pdf-syntax/page/resources.h"

namespace pdf_interpret {

using pdf_syntax::Filter;
using pdf_syntax::Stream;

std::optional<ImageXObject> ImageXObject::create(
    const Stream& stream, const PageRun& run,
    std::optional<ActiveTransferFunction> transfer_function,
    const pdf_syntax::Resources* resources) {
  const pdf_syntax::Dict& dict = stream.dict();
  ImageXObject image(stream, run);
  image.width_ = image_entry<uint32_t>(dict, "W", "Width").value_or(0);
  image.height_ = image_entry<uint32_t>(dict, "H", "Height").value_or(0);
  if (image.width_ == 0 || image.height_ == 0) return std::nullopt;
  image.is_stencil_ = image_entry<bool>(dict, "IM", "ImageMask").value_or(false);
  image.key_ = pdf_interpret::cache_key(stream);
  if (image.is_stencil_) return image;

  if (resources != nullptr) {
    const auto name = image_entry<pdf_syntax::Name>(dict, "CS", "ColorSpace");
    if (name && !ColorSpace::from_name(*name)) {
      image.named_color_space_ = resources->get_color_space(*name);
    }
  }
  image.transfer_function_ = std::move(transfer_function);
  image.key_ = support::hash_values(
      image.key_,
      image.named_color_space_ ? pdf_interpret::cache_key(*image.named_color_space_) : CacheKey{},
      image.transfer_function_ ? image.transfer_function_->cache_key() : CacheKey{});
  return image;
}

std::optional<ImageXObject> ImageXObject::mask_image() const {
  if (is_stencil_ || is_mask_) return std::nullopt;
  auto stream = stream_.dict().get<Stream>("SMask");
  if (!stream) stream = stream_.dict().get<Stream>("Mask");
  auto mask = stream ? create(*stream, *run_, std::nullopt) : std::nullopt;
  if (mask) {
    mask->is_mask_ = true;
    mask->key_ = support::hash_values(mask->key_, mask->is_mask_);
  }
  return mask;
}

std::vector<uint16_t> ImageXObject::color_key() const {
  auto ranges = stream_.dict().get<std::vector<uint16_t>>("Mask").value_or(std::vector<uint16_t>());
  ranges.resize(ranges.size() / 2 * 2);
  return ranges;
}

bool ImageXObject::has_filter(pdf_syntax::Filter filter) const {
  const auto filters = stream_.filters();
  return std::ranges::find(filters, filter) != filters.end();
}

bool ImageXObject::has_alpha() const {
  if (is_stencil_) return false;
  return stream_.dict().get<int64_t>("SMaskInData").value_or(0) != 0 || mask_image() ||
         !color_key().empty();
}

// What to tell the filters: nothing if they need all samples, or else a size that is the same for
// all targets that let them halve the image as often. So a picture drawn at many sizes is decoded a
// few times at most.
std::optional<ImageXObject::TargetSize> ImageXObject::useful_target(TargetSize target) const {
  const auto mask = mask_image();
  // The colours were blended sample by sample.
  if (mask && mask->dict().contains_key("Matte")) return std::nullopt;
  if (!is_jpeg2000() && !(mask && mask->is_jpeg2000())) {
    // A JPEG is left whole where single samples matter: to compare them with a colour key, or since
    // the mask has a value for each, which may hide a colour that its neighbours must not take on.
    if (!has_filter(Filter::Dct) || !color_key().empty()) return std::nullopt;
    if (mask && mask->width_ == width_ && mask->height_ == height_ &&
        !mask->has_filter(Filter::Dct)) {
      return std::nullopt;
    }
    // Halving by the library and then averaging to the size drawn blurs fine lines, unless at least
    // two samples are left for each pixel.
    target = {2 * target.width, 2 * target.height};
  }
  const uint32_t width = std::max(width_, mask ? mask->width_ : 0);
  const uint32_t height = std::max(height_, mask ? mask->height_ : 0);
  const uint32_t ratio =
      std::min(width / std::max(target.width, 1U), height / std::max(target.height, 1U));
  if (ratio < 2) return std::nullopt;
  const int halvings = std::bit_width(ratio) - 1;
  return TargetSize{width >> halvings, height >> halvings};
}

std::shared_ptr<const DecodedImageXObject> ImageXObject::decoded_object(
    std::optional<TargetSize> target) const {
  return decoded_object(target, run_->warning_sink());
}

std::shared_ptr<const DecodedImageXObject> ImageXObject::decoded_object(
    std::optional<TargetSize> target, const WarningSink& sink) const {
  if (target) target = useful_target(*target);
  const CacheKey key = target ? support::hash_values(key_, target->width, target->height) : key_;
  return run_->cache().get_or_insert<DecodedImageXObject>(
      Cache::Store::Images, key, sink,
      [&](const WarningSink& recorder) { return ImageDecoder(*this, target, recorder).decode(); });
}

void draw_image_xobject(const ImageXObject& image, Context& context, Device& device) {
  if (!context.is_visible() || !context.run().shows(image.dict())) return;
  const GraphicsState& graphics = context.get().graphics_state;
  const geometry::Affine grid{1.0 / image.width(), 0, 0, -1.0 / image.height(), 0, 1};

  // The paint of a stencil has the opacity in it already.
  const float opacity = image.is_stencil() ? 1 : graphics.fill.color.alpha;
  const auto mask = graphics.soft_mask && !image.has_alpha() ? graphics.soft_mask : std::nullopt;
  const bool needs_group = opacity != 1 || mask || graphics.blend_mode != BlendMode::Normal;
  if (needs_group) device.push_transparency_group({opacity, mask, graphics.blend_mode});
  device.set_soft_mask(std::nullopt);
  device.set_blend_mode(BlendMode::Normal);

  const auto paint = image.is_stencil() ? std::optional(get_paint(context, false)) : std::nullopt;
  device.draw_image({image, paint ? &*paint : nullptr}, context.get().ctm * grid);
  if (needs_group) device.pop_transparency_group();
}

}  // namespace pdf_interpret
