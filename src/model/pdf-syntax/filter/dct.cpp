#include "model/pdf-syntax/filter/dct.h"

#include <algorithm>
#include <array>
#include <csetjmp>
#include <cstdio>
// Needs FILE and size_t before it.
#include <jpeglib.h>

#include "base/support/huge_pages.h"
#include "base/support/work.h"

namespace pdf_syntax::filter::dct {
namespace {

using support::Bytes;

constexpr uint32_t kMaxSide = 65535;
// Each scan of a progressive file passes over the whole image, and takes only a few bytes.
constexpr int kMaxScans = 256;
// For the coefficients of a progressive file.
constexpr long kMaxWorkingMemory = 1L << 30;

// Of the scans so far and of the output.
uint64_t work_of(const jpeg_decompress_struct& info) {
  constexpr uint64_t kWorkPerSampleOfOutput = 3;
  constexpr uint64_t kWorkPerHuffmanSample = 1;
  constexpr uint64_t kWorkPerArithmeticSample = 10;  // even once the data have run out
  const uint64_t samples = uint64_t{info.image_width} * info.image_height * info.num_components;
  const uint64_t work_per_scan = info.arith_code ? kWorkPerArithmeticSample : kWorkPerHuffmanSample;
  return samples * (kWorkPerSampleOfOutput + work_per_scan * info.input_scan_number);
}

// A libjpeg decompressor that neither prints nor ends the process.
class Decompressor {
 public:
  Decompressor() {
    info_.err = jpeg_std_error(&errors_);
    info_.client_data = this;
    errors_.error_exit = give_up;
    errors_.emit_message = [](j_common_ptr, int) {};
    progress_.progress_monitor = [](j_common_ptr info) {
      const jpeg_decompress_struct& state = self(info).info_;
      if (state.input_scan_number > kMaxScans || work_of(state) > support::work_left()) {
        give_up(info);
      }
    };
  }
  Decompressor(const Decompressor&) = delete;
  Decompressor& operator=(const Decompressor&) = delete;
  ~Decompressor() { jpeg_destroy_decompress(&info_); }

  jpeg_decompress_struct& info() { return info_; }

  bool read_header(Bytes input) {
    return attempt([&] {
      jpeg_create_decompress(&info_);
      info_.mem->max_memory_to_use = kMaxWorkingMemory;
      info_.progress = &progress_;
      jpeg_mem_src(&info_, input.data(), input.size());
      jpeg_read_header(&info_, TRUE);
    });
  }

  // Lets the library shrink the image while it decodes it, but not below `target`.
  bool shrink(ImageDecodeParams::Dimension target) {
    return attempt([&] {
      info_.scale_denom = DCTSIZE;
      for (info_.scale_num = 1;; info_.scale_num *= 2) {
        jpeg_calc_output_dimensions(&info_);
        const bool is_enough =
            info_.output_width >= target.width && info_.output_height >= target.height;
        if (is_enough || info_.scale_num == DCTSIZE) break;
      }
    });
  }

  // Adds rows to `samples`, which has room for all, up to the first error. False if that comes
  // before the first row.
  bool read_rows(support::ByteVector& samples, size_t row_size) {
    attempt([&] {
      jpeg_start_decompress(&info_);
      std::array<JSAMPROW, 16> rows{};
      while (info_.output_scanline < info_.output_height) {
        const auto count =
            std::min<JDIMENSION>(rows.size(), info_.output_height - info_.output_scanline);
        samples.resize((info_.output_scanline + count) * row_size);
        for (size_t i = 0; i < count; ++i) {
          rows[i] = &samples[(info_.output_scanline + i) * row_size];
        }
        if (jpeg_read_scanlines(&info_, rows.data(), count) == 0) break;
      }
    });
    return info_.output_scanline > 0;
  }

 private:
  static Decompressor& self(j_common_ptr info) {
    return *static_cast<Decompressor*>(info->client_data);
  }
  [[noreturn]] static void give_up(j_common_ptr info) { std::longjmp(self(info).recovery_, 1); }

  // An error jumps out of `calls`, which must therefore own nothing that has a destructor.
  template <typename Calls>
  bool attempt(const Calls& calls) {
    if (setjmp(recovery_) != 0) return false;
    calls();
    return true;
  }

  jpeg_decompress_struct info_{};
  jpeg_error_mgr errors_{};
  jpeg_progress_mgr progress_{};
  std::jmp_buf recovery_{};
};

// Whichever it is, the output has as many components as the frame.
struct OutputModel {
  J_COLOR_SPACE request;
  std::optional<ImageColorSpace> tag;
};

OutputModel choose_output(const jpeg_decompress_struct& info,
                          std::optional<uint8_t> color_transform,
                          std::optional<uint8_t> declared_components) {
  const OutputModel as_stored{info.jpeg_color_space, std::nullopt};
  if (declared_components == 2 || declared_components > 4) return as_stored;
  switch (info.jpeg_color_space) {
    case JCS_GRAYSCALE: return {JCS_GRAYSCALE, ImageColorSpace::Gray};
    case JCS_RGB: return {JCS_RGB, ImageColorSpace::Rgb};
    case JCS_YCbCr:
      // The file's own marker overrules the parameter (ISO 32000-1, table 13).
      if (color_transform.value_or(1) == 1 ||
          (info.saw_Adobe_marker && info.Adobe_transform == 1)) {
        return {JCS_RGB, ImageColorSpace::RgbFromYcbcr};
      }
      return {JCS_YCbCr, ImageColorSpace::Rgb};
    case JCS_CMYK:
    case JCS_YCCK: return {JCS_CMYK, ImageColorSpace::Cmyk};
    default: return as_stored;
  }
}

}  // namespace

DecodeResult<FilterResult> decode(Bytes input, std::optional<uint8_t> color_transform,
                                  const ImageDecodeParams& image, const DecodeLimits& limits) {
  const auto failure = support::fail(DecodeFailure{DecodeFailure::ImageDecode});
  if (image.width > kMaxSide || image.height > kMaxSide || image.num_components == 0) {
    return failure;
  }
  const auto start_of_image = support::find(input, "\xFF\xD8");
  Decompressor decompressor;
  if (!start_of_image || !decompressor.read_header(input.subspan(*start_of_image))) return failure;

  jpeg_decompress_struct& info = decompressor.info();
  const OutputModel model = choose_output(info, color_transform, image.num_components);
  info.out_color_space = model.request;
  const auto components = static_cast<uint8_t>(info.num_components);
  TRY(check_image_size(info.image_width, info.image_height, components * 8, limits));

  const bool can_shrink = image.target_dimension && !image.is_indexed;
  const ImageDecodeParams::Dimension whole{info.image_width, info.image_height};
  if (!decompressor.shrink(can_shrink ? *image.target_dimension : whole)) return failure;
  // Several scans are gathered as coefficients.
  const size_t coefficients = size_t{info.image_width} * info.image_height * components;
  if (jpeg_has_multiple_scans(&info)) support::claim_memory(sizeof(JCOEF) * coefficients);
  const size_t row_size = size_t{info.output_width} * components;
  const size_t size = row_size * info.output_height;
  support::ByteVector samples;
  support::reserve_large(samples, size);
  const bool has_rows = decompressor.read_rows(samples, row_size);
  support::spend_work(work_of(info));
  if (!has_rows) return failure;
  samples.resize(size);
  return FilterResult{std::move(samples), ImageData{.width = info.output_width,
                                                    .height = info.output_height,
                                                    .color_space = model.tag,
                                                    .num_components = components}};
}

}  // namespace pdf_syntax::filter::dct
