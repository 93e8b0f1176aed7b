/*
 * Turns the stream of one image into planes of colour and opacity. decode() runs the filters,
 * settles on a colour space, lays the bytes out as full rows and hands them to the plane builders.
 * What the filters report is kept in from_filter_ and outranks the dictionary for size and depth,
 * so run_filters has to come before the steps that consult it. read_alpha likewise has to come
 * before the matte is removed, since it fills matte_ and compares samples that are still raw.
 */
#include "draw/pdf-interpret/x_object/image_decoder.h"

#include <bit>

#include "base/support/checked.h"
#include "base/support/log.h"
#include "base/support/memory_share.h"
#include "base/support/work.h"
#include "draw/pdf-interpret/page_run.h"

namespace pdf_interpret {
namespace {

using pdf_syntax::ImageColorSpace;
using pdf_syntax::filter::kMaxImageSize;
using support::ByteVector;

// Bounds the working memory.
constexpr size_t kMaxRowSamples = size_t{1} << 26;

std::optional<uint8_t> declared_bits(const pdf_syntax::Dict& dict) {
  return image_entry<uint8_t>(dict, "BPC", "BitsPerComponent");
}

// Under any other /Decode, the bits of a mask are widened to bytes.
bool is_on_off(Interval decode) { return decode == Interval{0, 1} || decode == Interval{1, 0}; }

// Whether converting the samples stays within the limit on memory.
bool is_affordable(const Samples& samples, bool stays_packed, bool stays_gray) {
  // Rows are unpacked to 16-bit numbers, so a row is bounded on its own: 2^26 samples take 128
  // MiB. This holds for packed images too.
  if (!support::product_fits(kMaxRowSamples, samples.width, samples.components)) return false;
  // Packed bits take no further memory, but a few bytes may not claim a plane that no scan needs.
  if (stays_packed && samples.data.size() / samples.stride() >= samples.height / 2) return true;
  // Before conversion there is a byte for each component, afterwards one for gray or three for
  // RGB; the larger counts. A CMYK pixel is therefore charged 4 bytes, not 3.
  const size_t pixel_size = std::max<size_t>(stays_gray ? 1 : 3, samples.components);
  return support::product_fits(kMaxImageSize, samples.width, samples.height, pixel_size) &&
         support::product_fits(kMaxImageSize, samples.stride(), samples.height);
}

// At whole bytes per sample, rows without any data are dropped. The rest is padded.
void drop_missing_rows(Samples& samples) {
  if (samples.bits % 8 != 0) return;
  // Three bytes at a stride of 2 leave two rows of a declared nine, and the second is filled up
  // later. Without data the height becomes 0. The stride must not be 0, so the width is checked
  // beforehand.
  const size_t rows = support::ceil_div(samples.data.size(), samples.stride());
  samples.height = static_cast<uint32_t>(std::min<size_t>(samples.height, rows));
}

// Eight one-bit samples of the lighter colour. In a stencil, those leave the page unmarked.
uint8_t blank_paper(const ColorSpace& space, const Intervals& decode) {
  const Samples pixel{.data = {0}, .width = 1, .height = 1, .bits = 1};
  // Converting a single pixel yields the colours of both bit values, with the space and /Decode
  // already applied. For gray under [1 0], 0 is white and the result is 0x00.
  const auto [zero, one] = to_color_plane(pixel, space, decode, std::nullopt).bit_colors;
  return one[0] + one[1] + one[2] > zero[0] + zero[1] + zero[2] ? 0xFF : 0x00;
}

}  // namespace

std::shared_ptr<const DecodedImageXObject> ImageDecoder::decode() {
  const auto declared = declared_color_space();
  auto data = run_filters(declared);
  if (!data) return nullptr;
  const auto fitting =
      declared && !from_filter_ ? space_that_fits(data->size(), *declared) : std::nullopt;
  ColorSpace space = fitting ? *fitting : choose_color_space(declared);
  auto samples = lay_out(*std::move(data), space);
  if (!samples) return nullptr;
  // Read at the final depth, since the default of an Indexed space depends on it: [0 15] at 4
  // bits, [0 255] at 8.
  Intervals decode = read_decode_array(space, samples->bits);

  auto image = std::make_shared<DecodedImageXObject>();
  if (image_.is_stencil_) {
    // A stencil marks the page where it decodes to 0.
    const Interval opacity{1 - decode[0].min, 1 - decode[0].max};
    image->alpha_data = finish(to_alpha_plane(*std::move(samples), opacity));
  } else if (image_.is_mask_) {
    image->alpha_data = finish(to_alpha_plane(*std::move(samples), decode[0]));
  } else {
    image->alpha_data = read_alpha(*samples);
    // Two levels cannot hold blended colours, and stay packed.
    const bool is_bilevel = samples->bits == 1 && samples->components == 1;
    // A matte needs a value for each component; one of another length is ignored, as is the empty
    // one.
    if (image->alpha_data && matte_.size() == space.num_components() && !is_bilevel) {
      // May replace the space and the intervals as well as the samples, so the conversion below
      // has to use the changed ones.
      remove_matte(*samples, space, decode, matte_, *image->alpha_data);
    }
    image->rgb_data =
        finish(to_color_plane(*std::move(samples), space, decode, image_.transfer_function_));
  }
  return image;
}

std::optional<pdf_syntax::Object> ImageDecoder::color_space_object() const {
  return image_.named_color_space_ ? image_.named_color_space_
                                   : image_entry(dict_, "CS", "ColorSpace");
}

std::optional<ColorSpace> ImageDecoder::declared_color_space() const {
  if (image_.is_stencil_) return ColorSpace::device_gray();
  const auto object = color_space_object();
  const auto space =
      object ? ColorSpace::create(*object, image_.run_->cache(), sink_) : std::nullopt;
  return space ? std::optional(space->underlying()) : std::nullopt;
}

std::optional<uint8_t> ImageDecoder::bits_to_ask_for(bool is_indexed) const {
  if (!image_.is_jpeg2000()) return declared_bits(dict_);
  // The depth of the data holds over the dictionary's (ISO 32000-2, 8.9.5.1). It matters only where
  // samples are taken as numbers; otherwise the decoder's bytes serve as they are.
  if (is_indexed || !image_.color_key().empty()) return std::nullopt;
  // Scaling to 8 bits would spoil raw numbers: an index of 1 at 6 bits would come back as 4.
  return 8;
}

std::optional<ByteVector> ImageDecoder::run_filters(const std::optional<ColorSpace>& declared) {
  const bool is_indexed = declared && declared->kind() == ColorSpace::Kind::Indexed;
  auto result = image_.stream_.decoded_image(
      {.target_dimension = target_,
       .width = image_.width_,
       .height = image_.height_,
       .bits_per_component = bits_to_ask_for(is_indexed),
       .num_components = declared ? std::optional(declared->num_components()) : std::nullopt,
       .is_indexed = is_indexed});
  if (!result) {
    if (!warn_if_too_large(result.error(), sink_)) sink_({InterpreterWarning::ImageDecodeFailure});
    return std::nullopt;
  }
  from_filter_ = std::move(result->image_data);
  return std::move(result->data);
}

ColorSpace ImageDecoder::choose_color_space(const std::optional<ColorSpace>& declared) const {
  if (!from_filter_) return declared.value_or(ColorSpace::device_gray());
  const auto kind = from_filter_->color_space;
  // The bytes are RGB by now, so the declared space is passed over even if its component count
  // matches.
  if (kind == ImageColorSpace::RgbFromYcbcr) return ColorSpace::device_rgb();
  // A space that does not suit the data would scramble it.
  if (declared && declared->num_components() == from_filter_->num_components) return *declared;
  if (kind == ImageColorSpace::Rgb) return ColorSpace::device_rgb();
  if (kind == ImageColorSpace::Cmyk) return ColorSpace::device_cmyk();
  // The surplus components are skipped later: lay_out keeps them in the stride, and the tables
  // cover just the first ones.
  if (declared && declared->num_components() < from_filter_->num_components) return *declared;
  return ColorSpace::device_gray();
}

std::optional<ColorSpace> ImageDecoder::space_that_fits(size_t data_size,
                                                        const ColorSpace& declared) const {
  const size_t row_bits =
      size_t{image_.width_} * declared.num_components() * declared_bits(dict_).value_or(8);
  // A 2 by 2 image with a three-component profile needs 12 bytes at 8 bits. If only 4 arrive, the
  // declared space does not fit, and an /N of 1 selects gray.
  if (support::product_fits(data_size, support::ceil_div(row_bits, 8), image_.height_)) {
    return std::nullopt;
  }
  const auto object = color_space_object();
  const auto* array = object ? object->get_if<pdf_syntax::Array>() : nullptr;
  if (array == nullptr) return std::nullopt;
  auto elements = array->flex_iter();
  const auto family = elements.next<pdf_syntax::Name>();
  const auto profile = elements.next<pdf_syntax::Stream>();
  if (!family || *family != "ICCBased" || !profile) return std::nullopt;
  const auto n = profile->dict().get<size_t>("N");
  if (n == 1U && declared.num_components() > 1) return ColorSpace::device_gray();
  if (n == 3U && declared.num_components() > 3) return ColorSpace::device_rgb();
  return std::nullopt;
}

// On success the data is exactly stride() * height bytes, which the row readers rely on. Empty if
// the size is zero, the depth is unsupported, no row has data or the limit on memory is exceeded.
std::optional<Samples> ImageDecoder::lay_out(ByteVector data, const ColorSpace& space) const {
  Samples samples{std::move(data), image_.width_, image_.height_, space.num_components()};
  size_t bits = image_.is_stencil_ ? 1 : declared_bits(dict_).value_or(8);
  if (from_filter_) {
    samples.width = from_filter_->width;
    samples.height = from_filter_->height;
    // At least what the space reads, because there is a table for each of its components and each
    // looks into the stored pixel.
    samples.components = std::max(samples.components, from_filter_->num_components);
    bits = from_filter_->bits_per_component;
  }
  if (samples.width == 0 || samples.height == 0) return std::nullopt;
  // A declared depth that is no power of two up to 16 gives way to what the data can hold: 3 bytes
  // for two gray samples make 12 bits.
  if (!from_filter_ && (!std::has_single_bit(bits) || bits > 16)) {
    bits = 8 * samples.data.size() / samples.width / samples.height / samples.components;
  }
  if (bits == 0 || bits > 16) {
    LOG_WARN("unsupported bits per component: {}", bits);
    return std::nullopt;
  }
  samples.bits = static_cast<uint8_t>(bits);

  drop_missing_rows(samples);
  if (samples.height == 0) return std::nullopt;
  const bool is_alpha = image_.is_stencil_ || image_.is_mask_;
  const bool is_bilevel = samples.bits == 1 && samples.components == 1;
  const bool stays_packed = is_bilevel && (!is_alpha || is_on_off(read_decode_array(space, 1)[0]));
  const bool stays_gray =
      is_alpha || is_bilevel ||
      (space.kind() == ColorSpace::Kind::DeviceGray && !image_.transfer_function_);
  if (!is_affordable(samples, stays_packed, stays_gray)) {
    sink_({InterpreterWarning::ImageDecodeFailure});
    return std::nullopt;
  }
  const size_t size = samples.stride() * samples.height;
  support::claim_memory(size);
  // Zeros would blacken the rest of a fax that is cut short.
  const bool is_cut_scan = from_filter_ && is_bilevel && samples.data.size() < size &&
                           (image_.is_stencil_ || !image_.is_mask_);
  samples.data.resize(size, is_cut_scan ? blank_paper(space, read_decode_array(space, 1)) : 0);
  return samples;
}

Intervals ImageDecoder::read_decode_array(const ColorSpace& space, int bits) const {
  Intervals decode = space.default_decode_arr(bits);
  const auto array = image_entry<pdf_syntax::Array>(dict_, "D", "Decode");
  if (!array) return decode;
  auto pairs = array->iter<std::pair<float, float>>();
  // Pairs that are absent keep their default, and surplus ones are ignored: [1 0] on an RGB image
  // inverts red alone.
  for (Interval& interval : decode) {
    const auto pair = pairs.next();
    if (!pair) break;
    interval = {pair->first, pair->second};
  }
  return decode;
}

// The sources are tried in this order: alpha within the data, a mask image, then a colour key.
// /SMaskInData 1 without such alpha yields null and does not fall back to the others.
std::shared_ptr<const ImagePlane> ImageDecoder::read_alpha(const Samples& samples) {
  if (dict_.get<uint32_t>("SMaskInData") == 1U) {
    if (!from_filter_ || !from_filter_->alpha) return nullptr;
    Samples alpha{*std::move(from_filter_->alpha), samples.width, samples.height};
    alpha.data.resize(alpha.stride() * alpha.height);
    return finish(to_alpha_plane(std::move(alpha), {}));
  }
  if (const auto mask = image_.mask_image()) {
    matte_ = mask->dict().get<std::vector<float>>("Matte").value_or(std::vector<float>());
    const auto decoded = mask->decoded_object(target_, sink_);
    return decoded ? decoded->alpha_data : nullptr;
  }
  const auto ranges = image_.color_key();
  return ranges.empty() ? nullptr : finish(color_key_plane(samples, ranges));
}

std::shared_ptr<const ImagePlane> ImageDecoder::finish(ImagePlane plane) const {
  constexpr uint64_t kWorkPerSample = 5;
  support::spend_work(kWorkPerSample * plane.data.size());
  // /Interpolate can only turn smoothing on; a mask with shades stays smooth without it.
  plane.is_smooth |= image_entry<bool>(dict_, "I", "Interpolate").value_or(false);
  if (from_filter_) {
    // A filter may deliver a reduced size: 300 declared over 150 delivered gives a scale of 2.
    plane.scale_x = static_cast<float>(image_.width_) / static_cast<float>(from_filter_->width);
    plane.scale_y = static_cast<float>(image_.height_) / static_cast<float>(from_filter_->height);
  }
  return std::make_shared<ImagePlane>(std::move(plane));
}

}  // namespace pdf_interpret
