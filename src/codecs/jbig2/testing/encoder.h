// Writes JBIG2 streams, as plainly as can be.
#pragma once

#include <map>
#include <optional>
#include <vector>

#include "codecs/ccitt/testing/picture.h"

namespace tavorine_jbig2 {

using tavorine_ccitt::Picture;

// The MQ encoder (ITU-T T.88, E.2). Contexts are told apart by a kind and a value.
class ArithmeticEncoder {
 public:
  void bit(char kind, uint32_t context, bool value);
  // Nothing stands for the out-of-band value.
  void integer(char kind, std::optional<int64_t> value);
  void symbol_id(uint32_t id, int length);
  // By generic template 0 with kNominalPixels.
  void picture(const Picture& picture);
  std::string finish();

 private:
  void write_byte();

  std::map<std::pair<char, uint32_t>, uint8_t> contexts_;
  // Starts with a byte that is no part of the data.
  std::vector<uint8_t> bytes_{0};
  uint32_t a_ = 0x8000;
  uint32_t c_ = 0;
  int count_ = 12;
};

inline constexpr std::string_view kNominalPixels = "\x03\xFF\xFD\xFF\x02\xFE\xFE\xFE";

std::string big_endian(uint32_t value);
// Refers to the segments whose numbers are the bytes of `referred`.
std::string segment(uint8_t number, uint8_t type, std::string_view data,
                    std::string_view referred = "");
// Segment 0.
std::string page_segment(uint32_t width, uint32_t height);
std::string region_info(uint32_t width, uint32_t height, uint32_t x = 0, uint32_t y = 0,
                        uint8_t op = 0);
// A page of one generic region.
std::string encode_page(const Picture& picture);

}  // namespace tavorine_jbig2
