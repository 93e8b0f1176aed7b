/*
 * Gives the segment decoders one way to read numbers, symbol ids and refinement bitmaps, whether
 * the data is Huffman or arithmetic coded. The constructor sets the mode and the fixed tables.
 * Before reading, callers select the other Huffman tables and tell how symbol ids are coded. Reads
 * of numbers and ids are charged to the budget, which bounds loops driven by the data.
 */
#include "codecs/jbig2/entropy_decoder.h"

namespace tavorine_jbig2 {
namespace {

// The work of decoding a number and acting on it.
constexpr uint64_t kNumberCost = 32;

// The tables that a symbol dictionary does not choose (ITU-T T.88, Table 17 and 6.5.10).
constexpr std::pair<Number, unsigned> kFixedTables[] = {
    {Number::FirstS, 6},        {Number::DeltaS, 8},         {Number::DeltaT, 11},
    {Number::RefinedWidth, 15}, {Number::RefinedHeight, 15}, {Number::RefinedX, 15},
    {Number::RefinedY, 15},     {Number::RefinedSize, 1},    {Number::ExportRun, 1}};

constexpr size_t index_of(Number number) { return static_cast<size_t>(number); }

}  // namespace

// Both readers start on the same data, and the mode decides which is used. In Huffman mode the
// arithmetic decoder is replaced before each refinement.
EntropyDecoder::EntropyDecoder(Bytes data, bool huffman, std::span<Context> refinement_contexts,
                               Budget& budget)
    : huffman_(huffman),
      budget_(budget),
      refinement_contexts_(refinement_contexts),
      reader_(data),
      arithmetic_(data) {
  // A text region overrides these by its own selection, apart from ExportRun, which it does not
  // use.
  for (const auto& [number, table] : kFixedTables) {
    tables_[index_of(number)] = &standard_table(table);
  }
}

Result<> EntropyDecoder::select_tables(std::span<const TableSelector> selectors, uint16_t flags,
                                       std::span<const HuffmanTable* const> custom_tables) {
  auto custom = custom_tables.begin();
  for (const TableSelector& selector : selectors) {
    const uint8_t choice =
        selector.choices[bit_field(flags, selector.first_bit, selector.bit_count)];
    if (choice == TableSelector::kInvalid) return fail(HuffmanError::InvalidSelection);
    const bool is_custom = choice == TableSelector::kCustom;
    if (is_custom && custom == custom_tables.end()) return fail(HuffmanError::MissingTables);
    // Custom tables are used up in the order of the selectors that ask for one, whatever the
    // number.
    tables_[index_of(selector.number)] = is_custom ? *custom++ : &standard_table(choice);
  }
  return {};
}

Result<> EntropyDecoder::use_symbol_count(uint64_t count) {
  // The bits needed for the largest id: 5 symbols give bit_width(4) = 3, and one symbol gives 0.
  const auto length = static_cast<unsigned>(count == 0 ? 0 : std::bit_width(count - 1));
  if (huffman_) {
    // With Huffman coding an id takes at least one bit, even if there is a single symbol.
    symbol_id_length_ = std::max(length, 1U);
  } else {
    TRY_ASSIGN(symbol_ids_, SymbolIdDecoder::create(length, budget_));
  }
  return {};
}

Result<std::optional<int32_t>> EntropyDecoder::read_or_oob(Number number) {
  TRY(budget_.spend(kNumberCost));
  // The number picks the table here and the statistics below, so kinds of numbers do not disturb
  // each other.
  if (huffman_) return tables_[index_of(number)]->decode(reader_);
  return integers_[index_of(number)].decode(arithmetic_);
}

Result<int32_t> EntropyDecoder::read(Number number, DecodeError arithmetic_oob) {
  TRY_ASSIGN(const auto value, read_or_oob(number));
  // The caller chooses the error for arithmetic coding alone.
  if (!value) return fail(huffman_ ? HuffmanError::UnexpectedOob : arithmetic_oob);
  return *value;
}

// Huffman data has these as raw bits, arithmetic data as an ordinary coded number. The width and
// the error at the end matter just for the former.
Result<int32_t> EntropyDecoder::read_plain(Number number, unsigned bits, DecodeError at_end) {
  if (huffman_) return reader_.read_bits(bits, at_end);
  return read(number);
}

Result<uint32_t> EntropyDecoder::read_symbol_id() {
  TRY(budget_.spend(kNumberCost));
  // Arithmetic ids need an earlier call of use_symbol_count, which creates their decoder.
  if (!huffman_) return symbol_ids_->decode(arithmetic_);
  if (symbol_id_table_ != nullptr) return symbol_id_table_->decode_no_oob(reader_);
  return reader_.read_bits(symbol_id_length_);
}

// The pointer is borrowed from the list and is valid while the symbol is owned there or elsewhere.
Result<const Bitmap*> EntropyDecoder::read_symbol(const Symbols& symbols) {
  TRY_ASSIGN(const uint32_t id, read_symbol_id());
  if (id >= symbols.size()) return fail(SymbolError::OutOfRange);
  return symbols[id].get();
}

Result<Bitmap> EntropyDecoder::read_refinement(
    uint32_t width, uint32_t height, const generic_refinement::Reference& reference,
    const generic_refinement::Template& context_template) {
  if (huffman_) {
    // Each bitmap has coded data of its own, but the statistics last for the segment (7.4.3.2).
    TRY_ASSIGN(const int32_t size, read(Number::RefinedSize));
    // Taking the bytes through the reader leaves it at the next Huffman code, however many of them
    // the arithmetic decoder needs.
    TRY_ASSIGN(const Bytes data, reader_.read_bytes(static_cast<uint32_t>(size)));
    arithmetic_ = ArithmeticDecoder(data);
  }
  TRY_ASSIGN(Bitmap bitmap, Bitmap::create(width, height, budget_));
  TRY(generic_refinement::decode_bitmap(bitmap, reference, context_template, arithmetic_,
                                        refinement_contexts_, budget_));
  return bitmap;
}

}  // namespace tavorine_jbig2
