/*
 * Creates bitmaps and draws them onto each other, many pixels at a time. combine clips the source
 * to the target, charges the budget and passes the common rectangle to combine_spans, which works
 * through 64-bit words; cut is the same drawing onto a new white bitmap. Such words may reach past
 * the end of a row, so create allocates one word more than the rows need and take_rows drops it
 * again.
 */
#include "codecs/jbig2/bitmap.h"

#include <functional>

#include "base/support/bits.h"

namespace tavorine_jbig2 {
namespace {

using support::load_big_endian;

// So many pixels fit a word wherever in a byte they start.
constexpr size_t kSpan = 56;

// The work of clearing the padding of a row, which in a narrow bitmap outweighs all the rest.
constexpr uint64_t kPaddingCost = 2;

// A rectangle that two bitmaps have in common.
struct Overlap {
  // The same rectangle in both bitmaps: its corner in the source, its corner in the target, and
  // its size, which combine has made sure is not zero.
  size_t source_x, source_y, x, y, width, height;
};

// A span is a whole number of bytes, so both bit offsets hold for the entire row. With an offset
// of at most 7, its 56 pixels still fit the 64 bits.
template <typename Operator>
void combine_spans(Bitmap& target, const Bitmap& source, Overlap area, Operator op) {
  const uint8_t* from = source.row(area.source_y) + area.source_x / 8;
  uint8_t* to = target.row(area.y) + area.x / 8;
  const size_t from_stride = source.stride();
  const size_t to_stride = target.stride();
  const unsigned from_bit = area.source_x % 8;
  const unsigned to_bit = area.x % 8;
  for (size_t y = 0; y < area.height; ++y, from += from_stride, to += to_stride) {
    for (size_t x = 0; x < area.width; x += kSpan) {
      // Ones for the pixels to change. With 10 pixels left and to_bit 3, the top ten bits are set
      // and then moved to bits 3 to 12 from the top.
      const uint64_t mask = ~(UINT64_MAX >> std::min(kSpan, area.width - x)) >> to_bit;
      const uint64_t pixels = load_big_endian<uint64_t>(from + x / 8) << from_bit >> to_bit;
      const auto old = load_big_endian<uint64_t>(to + x / 8);
      // The whole word goes back, so what lies outside the mask, be it neighbouring pixels,
      // padding or the next row, has to be kept from `old`.
      support::store_bits(to + x / 8, (op(pixels, old) & mask) | (old & ~mask));
    }
  }
}

}  // namespace

Result<Bitmap> Bitmap::create(uint32_t width, uint32_t height, Budget& budget, bool black) {
  const uint64_t size = uint64_t{support::ceil_div(width, 8)} * height;
  // The buffer comes zeroed, which is white. The extra word lets even the last byte of the last
  // row start a full read and write.
  TRY_ASSIGN(auto data, Buffer<uint8_t>::create(size + sizeof(uint64_t), budget));
  Bitmap bitmap(width, height, std::move(data));
  if (black) {
    TRY(budget.spend(height, kPaddingCost));
    std::fill_n(bitmap.row(0), size, 0xFF);
    // The fill has set the padding too.
    bitmap.clear_padding();
  }
  return bitmap;
}

Result<> Bitmap::combine(const Bitmap& source, int64_t x, int64_t y, CombinationOperator op,
                         Budget& budget) {
  // The clipping is done in target coordinates. A source 20 wide at x = -5 on a target 12 wide
  // gives left 0 and right 12, hence source_x 5 and width 12.
  const int64_t left = std::max<int64_t>(x, 0);
  const int64_t top = std::max<int64_t>(y, 0);
  const int64_t right = std::min<int64_t>(x + source.width_, width_);
  const int64_t bottom = std::min<int64_t>(y + source.height_, height_);
  // Nothing in common is a success and costs nothing. Past this point the differences are positive
  // and can be cast.
  if (left >= right || top >= bottom) return {};
  const auto size = [](int64_t value) { return static_cast<size_t>(value); };
  const Overlap area{size(left - x), size(top - y),      size(left),
                     size(top),      size(right - left), size(bottom - top)};
  // Two units for each span of a row: a width of 100 takes 100 / 56 + 1 = 2 spans, so 4 units.
  TRY(budget.spend(area.height, 2 * (area.width / kSpan + 1)));

  const auto apply = [&](auto function) { combine_spans(*this, source, area, function); };
  switch (op) {
    case CombinationOperator::Or: apply(std::bit_or()); break;
    case CombinationOperator::And: apply(std::bit_and()); break;
    case CombinationOperator::Xor: apply(std::bit_xor()); break;
    case CombinationOperator::Xnor: apply([](uint64_t a, uint64_t b) { return ~(a ^ b); }); break;
    case CombinationOperator::Replace:
      apply([](uint64_t pixels, uint64_t) { return pixels; });
      break;
  }
  return {};
}

Result<Bitmap> Bitmap::cut(uint32_t x, uint32_t width, Budget& budget) const {
  TRY_ASSIGN(Bitmap part, create(width, height_, budget));
  // Widened before the minus, as an unsigned value would wrap. Or copies exactly, since the part
  // is white, and columns beyond this bitmap stay white.
  TRY(part.combine(*this, -int64_t{x}, 0, CombinationOperator::Or, budget));
  return part;
}

void Bitmap::clear_padding() {
  // Also keeps a width of 0 away from stride() - 1.
  if (width_ % 8 == 0) return;
  for (size_t y = 0; y < height_; ++y) row(y)[stride() - 1] &= support::last_byte_mask(width_);
}

support::ByteVector Bitmap::take_rows() && {
  // Only the items move out; their charge is released when the bitmap is destroyed.
  support::ByteVector rows = std::move(data_).take();
  rows.resize(stride() * height_);
  return rows;
}

}  // namespace tavorine_jbig2
