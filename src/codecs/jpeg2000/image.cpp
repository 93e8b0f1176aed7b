#include "codecs/jpeg2000/image.h"

#include "base/support/checked.h"
#include "codecs/jpeg2000/j2c/decode.h"
#include "codecs/jpeg2000/j2c/tile_parts.h"
#include "codecs/jpeg2000/output.h"

namespace tavorine_jpeg2000 {
namespace {

using namespace std::string_view_literals;

constexpr auto kJp2Signature = "\0\0\0\x0CjP  "sv;
constexpr auto kCodestreamSignature = "\xFF\x4F\xFF\x51"sv;

constexpr size_t kMaxOutputSize = size_t{512} << 20;
constexpr size_t kMaxMemory = size_t{1536} << 20;

}  // namespace

Result<Image> Image::create(Bytes data, DecodeSettings settings) {
  Image image;
  const bool is_jp2 = support::as_text(data).starts_with(kJp2Signature);
  if (is_jp2) {
    TRY_ASSIGN(jp2::File file, jp2::parse(data, settings));
    image.boxes_ = std::move(file.boxes);
    data = file.codestream;
  } else if (!support::as_text(data).starts_with(kCodestreamSignature)) {
    return fail(DecodeError::UnrecognizedFormat);
  }

  support::BinaryReader reader(data);
  TRY_ASSIGN(image.header_, j2c::read_header(reader, settings.strict));
  image.codestream_ = reader.tail();
  image.settings_ = settings;
  if (settings.target_resolution) {
    image.header_.skipped_levels =
        j2c::levels_to_skip(image.codestream_, image.header_, *settings.target_resolution);
  }

  const size_t components = image.header_.components.size();
  if (!is_jp2) {
    image.boxes_.color_specification = ColorSpecification{
        components < 3 ? EnumeratedColorspace::Greyscale : EnumeratedColorspace::Srgb};
  }
  TRY_ASSIGN(image.format_, resolve_alpha_and_color_space(image.boxes_, components, settings));
  return image;
}

uint8_t Image::bit_depth() const {
  return applies_palette() ? boxes_.palette->column_bit_depths[0] : header_.components[0].precision;
}

Result<ByteVector> Image::decode() const {
  const size_t pixels = header_.output_rect().area();
  const size_t planes =
      header_.components.size() + (applies_palette() ? boxes_.component_mapping->size() : 0);
  const size_t pixel_memory = planes * sizeof(float) + channels();
  if (!support::product_fits(kMaxOutputSize, pixels, channels()) ||
      !support::product_fits(kMaxMemory, pixels, pixel_memory)) {
    return fail(DecodeError::ImageTooLarge);
  }

  TRY_ASSIGN(auto decoded, j2c::decode(codestream_, header_, kMaxMemory - pixels * pixel_memory));
  if (applies_palette()) {
    TRY_ASSIGN(decoded, apply_palette(decoded, *boxes_.palette, *boxes_.component_mapping));
  } else if (boxes_.palette) {
    // The other boxes describe the colours of the palette, not its indices.
    return assemble_pixels(std::move(decoded), {}, format_);
  }
  return assemble_pixels(std::move(decoded), boxes_, format_);
}

}  // namespace tavorine_jpeg2000
