#pragma once

#include <memory>

#include "codecs/jbig2/decode/generic_refinement.h"
#include "codecs/jbig2/huffman_table.h"
#include "codecs/jbig2/integer_decoder.h"

namespace tavorine_jbig2 {

// Dictionaries share the symbols that they pass on.
using Symbols = Buffer<std::shared_ptr<const Bitmap>>;

// The kinds of numbers, each with a Huffman table or statistics of its own.
enum class Number : uint8_t {
  // Of text regions; those with a table in the order in which they select it.
  FirstS,
  DeltaS,
  DeltaT,
  RefinedWidth,
  RefinedHeight,
  RefinedX,
  RefinedY,
  RefinedSize,
  InstanceT,
  IsRefined,
  // Of symbol dictionaries, likewise.
  DeltaHeight,
  DeltaWidth,
  BitmapSize,
  InstanceCount,
  ExportRun,
};
inline constexpr size_t kNumberKinds = static_cast<size_t>(Number::ExportRun) + 1;

// A field of a segment's flags that chooses the table for one kind of number.
struct TableSelector {
  static constexpr uint8_t kInvalid = 0;
  static constexpr uint8_t kCustom = 0xFF;

  Number number;
  uint8_t first_bit;
  uint8_t bit_count;
  // For each value of the field the number of a standard table, or one of the above.
  std::array<uint8_t, 4> choices;
};

// Reads the coded data of a text region or symbol dictionary, in either coding. A dictionary and
// the text regions that make up its aggregates read through the same one.
class EntropyDecoder {
 public:
  // Borrows all it is given, here and below. The tables are at first those of an aggregate.
  EntropyDecoder(Bytes data, bool huffman, std::span<Context> refinement_contexts, Budget& budget);

  Result<> select_tables(std::span<const TableSelector> selectors, uint16_t flags,
                         std::span<const HuffmanTable* const> custom_tables);
  // One of these precedes read_symbol.
  void use_symbol_id_table(const HuffmanTable& table) { symbol_id_table_ = &table; }
  Result<> use_symbol_count(uint64_t count);

  Reader& reader() { return reader_; }
  ArithmeticDecoder& arithmetic() { return arithmetic_; }
  Budget& budget() { return budget_; }

  // Nothing stands for the out-of-band value.
  Result<std::optional<int32_t>> read_or_oob(Number number);
  // That value is HuffmanError::UnexpectedOob from a table, and otherwise `arithmetic_oob`.
  Result<int32_t> read(Number number, DecodeError arithmetic_oob = SymbolError::OutOfRange);
  // A number that Huffman coding stores as plain bits.
  Result<int32_t> read_plain(Number number, unsigned bits, DecodeError at_end);
  // The symbol that the next ID names.
  Result<const Bitmap*> read_symbol(const Symbols& symbols);
  Result<Bitmap> read_refinement(uint32_t width, uint32_t height,
                                 const generic_refinement::Reference& reference,
                                 const generic_refinement::Template& context_template);

 private:
  Result<uint32_t> read_symbol_id();

  bool huffman_;
  Budget& budget_;
  std::span<Context> refinement_contexts_;

  Reader reader_;
  std::array<const HuffmanTable*, kNumberKinds> tables_{};
  const HuffmanTable* symbol_id_table_ = nullptr;
  unsigned symbol_id_length_ = 0;

  ArithmeticDecoder arithmetic_;
  std::array<IntegerDecoder, kNumberKinds> integers_;
  std::optional<SymbolIdDecoder> symbol_ids_;
};

}  // namespace tavorine_jbig2
