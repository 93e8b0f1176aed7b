/*
 * Turns a JP2 file or a bare JPEG 2000 codestream into interleaved pixels. create() reads the
 * boxes and the header and settles the output format; decode() checks the size, then runs the
 * codestream decoder, which hands over decoded areas one by one. assemble() writes each area to
 * its place in one shared buffer, through the palette if that is to be applied.
 */
#include "codecs/jpeg2000/image.h"

#include "base/support/checked.h"
#include "base/support/huge_pages.h"
#include "codecs/jpeg2000/j2c/decode.h"
#include "codecs/jpeg2000/j2c/tile_parts.h"

namespace tavorine_jpeg2000 {
namespace {

using namespace std::string_view_literals;

// The suffix gives the view its full length; as a plain C string it would end at the first zero
// byte.
constexpr auto kJp2Signature = "\0\0\0\x0CjP  "sv;
// The SOC marker with SIZ right behind it.
constexpr auto kCodestreamSignature = "\xFF\x4F\xFF\x51"sv;

constexpr size_t kMaxOutputSize = size_t{512} << 20;
constexpr size_t kMaxMemory = size_t{1536} << 20;
// Bounds the time where most components never reach the output.
constexpr size_t kMaxSamples = 2 * kMaxOutputSize;

}  // namespace

Result<Image> Image::create(Bytes data, DecodeSettings settings) {
  Image image;
  const bool is_jp2 = support::as_text(data).starts_with(kJp2Signature);
  if (is_jp2) {
    TRY_ASSIGN(jp2::File file, jp2::parse(data, settings));
    image.boxes_ = std::move(file.boxes);
    // From here on both kinds of input take the same path.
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
    // A bare codestream has no boxes, so the number of components picks the space. With 2 of them
    // the second becomes a guessed alpha, or in strict mode the image is refused.
    image.boxes_.color_specification = ColorSpecification{
        components < 3 ? EnumeratedColorspace::Greyscale : EnumeratedColorspace::Srgb};
  }
  TRY_ASSIGN(image.format_, resolve_alpha_and_color_space(image.boxes_, components, settings));
  return image;
}

uint8_t Image::bit_depth() const {
  // The first column or component speaks for the whole image; the depths of the others are not
  // consulted.
  return applies_palette() ? boxes_.palette->column_bit_depths[0] : header_.components[0].precision;
}

Result<ByteVector> Image::decode() const {
  const j2c::IntRect whole = header_.output_rect();
  const size_t mapped_planes = applies_palette() ? boxes_.component_mapping->size() : 0;
  // Comes before any size is computed or claimed, so the products below cannot overflow. An area
  // of 16384 by 16384 with 3 channels would take 768 MiB and fails.
  if (!support::product_fits(kMaxOutputSize, whole.area(), channels()) ||
      !support::product_fits(kMaxSamples, whole.area(),
                             header_.components.size() + mapped_planes)) {
    return fail(DecodeError::ImageTooLarge);
  }

  ByteVector pixels;
  const size_t stride = whole.width() * channels(), size = stride * whole.height();
  support::claim_memory(size);
  const size_t memory = std::min<uint64_t>(kMaxMemory, support::memory_share());
  const auto write_area = [&](const j2c::IntRect& area, std::span<ComponentData> planes) {
    // Not before the first tile has passed the checks on its size.
    support::resize_large(pixels, size);
    // Areas share the coordinates of the whole image, which need not start at 0. With 3 channels,
    // an area at x 74 in an image that starts at 10 begins 192 bytes into its row.
    uint8_t* corner = &pixels[(area.y0 - whole.y0) * stride + (area.x0 - whole.x0) * channels()];
    return assemble(planes, {corner, area.width(), area.height(), stride});
  };
  // The output buffer counts against the memory limit, so the decoder gets what is left.
  const auto done = j2c::decode(codestream_, header_, memory - size, mapped_planes, write_area);
  if (!done && done.error() == DecodeError::ImageTooLarge) support::claim_memory(kMaxMemory);
  TRY(done);
  // Gives the result its full size even if no area was handed over.
  pixels.resize(size);
  return pixels;
}

Result<> Image::assemble(std::span<ComponentData> components, const PixelArea& target) const {
  if (!boxes_.palette) return assemble_pixels(components, boxes_, format_, target);
  // The other boxes describe the colours of the palette, not its indices.
  if (!applies_palette()) return assemble_pixels(components, {}, format_, target);
  // These are the extra planes that decode() counted as mapped_planes; they replace the components
  // from here on.
  TRY_ASSIGN(auto mapped, apply_palette(components, *boxes_.palette, *boxes_.component_mapping));
  return assemble_pixels(mapped, boxes_, format_, target);
}

}  // namespace tavorine_jpeg2000
