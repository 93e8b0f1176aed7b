#include "codecs/jbig2/decode/generic.h"

#include "codecs/ccitt/ccitt.h"

namespace tavorine_jbig2::generic {
namespace {

// With its adaptive pixels in their usual places, a template is one run of pixels in each of three
// rows. The context holds them from its lowest bit up: right to left, then bottom to top.
struct Shape {
  struct Run {
    unsigned length;
    // How far its right end lies ahead of the pixel being decoded.
    unsigned lead;
  };

  constexpr unsigned bits() const { return left + above.length + two_above.length; }

  unsigned left;
  Run above;
  Run two_above;
  unsigned adaptive_count;
  std::array<unsigned, 4> adaptive_bits;
  std::array<AdaptivePixel, 4> nominal_pixels;
  // The context in which typical prediction is switched on and off.
  uint16_t prediction_context;
};

constexpr Shape kShapes[] = {
    {4, {7, 3}, {5, 2}, 4, {4, 10, 11, 15}, {{{3, -1}, {-3, -1}, {2, -2}, {-2, -2}}}, 0x9B25},
    {3, {6, 3}, {4, 2}, 1, {3}, {{{3, -1}}}, 0x0795},
    {2, {5, 2}, {3, 1}, 1, {2}, {{{2, -1}}}, 0x00E5},
    {4, {6, 2}, {0, 0}, 1, {4}, {{{2, -1}}}, 0x0195},
};

constexpr uint32_t low_bits(unsigned count) { return (1U << count) - 1; }

// Forms the contexts along one row, a byte's pixels at a time. Unless `General`, the adaptive
// pixels are in their usual places and need no attention.
template <unsigned Number, bool General>
class ContextGatherer {
 public:
  ContextGatherer(const Bitmap& bitmap, uint32_t y, const Template& context_template)
      : bitmap_(bitmap),
        y_(y),
        stride_(bitmap.stride()),
        pixels_(context_template.adaptive_pixels),
        above_row_(y >= 1 ? bitmap.row(y - 1) : nullptr),
        two_above_row_(y >= 2 ? bitmap.row(y - 2) : nullptr) {
    slide_in(0);
    for (unsigned i = 0; i < kAdaptiveCount; ++i) recent_masks_[i] = pixels_[i].recent_mask();
  }

  // To be called for each byte of the row in turn.
  void start_byte(size_t index) {
    slide_in(index + 1);
    for (unsigned i = 0; i < kAdaptiveCount; ++i) {
      windows_[i] = pixels_[i].window(bitmap_, 8 * index, y_);
    }
  }

  // Whether every context in this byte is 0 for as long as its pixels are white.
  bool is_blank() const {
    uint32_t black = (recent_ & low_bits(General ? 8 : kShape.left)) |
                     (above_ & reach(kShape.above)) | (two_above_ & reach(kShape.two_above));
    for (unsigned i = 0; i < kAdaptiveCount; ++i) black |= windows_[i];
    return black == 0;
  }

  // The context of the byte's next pixel, which is the one at `offset`.
  uint32_t gather(unsigned offset) const {
    uint32_t context =
        (recent_ & low_bits(kShape.left)) | run(above_, kShape.above, offset) << kShape.left |
        run(two_above_, kShape.two_above, offset) << (kShape.left + kShape.above.length);
    for (unsigned i = 0; i < kAdaptiveCount; ++i) {
      const uint32_t pixel = (windows_[i] << offset >> 31) | ((recent_ & recent_masks_[i]) != 0);
      context = (context & ~(1U << kShape.adaptive_bits[i])) | pixel << kShape.adaptive_bits[i];
    }
    return context;
  }

  void push(uint32_t pixels, unsigned count = 1) { recent_ = recent_ << count | pixels; }
  uint32_t recent() const { return recent_; }

 private:
  static constexpr Shape kShape = kShapes[Number];
  static constexpr unsigned kAdaptiveCount = General ? kShape.adaptive_count : 0;

  static uint32_t run(uint32_t window, Shape::Run run, unsigned offset) {
    return (window >> (15 - run.lead - offset)) & low_bits(run.length);
  }

  // The bits of a window that a run passes over in the course of a byte.
  static constexpr uint32_t reach(Shape::Run run) {
    return run.length == 0 ? 0 : low_bits(run.length + 7) << (8 - run.lead);
  }

  void slide_in(size_t index) {
    const auto byte = [&](const uint8_t* row) {
      return row != nullptr && index < stride_ ? row[index] : 0U;
    };
    above_ = above_ << 8 | byte(above_row_);
    two_above_ = two_above_ << 8 | byte(two_above_row_);
  }

