/*
 * Packs the bytes of a codeword segment into 32-bit words, the first byte highest. A byte after FF
 * takes up seven bits, and its eighth is added to what came before.
 */
#include "codecs/jpeg2000/j2c/mq_decoder.h"

namespace tavorine_jpeg2000::j2c {

void unstuff(support::Bytes segment, std::vector<uint32_t>& words) {
  constexpr uint8_t kFirstMarker = 0x90;
  words.clear();
  uint64_t pending = 0;
  int pending_bits = 0;
  const auto emit = [&] {
    pending_bits -= 32;
    const uint64_t word = pending >> pending_bits;
    pending &= (uint64_t{1} << pending_bits) - 1;
    if (word > UINT32_MAX) [[unlikely]] {
      // Words of all ones wrap to zero and pass the carry on.
      for (size_t i = words.size(); i > 0 && ++words[i - 1] == 0;) --i;
    }
    words.push_back(static_cast<uint32_t>(word));
  };

  uint8_t previous = 0;
  for (const uint8_t byte : segment) {
    if (previous == 0xFF && byte >= kFirstMarker) break;
    // The top bit of a byte after FF is a carry into the bits before it.
    const int bits = previous == 0xFF ? 7 : 8;
    pending = (pending << bits) + byte;
    pending_bits += bits;
    if (pending_bits >= 32) emit();
    previous = byte;
  }
  // Fewer than 32 bits are pending here. A lone byte 12 becomes 12FFFFFF; an empty segment gives
  // one word of ones.
  const int fill = 32 - pending_bits;
  pending = ((pending + 1) << fill) - 1;
  pending_bits = 32;
  emit();
}

}  // namespace tavorine_jpeg2000::j2c
