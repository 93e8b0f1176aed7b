/*
 * Inflates with libdeflate first and zlib as the fallback, and compresses with libdeflate.
 * inflate_intact decodes the whole input in one call and answers only for a sound stream or one
 * that passes the limit. When it gives nothing, inflate starts again from the first byte with
 * inflate_until_damage, whose chunks preserve what came before the fault. Both charge their effort
 * to spend_work, so a fallback pays for both passes.
 */
#include "base/support/deflate.h"

#include <libdeflate.h>
#define ZLIB_CONST
#include <zlib.h>

#include <algorithm>
#include <memory>
#include <new>

#include "base/support/checked.h"
#include "base/support/handle.h"
#include "base/support/huge_pages.h"
#include "base/support/work.h"

namespace support {
namespace {

// No deflate stream expands more than this.
constexpr size_t kLargestRatio = 1032;
constexpr uint64_t kWorkPerByte = 4;
// Only demanded as a reserve before libdeflate starts; what is then spent is counted at
// kWorkPerByte.
constexpr uint64_t kWorstWorkPerByte = 1000;

Inflated inflate_until_damage(Bytes input, size_t limit, DeflateFormat format) {
  z_stream stream{};
  if (inflateInit2(&stream, format == DeflateFormat::Zlib ? MAX_WBITS : -MAX_WBITS) != Z_OK) {
    throw std::bad_alloc();
  }
  // Made only after the initialisation succeeded, so that inflateEnd also runs when spend_work or
  // append throws.
  const Handle<z_stream, inflateEnd> end_stream(&stream);

  ByteVector output;
  uint8_t chunk[16 << 10];
  for (;;) {
    stream.next_in = input.data();
    // avail_in is narrower than size_t, so a huge input is fed in clamped pieces, and the subspan
    // below drops what was consumed.
    stream.avail_in = saturate_cast<uInt>(input.size());
    stream.next_out = chunk;
    stream.avail_out = sizeof chunk;
    const int result = ::inflate(&stream, Z_NO_FLUSH);
    input = input.subspan(stream.next_in - input.data());

    const Bytes produced(chunk, stream.next_out);
    spend_work(kWorkPerByte * produced.size());
    // Checked before appending, so the output never exceeds the limit and this subtraction cannot
    // wrap.
    if (produced.size() > limit - output.size()) return {{}, InflateStatus::TooLarge};
    append(output, produced);
    switch (result) {
      case Z_OK: break;
      case Z_STREAM_END: return {std::move(output), InflateStatus::Complete};
      // Each round offers a fresh chunk to write to, so a lack of progress means that the input
      // ran out.
      case Z_BUF_ERROR: return {std::move(output), InflateStatus::Truncated};
      case Z_MEM_ERROR: throw std::bad_alloc();
      default: return {std::move(output), InflateStatus::Damaged};
    }
  }
}

}  // namespace

std::optional<Inflated> inflate_intact(Bytes input, size_t limit, DeflateFormat format,
                                       size_t expected_size) {
  // The library cannot be stopped, and data of nothing but empty blocks take this long.
  if (kWorstWorkPerByte * input.size() > work_left()) throw WorkLimitExceeded();
  const Handle<libdeflate_decompressor, libdeflate_free_decompressor> decompressor(
      libdeflate_alloc_decompressor());
  if (!decompressor) throw std::bad_alloc();
  const auto decompress =
      format == DeflateFormat::Zlib ? libdeflate_zlib_decompress : libdeflate_deflate_decompress;

  // Ten bytes of input can give at most 10320, however high the limit is.
  const size_t ceiling = std::min(limit, input.size() * kLargestRatio);
  size_t size = 0;
  const auto decompress_into = [&](uint8_t* buffer, size_t capacity) {
    const auto result =
        decompress(decompressor.get(), input.data(), input.size(), buffer, capacity, &size);
    // A failed attempt reports no size, so it is charged for the whole buffer.
    spend_work(kWorkPerByte * (input.size() + (result == LIBDEFLATE_SUCCESS ? size : capacity)));
    return result;
  };
  if (expected_size != 0 && expected_size <= ceiling) {
    ByteVector data = zeroed_bytes(expected_size);
    const auto result = decompress_into(data.data(), data.size());
    if (result == LIBDEFLATE_SUCCESS) {
      data.resize(size);
      if (size < expected_size / 2) data.shrink_to_fit();
      return Inflated{std::move(data), InflateStatus::Complete};
    }
    // Only a guess that was too small goes on to the loop; damage would fail there as well.
    if (result != LIBDEFLATE_INSUFFICIENT_SPACE) return std::nullopt;
  }
  // A wrong guess costs a second pass, an untouched page nothing: guess high.
  for (size_t capacity = std::max(input.size() * 16 + 4096, 8 * std::min(expected_size, ceiling));;
       capacity *= 8) {
    // With 100 bytes of input, no expected size and a high limit, the capacities are 5696, 45568
    // and then 103200, the ceiling.
    capacity = std::min(capacity, ceiling);
    const auto buffer = std::make_unique_for_overwrite<uint8_t[]>(capacity);
    const auto result = decompress_into(buffer.get(), capacity);
    if (result == LIBDEFLATE_SUCCESS) {
      // Copying to an exact size lets go of the oversized buffer.
      return Inflated{to_vector(Bytes(buffer.get(), size)), InflateStatus::Complete};
    }
    if (result != LIBDEFLATE_INSUFFICIENT_SPACE) return std::nullopt;
    // This test must come before the next, as the ceiling may be the limit itself. A full buffer
    // at a lower ceiling means that the stream is not valid, which is left to zlib.
    if (capacity == limit) return Inflated{{}, InflateStatus::TooLarge};
    if (capacity == ceiling) return std::nullopt;
  }
}

Inflated inflate(Bytes input, size_t limit, DeflateFormat format, size_t expected_size) {
  if (auto whole = inflate_intact(input, limit, format, expected_size)) return *std::move(whole);
  return inflate_until_damage(input, limit, format);
}

ByteVector deflate(Bytes input, int level) {
  const Handle<libdeflate_compressor, libdeflate_free_compressor> compressor(
      libdeflate_alloc_compressor(level));
  if (!compressor) throw std::bad_alloc();
  // The bound covers the worst case for this input size, so the compressed stream fits in one
  // call.
  const size_t capacity = libdeflate_zlib_compress_bound(compressor.get(), input.size());
  const auto buffer = std::make_unique_for_overwrite<uint8_t[]>(capacity);
  const size_t size = libdeflate_zlib_compress(compressor.get(), input.data(), input.size(),
                                               buffer.get(), capacity);
  return to_vector(Bytes(buffer.get(), size));
}

}  // namespace support
