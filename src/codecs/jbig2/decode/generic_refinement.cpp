/*
 * Decodes bitmaps that are coded as a refinement of a reference bitmap. parse reads the header,
 * decode_into checks it, sets up the contexts and the arithmetic decoder and places the reference
 * relative to the region, and decode_bitmap then decodes row by row. The context of a pixel mixes
 * target pixels already decoded with reference pixels around the same spot, so rows must be
 * decoded from the top down and pixels from the left. Decoder and contexts carry their state from
 * each row to the next.
 */
#include "codecs/jbig2/decode/generic_refinement.h"

namespace tavorine_jbig2::generic_refinement {
namespace {

// The surroundings of a byte's pixels. The top three bits of a row's window are the pixel at the
// current column and its two neighbours.
struct Windows {
  // Moves on by one pixel: the right neighbour becomes the current column in every window.
  void advance() {
    for (uint32_t* window :
         {&above, &reference_above, &reference, &reference_below, &in_target, &in_reference}) {
      *window <<= 1;
    }
  }

  // The colour of the nine reference pixels, if they have but one.
  std::optional<uint32_t> typical_value() const {
    // Three rows of three pixels: no bit set in any of them means all white, and all three bits
    // set in every row means all black.
    if ((reference_above | reference | reference_below) >> 29 == 0) return 0;
    if ((reference_above & reference & reference_below) >> 29 == 7) return 1;
    return std::nullopt;
  }