  const Bitmap& bitmap_;
  uint32_t y_;
  size_t stride_;
  const std::array<AdaptivePixel, 4>& pixels_;
  const uint8_t* above_row_;
  const uint8_t* two_above_row_;
  // The byte above the current one is in bits 8 to 15, between its neighbours.
  uint32_t above_ = 0;
  uint32_t two_above_ = 0;
  uint32_t recent_ = 0;
  std::array<uint32_t, 4> windows_{};
  std::array<uint32_t, 4> recent_masks_{};
};

template <unsigned Number, bool General>
[[gnu::flatten]] void decode_row(Bitmap& target, uint32_t y, const Template& context_template,
                                 ArithmeticDecoder& shared_decoder, Context* contexts,
                                 const Bitmap* skip) {
  ArithmeticDecoder decoder = shared_decoder;
  ContextGatherer<Number, General> gatherer(target, y, context_template);
  uint8_t* row = target.row(y);
  const size_t width = target.width();
  for (size_t index = 0; 8 * index < width; ++index) {
    gatherer.start_byte(index);
    const auto count = static_cast<unsigned>(std::min<size_t>(8, width - 8 * index));
    const unsigned skipped = General && skip != nullptr ? skip->row(y)[index] : 0;
    if (skipped == 0 && gatherer.is_blank() && decoder.skip_zeros(contexts[0], count)) {
      gatherer.push(0, 8);
      continue;
    }
#pragma GCC unroll 8
    for (unsigned offset = 0; offset < count; ++offset) {
      const bool is_coded = (skipped & (0x80 >> offset)) == 0;
      gatherer.push(is_coded ? decoder.decode(contexts[gatherer.gather(offset)]) : 0);
    }
    row[index] = static_cast<uint8_t>(gatherer.recent() << (8 - count));
  }
  shared_decoder = decoder;
}

constexpr decltype(&decode_row<0, false>) kRowDecoders[4][2] = {
    {decode_row<0, false>, decode_row<0, true>},
    {decode_row<1, false>, decode_row<1, true>},
    {decode_row<2, false>, decode_row<2, true>},
    {decode_row<3, false>, decode_row<3, true>},
};

// The fax decoder delivers no more rows than it is asked for, in the layout of a bitmap.
class BitmapDecoder final : public tavorine_ccitt::Decoder {
 public:
  explicit BitmapDecoder(Bitmap& target) : target_(target) {}

  bool push_pixels(Bytes pixels) override {
    std::ranges::copy(pixels, target_.row(y_));
    return true;
  }
  void next_line() override { ++y_; }

 private:
  Bitmap& target_;
  uint32_t y_ = 0;
};

// The work of starting a row, of any width.
constexpr uint64_t kRowCost = 8;

}  // namespace

Template Template::nominal(uint8_t number) { return {number, kShapes[number].nominal_pixels}; }

size_t Template::context_count() const { return size_t{1} << kShapes[number].bits(); }

Result<Template> parse_adaptive_template_pixels(Reader& reader, uint8_t template_number) {
  Template result{template_number};
  for (unsigned i = 0; i < kShapes[template_number].adaptive_count; ++i) {
    int8_t x = 0;
    int8_t y = 0;
    TRY(reader.read_fields(x, y));
    if (y > 0 || (y == 0 && x >= 0)) return fail(TemplateError::InvalidAtPixel);
    result.adaptive_pixels[i] = {x, y};
  }
  return result;
}

Result<GenericRegionHeader> parse(Reader& reader, bool length_was_unknown) {
  GenericRegionHeader header;
  TRY_ASSIGN(header.region, parse_region_segment_info(reader));
  TRY_ASSIGN(const uint32_t flags, reader.read_bits(8));
  if (const bool mmr = bit_field(flags, 0); !mmr) {
    TRY_ASSIGN(header.context_template,
               parse_adaptive_template_pixels(reader, bit_field(flags, 1, 2)));
    header.context_template->typical_prediction = bit_field(flags, 3);
  }
  header.data = reader.tail();
  if (length_was_unknown) {
    if (header.data.size() < 4) return fail(ParseError::UnexpectedEof);
    const auto rows = support::load_big_endian<uint32_t>(header.data.last(4).data());
    if (rows > header.region.height) return fail(RegionError::InvalidDimension);
    header.region.height = rows;
    header.data = header.data.first(header.data.size() - 4);
  }
  return header;
}

Result<> decode_into(const GenericRegionHeader& header, Bitmap& target, Budget& budget) {
  if (!header.context_template) {
    TRY(decode_bitmap_mmr(target, header.data, budget));
    return {};
  }
  TRY_ASSIGN(auto contexts,
             Buffer<Context>::create(header.context_template->context_count(), budget));
  ArithmeticDecoder decoder(header.data);
  return decode_bitmap_arithmetic_coding(target, *header.context_template, decoder, contexts,
                                         budget);
}

Result<> decode_bitmap_arithmetic_coding(Bitmap& target, const Template& context_template,
                                         ArithmeticDecoder& decoder, std::span<Context> contexts,
                                         Budget& budget, const Bitmap* skip) {
  const Shape& shape = kShapes[context_template.number];
  const bool general = skip != nullptr || context_template.adaptive_pixels != shape.nominal_pixels;
  TRY(budget.spend(target.height(), (target.width() + kRowCost) * (general ? 2 : 1)));
  const auto row_decoder = kRowDecoders[context_template.number][general];
  bool repeats = false;
  for (uint32_t y = 0; y < target.height(); ++y) {
    if (context_template.typical_prediction) {
      repeats ^= decoder.decode(contexts[shape.prediction_context]);
    }
    if (!repeats) {
      row_decoder(target, y, context_template, decoder, contexts.data(), skip);
    } else if (y > 0) {
      std::copy_n(target.row(y - 1), target.stride(), target.row(y));
    }
  }
  return {};
}

Result<size_t> decode_bitmap_mmr(Bitmap& target, Bytes data, Budget& budget) {
  if (target.empty()) return 0;
  TRY(budget.spend(target.height(), target.stride() / 8 + kRowCost));
  BitmapDecoder sink(target);
  const auto consumed = tavorine_ccitt::decode(data, sink,
                                               {.mode = tavorine_ccitt::EncodingMode::Group4,
                                                .columns = target.width(),
                                                .rows = target.height(),
                                                .black_is_1 = true});
  if (!consumed) return fail(RegionError::InvalidDimension);
  TRY(budget.spend(*consumed, 8));
  return *consumed;
}

}  // namespace tavorine_jbig2::generic
