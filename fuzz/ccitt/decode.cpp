// Three bytes choose the settings; the rest is the coded data.
#include <cstdlib>

#include "codecs/ccitt/ccitt.h"

void fuzz_one(const uint8_t* data, size_t size) {
  using namespace tavorine_ccitt;
  if (size < 3) return;
  // The first byte gives both the mode and the flags: 0x52 is 82, which leaves 1 as the mode, and
  // sets end_of_block and encoded_byte_align but not end_of_line.
  const DecodeSettings settings{.mode = static_cast<EncodingMode>(data[0] % 3),
                                .columns = support::load_big_endian<uint16_t>(data + 1),
                                .end_of_block = (data[0] & 0x10) != 0,
                                .end_of_line = (data[0] & 0x20) != 0,
                                .encoded_byte_align = (data[0] & 0x40) != 0};
  ByteDecoder sink;
  sink.max_size = 1 << 20;
  const auto consumed = decode({data + 3, size - 3}, sink, settings);
  // A successful decode must stay within its input and fill whole bytes in each row, so 10 columns
  // take 2 bytes.
  if (consumed &&
      (*consumed > size - 3 || sink.output.size() != sink.rows * ((settings.columns + 7) / 8))) {
    std::abort();
  }
}
