/*
 * Decodes a pattern dictionary as one wide bitmap that holds the patterns from left to right, then
 * cuts it into pieces of equal width.
 */
#include "codecs/jbig2/decode/pattern.h"

#include "codecs/jbig2/decode/generic.h"

namespace tavorine_jbig2::pattern {

Result<PatternDictionary> decode(Reader& reader, Budget& budget) {
  uint8_t flags = 0;
  uint8_t width = 0;
  uint8_t height = 0;
  uint32_t gray_max = 0;
  TRY(reader.read_fields(flags, width, height, gray_max));
  if (width == 0 || height == 0) return fail(ParseError::UnexpectedEof);
  // In 64 bits, as the greatest gray_max plus one would wrap to 0.
  const uint64_t count = uint64_t{gray_max} + 1;
  const auto total_width = support::checked_mul<uint32_t>(count, width);
  if (!total_width) return fail(DecodeError::Overflow);
  PatternDictionary dictionary{Buffer<Bitmap>(budget)};
  TRY(dictionary.patterns.reserve(count));

  // The patterns are coded side by side, each with an eye on the one before it.
  generic::GenericRegionHeader header{.data = reader.tail()};
  if (const bool mmr = bit_field(flags, 0); !mmr) {
    header.context_template = generic::Template::nominal(bit_field(flags, 1, 2));
    // The first adaptive pixel looks one pattern width to the left, at the same place in the
    // previous pattern. MMR has no template.
    header.context_template->adaptive_pixels[0] = {static_cast<int16_t>(-width), 0};
  }
  TRY_ASSIGN(Bitmap collective, Bitmap::create(*total_width, height, budget));
  TRY(generic::decode_into(header, collective, budget));

  // The total is a multiple of the width, so x lands on it exactly. Four patterns 8 wide are cut
  // at 0, 8, 16 and 24.
  for (uint32_t x = 0; x < *total_width; x += width) {
    TRY_ASSIGN(Bitmap pattern, collective.cut(x, width, budget));
    TRY(dictionary.patterns.push_back(std::move(pattern)));
  }
  return dictionary;
}

}  // namespace tavorine_jbig2::pattern
