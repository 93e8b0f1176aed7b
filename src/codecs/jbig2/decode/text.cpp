/*
 * Decodes a text region, or an aggregate symbol, by drawing instances of known symbols along
 * strips. The header parser reads the placement and, for Huffman coding, builds a table of symbol
 * ids. An entropy decoder is then set up to match, and the instance decoder reads strip by strip:
 * a step in T, a first S, then symbols with steps in S between them until an out-of-band value. An
 * instance may be refined into a new bitmap before it is drawn.
 */
#include "codecs/jbig2/decode/text.h"

namespace tavorine_jbig2::text {
namespace {

constexpr uint8_t kInvalid = TableSelector::kInvalid;
constexpr uint8_t kCustom = TableSelector::kCustom;

// As for symbol dictionaries, a row maps a field of the flags to a table: DeltaT has bits 4 and 5,
// where 1 selects table 12. Rows that choose a custom table take the next one given, so their
// order counts.
constexpr TableSelector kSelectors[] = {
    {Number::FirstS, 0, 2, {6, 7, kInvalid, kCustom}},
    {Number::DeltaS, 2, 2, {8, 9, 10, kCustom}},
    {Number::DeltaT, 4, 2, {11, 12, 13, kCustom}},
    {Number::RefinedWidth, 6, 2, {14, 15, kInvalid, kCustom}},
    {Number::RefinedHeight, 8, 2, {14, 15, kInvalid, kCustom}},
    {Number::RefinedX, 10, 2, {14, 15, kInvalid, kCustom}},
    {Number::RefinedY, 12, 2, {14, 15, kInvalid, kCustom}},
    {Number::RefinedSize, 14, 1, {1, kCustom}},
};

// Run codes below this are code lengths. It repeats the last length, and the next two give zeros.
constexpr int32_t kRepeatCode = 32;
// Indexed by run code minus 32. The extra bits are added to the shortest run, giving 3 to 6
// repeats, 3 to 10 zeros and 11 to 138 zeros.
constexpr struct {
  unsigned extra_bits;
  unsigned shortest;
} kRuns[] = {{2, 3}, {3, 3}, {7, 11}};

// The table for the run codes is itself sent as 35 lengths of 4 bits, in the order of the codes.
Result<HuffmanTable> parse_run_code_table(Reader& reader, Budget& budget) {
  std::array<TableLine, kRepeatCode + std::size(kRuns)> lines;
  for (int32_t code = 0; TableLine & line : lines) {
    line.range_low = code++;
    TRY_ASSIGN(line.preflen, reader.read_bits(4, HuffmanError::InvalidCode));
  }
  return HuffmanTable::build(lines, budget);
}

// 7.4.3.1.7
Result<HuffmanTable> parse_symbol_id_table(Reader& reader, size_t symbol_count, Budget& budget) {
  TRY_ASSIGN(const HuffmanTable run_codes, parse_run_code_table(reader, budget));
  TRY_ASSIGN(auto lines, Buffer<TableLine>::create(symbol_count, budget));
  for (size_t id = 0; id < symbol_count;) {
    TRY_ASSIGN(const int32_t code, run_codes.decode_no_oob(reader));
    auto length = static_cast<uint8_t>(code);
    size_t count = 1;
    if (code >= kRepeatCode) {
      // At the first symbol there is no earlier length to repeat.
      if (code == kRepeatCode && id == 0) return fail(HuffmanError::InvalidCode);
      length = code == kRepeatCode ? lines[id - 1].preflen : 0;
      const auto& run = kRuns[code - kRepeatCode];
      TRY_ASSIGN(count, reader.read_bits(run.extra_bits, HuffmanError::InvalidCode));
      // Code 34 with extra bits of 5 gives 5 + 11 = 16 zeros.
      count += run.shortest;
    }
    // A run may end on the last symbol but not go past it. As id is below the symbol count here,
    // the subtraction cannot wrap.
    if (count > symbol_count - id) return fail(HuffmanError::InvalidCode);
    for (; count > 0; --count, ++id) lines[id] = {static_cast<int32_t>(id), length};
  }
  // The lengths may stop in the middle of a byte, and what follows starts on a whole one.
  reader.align();
  return HuffmanTable::build(lines, budget);
}

// The sum is formed in 64 bits and must then fit in 32, so a coordinate fails instead of wrapping.
Result<int32_t> add(int64_t a, int64_t b) {
  if (const auto sum = support::checked_cast<int32_t>(a + b)) return *sum;
  return fail(DecodeError::Overflow);
}

// Walks through the strips and draws while it reads. It keeps the position in S and T between
// instances and holds references to its inputs, which must outlive it.
class InstanceDecoder {
 public:
  InstanceDecoder(EntropyDecoder& decoder, const Symbols& symbols, const Placement& placement,
                  Bitmap& target)
      : decoder_(decoder), symbols_(symbols), placement_(placement), target_(target) {}