  // `above` comes from the target, the others from the reference. They have no defaults, so
  // whoever makes a Windows must give all four.
  uint32_t above, reference_above, reference, reference_below;
  // These two hold the adaptive pixel in the top bit.
  uint32_t in_target = 0, in_reference = 0;
};

// `recent` holds the pixels just decoded, the latest lowest.
template <unsigned Number>
uint32_t gather(const Windows& w, uint32_t recent, uint32_t recent_mask) {
  const auto three = [](uint32_t window) { return window >> 29; };
  if constexpr (Number == 0) {
    // A close neighbour on the left comes from `recent`, as its byte may not be stored yet. Its
    // bit in the window must then still be 0, or the old pixel would show through the or.
    const uint32_t adaptive = w.in_target >> 31 | ((recent & recent_mask) != 0);
    // Thirteen bits. The mask 3 keeps the current column and its right neighbour, so the left one
    // is dropped in the rows above.
    return adaptive << 12 | (three(w.above) & 3) << 10 | (recent & 1) << 9 |
           (w.in_reference >> 31) << 8 | (three(w.reference_above) & 3) << 6 |
           three(w.reference) << 3 | three(w.reference_below);
  } else {
    // Ten bits and no adaptive pixels. The mask 2 keeps just the current column of the reference
    // row above, which lands in bit 5.
    return three(w.above) << 7 | (recent & 1) << 6 | (three(w.reference_above) & 2) << 4 |
           three(w.reference) << 2 | (three(w.reference_below) & 3);
  }
}

// Decodes one row, a byte at a time. Windows are loaded once per byte and shifted for each pixel;
// `recent` runs on across bytes, so the left neighbour is known at the start of each.
template <unsigned Number>
[[gnu::flatten]] void decode_row(Bitmap& target, int64_t y, const Reference& reference,
                                 const Template& context_template, bool predicts,
                                 ArithmeticDecoder& shared_decoder, Context* contexts) {
  ArithmeticDecoder decoder = shared_decoder;
  const uint32_t recent_mask = context_template.in_target.recent_mask();
  const int64_t from_y = y - reference.y;
  uint32_t recent = 0;
  for (int64_t x = 0; x < target.width(); x += 8) {
    const int64_t from_x = x - reference.x;
    // The windows start one column to the left, so that the left neighbour is in the top bit. A
    // byte's pixels need ten columns, well within the 32 loaded.
    Windows windows{target.window(x - 1, y - 1), reference.bitmap.window(from_x - 1, from_y - 1),
                    reference.bitmap.window(from_x - 1, from_y),
                    reference.bitmap.window(from_x - 1, from_y + 1)};
    if constexpr (Number == 0) {
      windows.in_target = context_template.in_target.window(target, x, y);
      windows.in_reference = context_template.in_reference.window(reference.bitmap, from_x, from_y);
    }
    const int64_t count = std::min<int64_t>(8, target.width() - x);
    for (int64_t i = 0; i < count; ++i, windows.advance()) {
      // A pixel whose nine reference pixels agree takes their colour and is not coded. Calling the
      // decoder for it would put everything after it out of step.
      const auto typical = predicts ? windows.typical_value() : std::nullopt;
      recent = recent << 1 |
               (typical ? *typical
                        : decoder.decode(contexts[gather<Number>(windows, recent, recent_mask)]));
    }
    // A short last byte is moved up to the top bits, with zeros for padding: at width 13 it has 5
    // pixels and is shifted by 3. The cast drops older pixels.
    target.row(y)[x / 8] = static_cast<uint8_t>(recent << (8 - count));
  }
  // Without this the next row would decode the same data again.
  shared_decoder = decoder;
}

}  // namespace

Result<Template> parse_template(Reader& reader, uint8_t number) {
  int8_t at[4] = {};
  // Template 1 has no such bytes in the data. Its pixels stay at (0, 0), for which recent_mask is
  // 0.
  if (number == 0) TRY(reader.read_fields(at[0], at[1], at[2], at[3]));
  return Template{number, {at[0], at[1]}, {at[2], at[3]}};
}

Result<RefinementRegionHeader> parse(Reader& reader) {
  RefinementRegionHeader header;
  TRY_ASSIGN(header.region, parse_region_segment_info(reader));
  TRY_ASSIGN(const uint32_t flags, reader.read_bits(8));
  // The flags come before the adaptive pixels, and their lowest bit decides whether any follow.
  TRY_ASSIGN(header.context_template, parse_template(reader, bit_field(flags, 0)));
  header.context_template.typical_prediction = bit_field(flags, 1);
  header.data = reader.tail();
  return header;
}

Result<> decode_into(const RefinementRegionHeader& header, const Reference& reference,
                     Bitmap& target, Budget& budget) {
  const RegionSegmentInfo& region = header.region;
  if (region.width > reference.bitmap.width() || region.height > reference.bitmap.height()) {
    return fail(RegionError::InvalidDimension);
  }
  if (region.x < 0 || region.y < 0 || reference.x < 0 || reference.y < 0) {
    return fail(DecodeError::Overflow);
  }
  TRY_ASSIGN(auto contexts,
             Buffer<Context>::create(header.context_template.context_count(), budget));
  ArithmeticDecoder decoder(header.data);
  // Both positions share one coordinate system, while decode_bitmap wants the reference's relative
  // to the target. With the region at x = 100 and the reference at 0 this is -100, so target
  // column 5 looks at reference column 105.
  return decode_bitmap(target, {reference.bitmap, reference.x - region.x, reference.y - region.y},
                       header.context_template, decoder, contexts, budget);
}

Result<> decode_bitmap(Bitmap& target, const Reference& reference, const Template& context_template,
                       ArithmeticDecoder& decoder, std::span<Context> contexts, Budget& budget) {
  // Two units a pixel and 16 a row, so a row of 100 pixels costs 216. Widening first keeps a huge
  // width from wrapping.
  TRY(budget.spend(target.height(), 2 * (uint64_t{target.width()} + 8)));
  const auto row_decoder = context_template.number == 0 ? decode_row<0> : decode_row<1>;
  // The context in which the reference pixel at the current column is black and all else is white:
  // bit 4 in template 0, bit 3 in template 1. Ordinary pixels with these surroundings share its
  // statistics.
  Context& prediction_context = contexts[context_template.number == 0 ? 0x10 : 0x08];
  bool predicts = false;
  for (uint32_t y = 0; y < target.height(); ++y) {
    // The decoded bit switches prediction over rather than setting it: 1, 0, 1 gives on, on, off.
    // It must be read before the row's pixels.
    if (context_template.typical_prediction) predicts ^= decoder.decode(prediction_context);
    row_decoder(target, y, reference, context_template, predicts, decoder, contexts.data());
  }
  return {};
}

}  // namespace tavorine_jbig2::generic_refinement
