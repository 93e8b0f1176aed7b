/*
 * Unpacks the Brotli-compressed collection of binary CMaps and indexes it. The constructor
 * decompresses everything into one buffer, decodes the two shared Huffman codes at its front, then
 * cuts the rest into one view for each file. The views point into that buffer, so they are valid
 * only as long as the Bundle. Damage found on the way is thrown, not returned.
 */
#include "fonts/pdf-font/cmap/bcmap/bundle.h"

#include <brotli/decode.h>

#include <memory>
#include <stdexcept>
#include <string>

#include "fonts/pdf-font/cmap/bcmap/format.h"
#include "generated/cmap_collection.h"

namespace pdf_font::cmap::bcmap {
namespace {

using support::Bytes;

[[noreturn]] void damaged(const std::string& how) {
  throw std::runtime_error("embedded cmap bundle" + how);
}

support::ByteVector decompress(Bytes compressed) {
  const std::unique_ptr<BrotliDecoderState, decltype(&BrotliDecoderDestroyInstance)> decoder(
      BrotliDecoderCreateInstance(nullptr, nullptr, nullptr), BrotliDecoderDestroyInstance);
  if (!decoder) throw std::bad_alloc();

  support::ByteVector unpacked;
  const uint8_t* input = compressed.data();
  size_t input_size = compressed.size();
  BrotliDecoderResult status{};
  do {
    // With no output space offered, Brotli keeps the data in its own buffer. The same zero then
    // tells BrotliDecoderTakeOutput to hand over all that is ready.
    size_t size = 0;
    status =
        BrotliDecoderDecompressStream(decoder.get(), &input_size, &input, &size, nullptr, nullptr);
    const uint8_t* output = BrotliDecoderTakeOutput(decoder.get(), &size);
    support::append(unpacked, Bytes(output, size));
  } while (status == BROTLI_DECODER_RESULT_NEEDS_MORE_OUTPUT);
  // Input that ends early leaves the status at NEEDS_MORE_INPUT, which stops the loop and counts
  // as damage here.
  if (status != BROTLI_DECODER_RESULT_SUCCESS) {
    damaged(std::string(" decompression failed: ") +
            BrotliDecoderErrorString(BrotliDecoderGetErrorCode(decoder.get())));
  }
  return unpacked;
}

Bytes read_entry(support::BinaryReader& reader) {
  if (reader.remaining() < kFileSizeOffset) damaged(": truncated entry header");
  if (reader.remaining() < kFileHeadSize) damaged(": missing file_len");
  // Only peeks at the size, so the view returned still starts with the magic that parse checks.
  const auto size = support::load_big_endian<uint32_t>(&reader.tail()[kFileSizeOffset]);
  const auto entry = reader.read_bytes(size);
  // The size includes the head: 10 is a file without records, and less is damage.
  if (!entry || size < kFileHeadSize) damaged(": truncated entry data");
  return *entry;
}

}  // namespace

Bundle::Bundle(Bytes compressed) : bytes_(decompress(compressed)) {
  support::BinaryReader reader(bytes_);
  const auto huffman_size = reader.read<uint32_t>();
  if (!huffman_size) damaged(": missing huffman size");
  const auto huffman_data = reader.read_bytes(*huffman_size);
  if (!huffman_data) damaged(": truncated huffman data");
  auto tables = decode_tables(*huffman_data);
  if (!tables) damaged(": corrupt huffman tables");
  tables_ = std::move(*tables);
  while (!reader.at_end()) entries_.push_back(read_entry(reader));
}

const Bundle& Bundle::built_in() {
  // Never destroyed: other threads may still be reading when the process exits.
  static const Bundle& bundle = *new Bundle(generated::cmap_collection());
  return bundle;
}

}  // namespace pdf_font::cmap::bcmap