  Result<> run() {
    TRY_ASSIGN(const int32_t start, read_strip_delta_t());
    // The first delta is negated, unlike those of the strips. With a log_strip_size of 2, a start
    // of 1 puts T at -4, and a first strip delta of 3 moves it to 8.
    TRY_ASSIGN(strip_t_, add(0, -int64_t{start}));
    while (instances_ < placement_.instance_count) TRY(decode_strip());
    return {};
  }

 private:
  Result<int32_t> read_strip_delta_t() {
    TRY_ASSIGN(const int32_t strips, decoder_.read(Number::DeltaT));
    // Deltas count whole strips. Shifting as unsigned keeps the sign of small negative values: -1
    // with a log size of 2 becomes -4.
    return static_cast<int32_t>(static_cast<uint32_t>(strips) << placement_.log_strip_size);
  }

  Result<> decode_strip() {
    TRY_ASSIGN(const int32_t delta_t, read_strip_delta_t());
    TRY_ASSIGN(strip_t_, add(strip_t_, delta_t));
    TRY_ASSIGN(const int32_t delta_first_s, decoder_.read(Number::FirstS));
    // The first S is relative to the first S of the strip before, not to where that strip ended,
    // hence the two fields.
    TRY_ASSIGN(first_s_, add(first_s_, delta_first_s));
    s_ = first_s_;
    while (true) {
      // A strip has at least one instance, since the end can be signalled only after it.
      TRY(decode_instance());
      // The instance over the limit is drawn before this fails. The last strip needs its
      // out-of-band value too, as the count alone does not end it.
      if (++instances_ > placement_.instance_count) return fail(SymbolError::TooManySymbols);
      TRY_ASSIGN(const auto delta_s, decoder_.read_or_oob(Number::DeltaS));
      if (!delta_s) return {};
      TRY_ASSIGN(s_, add(s_, *delta_s));
      TRY_ASSIGN(s_, add(s_, placement_.delta_s_offset));
    }
  }

  Result<> decode_instance() {
    int32_t t = 0;
    // A strip of size 1 leaves no choice of T, so nothing is coded for it.
    if (placement_.log_strip_size != 0) {
      TRY_ASSIGN(t, decoder_.read_plain(Number::InstanceT, placement_.log_strip_size,
                                        HuffmanError::InvalidCode));
    }
    TRY_ASSIGN(t, add(strip_t_, t));
    TRY_ASSIGN(const Bitmap* symbol, decoder_.read_symbol(symbols_));
    // Without a refinement template the flag below is not in the data, and reading it would upset
    // what follows.
    if (!placement_.refinement) return draw(*symbol, t);
    TRY_ASSIGN(const int32_t is_refined,
               decoder_.read_plain(Number::IsRefined, 1, ParseError::UnexpectedEof));
    if (static_cast<uint8_t>(is_refined) == 0) return draw(*symbol, t);
    TRY_ASSIGN(const Bitmap refined, refine(*symbol));
    return draw(refined, t);
  }

  // 6.4.11
  Result<Bitmap> refine(const Bitmap& symbol) {
    TRY_ASSIGN(const int32_t delta_width, decoder_.read(Number::RefinedWidth));
    TRY_ASSIGN(const int32_t delta_height, decoder_.read(Number::RefinedHeight));
    TRY_ASSIGN(int32_t x, decoder_.read(Number::RefinedX));
    TRY_ASSIGN(int32_t y, decoder_.read(Number::RefinedY));
    TRY_ASSIGN(const int32_t width, add(symbol.width(), delta_width));
    TRY_ASSIGN(const int32_t height, add(symbol.height(), delta_height));
    // Half the growth is added to the offset, rounded down, which roughly centres the symbol in
    // its new size. Growing from 10 to 13 adds 1, and shrinking by 3 adds -2.
    TRY_ASSIGN(x, add(delta_width >> 1, x));
    TRY_ASSIGN(y, add(delta_height >> 1, y));
    // Checked before the sizes become unsigned. A size of zero passes.
    if (width < 0 || height < 0) return fail(RegionError::InvalidDimension);
    return decoder_.read_refinement(width, height, {symbol, x, y}, *placement_.refinement);
  }

