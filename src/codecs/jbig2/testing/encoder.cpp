/*
 * Encodes pictures, integers and symbol numbers with the MQ coder and wraps bytes into JBIG2
 * segments. Each kind of value is broken into binary decisions for bit(), which narrows one
 * interval shared by the whole stream and passes on bytes as they fill up. finish() flushes that
 * interval, so it has to be the last call on an encoder.
 */
#include "codecs/jbig2/testing/encoder.h"

#include "base/support/bytes.h"
#include "base/support/mq_states.h"

namespace tavorine_jbig2 {

void ArithmeticEncoder::bit(char kind, uint32_t context, bool value) {
  // A context met for the first time starts in state 0. The lowest bit of a state is the value it
  // expects.
  uint8_t& state = contexts_[{kind, context}];
  const support::MqTransition transition = support::kMqTransitions[state];
  const bool is_mps = value == state % 2;
  a_ -= transition.qe;
  // The part of size qe lies at the bottom of the interval, and the expected value gets the larger
  // part. With a_ at 0x8000 and qe at 0x5601, 0x29FF is left above, so the expected value takes
  // the bottom.
  if (is_mps == (a_ >= transition.qe)) {
    c_ += transition.qe;
  } else {
    a_ = transition.qe;
  }
  // Has to come before the loop, which brings a_ back to 0x8000 or more.
  if (a_ < 0x8000) state = is_mps ? transition.after_mps : transition.after_lps;
  while (a_ < 0x8000) {
    a_ <<= 1;
    c_ <<= 1;
    if (--count_ == 0) write_byte();
  }
}

void ArithmeticEncoder::write_byte() {
  // Bit 27 is a carry into the previous byte. A 0xFF cannot take it, so the byte after one gets 7
  // new bits and keeps its top bit for the carry.
  if (bytes_.back() != 0xFF && c_ >= 0x8000000) {
    ++bytes_.back();
    c_ &= 0x7FFFFFF;
  }
  count_ = bytes_.back() == 0xFF ? 7 : 8;
  bytes_.push_back(static_cast<uint8_t>(c_ >> (27 - count_)));
  c_ &= (1U << (27 - count_)) - 1;
}

std::string ArithmeticEncoder::finish() {
  const uint32_t end = c_ + a_;
  c_ |= 0xFFFF;
  if (c_ >= end) c_ -= 0x8000;
  for (int i = 0; i < 2; ++i) {
    c_ <<= count_;
    write_byte();
  }
  // A final 0xFF serves as the first half of the end marker.
  if (bytes_.back() != 0xFF) bytes_.push_back(0xFF);
  bytes_.push_back(0xAC);
  return {bytes_.begin() + 1, bytes_.end()};
}

void ArithmeticEncoder::integer(char kind, std::optional<int64_t> value) {
  uint32_t history = 1;
  const auto put = [&](bool next) {
    bit(kind, history, next);
    // The leading 1 tells histories of different lengths apart. From 256 on it stays above the
    // last 8 bits, so contexts remain below 512.
    history = history < 256 ? 2 * history + next : 256 + (2 * history + next) % 256;
  };
  // A missing value is coded as minus zero, which no number uses.
  put(!value || *value < 0);
  int64_t rest = std::abs(value.value_or(0));
  for (int bits : {2, 4, 6, 8, 12, 32}) {
    const int64_t range = int64_t{1} << bits;
    // 25 passes the ranges of 4 and 16 with two ones, stops at 64 with a zero and leaves 5 for 6
    // bits. Five ones already select the last range.
    if (bits != 32) put(rest >= range);
    if (rest < range) {
      while (bits-- > 0) put((rest >> bits) & 1);
      return;
    }
    rest -= range;
  }
}

void ArithmeticEncoder::symbol_id(uint32_t id, int length) {
  // The context is a 1 followed by the bits coded so far: id 5 in 3 bits uses contexts 1, 3 and 6.
  for (int i = length; i-- > 0;) bit('#', (id | 1U << length) >> (i + 1), (id >> i) & 1);
}

void ArithmeticEncoder::picture(const Picture& picture) {
  for (int64_t y = 0; y < picture.height; ++y) {
    for (int64_t x = 0; x < picture.width; ++x) {
      uint32_t context = 0;
      // The neighbours, 5, 7 and 4 of them, make a 16-bit context. Near the edges at() is asked
      // for pixels outside the picture.
      for (int i = -2; i <= 2; ++i) context = 2 * context + picture.at(x + i, y - 2);
      for (int i = -3; i <= 3; ++i) context = 2 * context + picture.at(x + i, y - 1);
      for (int i = -4; i <= -1; ++i) context = 2 * context + picture.at(x + i, y);
      bit('@', context, picture.at(x, y));
    }
  }
}

std::string big_endian(uint32_t value) {
  support::ByteVector bytes;
  support::append_big_endian(bytes, value);
  return std::string(support::as_text(bytes));
}

std::string segment(uint8_t number, uint8_t type, std::string_view data,
                    std::string_view referred) {
  // The short form of the count has room for 4 references; two of them give the byte 0x40.
  return big_endian(number) + static_cast<char>(type) + static_cast<char>(referred.size() << 5) +
         std::string(referred) + '\1' + big_endian(static_cast<uint32_t>(data.size())) +
         std::string(data);
}

std::string page_segment(uint32_t width, uint32_t height) {
  constexpr char kRegionsChooseOperator = 0x40;
  return segment(0, 48,
                 big_endian(width) + big_endian(height) + std::string(8, '\0') +
                     kRegionsChooseOperator + std::string(2, '\0'));
}

std::string region_info(uint32_t width, uint32_t height, uint32_t x, uint32_t y, uint8_t op) {
  return big_endian(width) + big_endian(height) + big_endian(x) + big_endian(y) +
         static_cast<char>(op);
}

std::string encode_page(const Picture& picture) {
  ArithmeticEncoder encoder;
  encoder.picture(picture);
  // The zero after the region info is the flags byte: arithmetic coding by template 0, as
  // picture() does it.
  return page_segment(picture.width, picture.height) +
         segment(1, 38,
                 region_info(picture.width, picture.height) + '\0' + std::string(kNominalPixels) +
                     encoder.finish());
}

}  // namespace tavorine_jbig2
