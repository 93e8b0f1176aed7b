/*
 * Undoes the PNG and TIFF predictors in the buffer that holds the decoded data. PNG rows each name
 * their own method in a leading byte and may refer to the row above, so they are restored from top
 * to bottom. TIFF rows stand alone and add up samples, not bytes. Parameters are checked before
 * rows are counted, as the row size is a divisor.
 */
#include "model/pdf-syntax/filter/predictor.h"

#include <array>
#include <bit>

#include "base/support/bits.h"
#include "base/support/checked.h"
#include "base/support/log.h"
#include "model/pdf-syntax/filter/bit_writer.h"
#include "model/pdf-syntax/filter/decoded.h"

namespace pdf_syntax::filter {
namespace {

using support::Bytes;
using support::ByteVector;
using support::MutableBytes;

// Each predicts a byte from those to its left, above it, and above the left one.
struct Sub {
  int operator()(int left, int /*above*/, int /*corner*/) const { return left; }
};

struct Average {
  int operator()(int left, int above, int /*corner*/) const { return (left + above) >> 1; }
};

struct Paeth {
  // The neighbour nearest to left + above - corner is the lower of left and above, the higher, or
  // the corner. On real samples a branch would be mispredicted half the time, so masks choose.
  int operator()(int left, int above, int corner) const {
    // `(a - b) >> 31` is all ones when a < b and otherwise zero, so the mask picks `then` or
    // `otherwise`. The operands derive from bytes, so the difference cannot overflow.
    const auto if_less = [](int a, int b, int then, int otherwise) {
      return otherwise ^ ((then ^ otherwise) & ((a - b) >> 31));
    };
    const int low = if_less(left, above, left, above);
    const int high = left + above - low;
    // With left 10 and above 20, a corner of 12 gives threshold 6, not above the lower, and the
    // higher is chosen. A corner of 15 gives 15, between the two, and chooses the corner; 18 gives
    // 24 and chooses the lower.
    const int threshold = 3 * corner - left - above;
    return if_less(low, threshold, if_less(threshold, high, corner, low), high);
  }
};

// For the common pixel sizes the left pixel stays in registers. The row holds whole pixels.
template <size_t PixelSize, typename Predict>
void undo_pixels(MutableBytes row, Bytes above, Predict predict) {
  // Whatever lies before the row counts as zero.
  std::array<uint8_t, PixelSize> left{};
  std::array<uint8_t, PixelSize> corner{};
  for (size_t i = 0; i < row.size(); i += PixelSize) {
#pragma GCC unroll 4
    for (size_t k = 0; k < PixelSize; ++k) {
      const uint8_t up = above[i + k];
      left[k] = static_cast<uint8_t>(row[i + k] + predict(left[k], up, corner[k]));
      row[i + k] = left[k];
      corner[k] = up;
    }
  }
}

template <typename Predict>
void undo_row(MutableBytes row, Bytes above, size_t pixel_size, Predict predict) {
  if (row.size() % pixel_size == 0) {
    if (pixel_size == 1) return undo_pixels<1>(row, above, predict);
    if (pixel_size == 3) return undo_pixels<3>(row, above, predict);
    if (pixel_size == 4) return undo_pixels<4>(row, above, predict);
  }
  // The first pixel has no left neighbour or corner. A row that is not empty is at least as long
  // as a pixel, so this stays within it.
  for (size_t i = 0; i < pixel_size; ++i) row[i] += predict(0, above[i], 0);
  for (size_t i = pixel_size; i < row.size(); ++i) {
    row[i] += predict(row[i - pixel_size], above[i], above[i - pixel_size]);
  }
}

// The two rows must not overlap, as `__restrict` promises; `undo_png` passes neighbouring rows or
// the zero row.
void undo_up(uint8_t* __restrict row, const uint8_t* __restrict above, size_t size) {
  for (size_t i = 0; i < size; ++i) row[i] += above[i];
}

// Moves the rows together over their type bytes as it goes.
void undo_png(MutableBytes data, size_t rows, size_t row_size, size_t pixel_size) {
  // Stands in for the row above the first one.
  const ByteVector zeros(row_size);
  Bytes above = zeros;
  for (size_t y = 0; y < rows; ++y) {
    const uint8_t* stored = &data[y * (row_size + 1)];
    // Read before the move, which can overwrite it: with rows of 2 bytes, row 1 has its type at 3
    // and moves from 4 to 2.
    const uint8_t type = *stored;
    const MutableBytes row = data.subspan(y * row_size, row_size);
    // Source and target can overlap. The target ends before the next stored row, so nothing still
    // needed is lost.
    std::memmove(row.data(), stored + 1, row_size);
    switch (type) {
      case 1: undo_row(row, above, pixel_size, Sub()); break;
      case 2: undo_up(row.data(), above.data(), row_size); break;
      case 3: undo_row(row, above, pixel_size, Average()); break;
      case 4: undo_row(row, above, pixel_size, Paeth()); break;
      // Type 0 and unknown types leave the row as stored.
      default: break;
    }
    above = row;
  }
}

void undo_tiff_row(MutableBytes row, size_t colors, unsigned bits) {
  // `Sub` ignores the row above, so the row itself can fill that place.
  if (bits == 8) return undo_row(row, row, colors, Sub());
  std::array<uint32_t, UINT8_MAX> left;
  std::fill_n(left.begin(), colors, 0);
  support::BitReader reader(row);
  BitWriter writer(row);
  // Reader and writer share the row. Each sample is read before one of the same width is written,
  // so the writer never gets ahead.
  while (reader.remaining_bits() >= colors * bits) {
    for (size_t k = 0; k < colors; ++k) {
      // The sum is not reduced here; only its low `bits` bits are to be written, so at 4 bits 1 +
      // F gives 0.
      left[k] += reader.read(bits).value_or(0);
      writer.write(left[k], bits);
    }
  }
  // Clears the bits at the end that make no whole pixel.
  writer.write(0, static_cast<unsigned>(reader.remaining_bits()));
}

}  // namespace

std::optional<size_t> PredictorParams::row_size() const {
  const auto bits = support::checked_mul(columns, colors, bits_per_component);
  if (!bits || *bits > kMaxDecodedSize * 8) return std::nullopt;
  return support::ceil_div(*bits, 8);
}

std::optional<ByteVector> apply_predictor(ByteVector data, const PredictorParams& params) {
  // Returns before the other parameters are looked at, so bad ones do no harm without a predictor.
  if (params.predictor == 1) return data;
  const auto row_size = params.row_size();
  // A PNG row of size 0 still has its type byte, so the division below is defined; a TIFF row
  // would divide by zero.
  if (!row_size || (*row_size == 0 && !params.is_png())) return std::nullopt;
  const unsigned bits = params.bits_per_component;
  if (!std::has_single_bit(bits) || bits > 16) {
    LOG_WARN("invalid bits per component {}", bits);
    return std::nullopt;
  }

  // Rounds down, which drops an incomplete last row: 8 bytes in PNG rows of 2 + 1 make 2 rows.
  const size_t rows = data.size() / (*row_size + (params.is_png() ? 1 : 0));
  if (rows == 0 || *row_size == 0) return ByteVector();
  // Neighbours are at least one byte apart: a pixel of 1 bit counts as 1 byte, one of 12 bits as
  // 2.
  if (params.is_png()) {
    undo_png(data, rows, *row_size, support::ceil_div(params.colors * bits, 8));
  } else if (params.predictor == 2) {
    for (size_t y = 0; y < rows; ++y) {
      undo_tiff_row(std::span(data).subspan(y * *row_size, *row_size), params.colors, bits);
    }
  } else {
    LOG_WARN("unknown predictor {}", params.predictor);
    return std::nullopt;
  }
  // Cuts off the incomplete row and, for PNG, the space freed by the type bytes.
  data.resize(rows * *row_size);
  return data;
}

}  // namespace pdf_syntax::filter