  // Whatever the corner, an instance starts at S and leaves S on its last pixel. The corner only
  // decides on which side of T it lies.
  Result<> draw(const Bitmap& instance, int64_t t) {
    using enum ReferenceCorner;
    const ReferenceCorner corner = placement_.corner;
    const bool transposed = placement_.transposed;
    const int64_t along = transposed ? instance.height() : instance.width();
    const int64_t across = transposed ? instance.width() : instance.height();
    // For these corners T is the last row or column instead of the first. An instance 12 high with
    // a bottom corner at T 100 starts at row 89. In transposed strips T is a column, so the right
    // corners are the ones that move.
    if (corner == BottomRight || corner == (transposed ? TopRight : BottomLeft)) t -= across - 1;
    const int64_t s = s_;
    // S advances before drawing, so the start is kept apart. A width of 8 at S 20 leaves 27, and
    // an empty instance steps back by 1.
    TRY_ASSIGN(s_, add(s, along - 1));
    return target_.combine(instance, transposed ? t : s, transposed ? s : t,
                           placement_.combination_operator, decoder_.budget());
  }

  EntropyDecoder& decoder_;
  const Symbols& symbols_;
  const Placement& placement_;
  Bitmap& target_;
  // T where the current strip starts, before the offset of an instance.
  int32_t strip_t_ = 0;
  int32_t first_s_ = 0;
  int32_t s_ = 0;
  // Wider than the announced count, so that counting one past the greatest 32-bit value does not
  // wrap.
  uint64_t instances_ = 0;
};

}  // namespace

// Needs the symbol count because the Huffman id table has one length per symbol. The fields must
// be read in this order, as the optional ones shift those after them.
Result<TextRegionHeader> parse(Reader& reader, size_t symbol_count, Budget& budget) {
  TextRegionHeader header;
  TRY_ASSIGN(header.region, parse_region_segment_info(reader));
  TRY_ASSIGN(const uint32_t flags, reader.read_bits(16));
  const bool huffman = bit_field(flags, 0);
  const bool refines = bit_field(flags, 1);
  Placement& placement = header.placement;
  placement.log_strip_size = bit_field(flags, 2, 2);
  placement.corner = static_cast<ReferenceCorner>(bit_field(flags, 4, 2));
  placement.transposed = bit_field(flags, 6);
  placement.combination_operator = static_cast<CombinationOperator>(bit_field(flags, 7, 2));
  header.default_pixel = bit_field(flags, 9);
  // A signed number of five bits, of which bit 14 weighs -16: low bits of 13 with bit 14 set give
  // -3.
  placement.delta_s_offset =
      static_cast<int8_t>(bit_field(flags, 10, 4) - 16 * bit_field(flags, 14));

  if (huffman) TRY(reader.read_fields(header.huffman_flags));
  if (refines) {
    TRY_ASSIGN(placement.refinement,
               generic_refinement::parse_template(reader, bit_field(flags, 15)));
  }
  TRY(reader.read_fields(placement.instance_count));
  if (huffman) {
    TRY_ASSIGN(header.symbol_id_table, parse_symbol_id_table(reader, symbol_count, budget));
  }
  header.data = reader.tail();
  return header;
}

Result<> decode_into(const TextRegionHeader& header, const Symbols& symbols,
                     std::span<const HuffmanTable* const> custom_tables, Bitmap& target,
                     Budget& budget) {
  const auto& refinement = header.placement.refinement;
  TRY_ASSIGN(auto contexts,
             Buffer<Context>::create(refinement ? refinement->context_count() : 0, budget));
  // The presence of the id table is what marks the region as Huffman coded.
  EntropyDecoder decoder(header.data, header.symbol_id_table.has_value(), contexts, budget);
  if (header.symbol_id_table) {
    TRY(decoder.select_tables(kSelectors, header.huffman_flags, custom_tables));
    decoder.use_symbol_id_table(*header.symbol_id_table);
  } else {
    TRY(decoder.use_symbol_count(symbols.size()));
  }
  return decode_with(decoder, symbols, header.placement, target);
}

// S, T and the instance count start afresh in each call, while the decoder goes on from where it
// stands with its statistics.
Result<> decode_with(EntropyDecoder& decoder, const Symbols& symbols, const Placement& placement,
                     Bitmap& target) {
  return InstanceDecoder(decoder, symbols, placement, target).run();
}

}  // namespace tavorine_jbig2::text
