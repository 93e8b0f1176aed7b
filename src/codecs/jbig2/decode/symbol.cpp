/*
 * Decodes a symbol dictionary: new bitmaps are appended to the input symbols, and runs of the
 * joint list are then exported. Symbols come in classes of one height, with widths coded as
 * differences. A bitmap is coded by itself, built from earlier symbols, or cut from a bitmap
 * shared by its class. The export runs follow the symbols in the same stream, so the steps cannot
 * change places. Contexts may come from an earlier dictionary and be kept for a later one.
 */
#include "codecs/jbig2/decode/symbol.h"

#include "codecs/jbig2/decode/text.h"

namespace tavorine_jbig2::symbol {
namespace {

constexpr uint8_t kInvalid = TableSelector::kInvalid;
constexpr uint8_t kCustom = TableSelector::kCustom;

// A row holds the number, the first bit and the width of its field in the flags, and the table for
// each field value. Bits 2 and 3 equal to 1 choose table 5 for DeltaHeight. The order of rows
// matters, because custom tables are handed out in that order.
constexpr TableSelector kSelectors[] = {
    {Number::DeltaHeight, 2, 2, {4, 5, kInvalid, kCustom}},
    {Number::DeltaWidth, 4, 2, {2, 3, kInvalid, kCustom}},
    {Number::BitmapSize, 6, 1, {1, kCustom}},
    {Number::InstanceCount, 7, 1, {1, kCustom}},
};

// The sum is made in 64 bits, so a result below zero or above 32 bits is caught: 10 with a delta
// of -12 fails.
Result<> grow(uint32_t& size, int64_t delta) {
  const auto sum = support::checked_cast<uint32_t>(size + delta);
  if (!sum) return fail(RegionError::InvalidDimension);
  size = *sum;
  return {};
}

// At least `count` contexts: fresh ones, or a copy of those given.
Result<Buffer<Context>> start_contexts(size_t count, const Buffer<Context>* reused,
                                       Budget& budget) {
  if (reused == nullptr) return Buffer<Context>::create(count, budget);
  // The earlier dictionary may have used a smaller template, whose contexts would not cover this
  // one.
  if (reused->size() < count) return fail(SymbolError::Invalid);
  // The given contexts stay as they are, so that another dictionary can start from them too.
  TRY_ASSIGN(auto copy, Buffer<Context>::create(reused->size(), budget));
  std::ranges::copy(*reused, copy.begin());
  return copy;
}

// Appends a dictionary's new symbols to its input symbols.
class SymbolDecoder {
 public:
  SymbolDecoder(const SymbolDictionaryHeader& header, EntropyDecoder& decoder,
                std::span<Context> generic_contexts, Symbols& symbols)
      : header_(header),
        decoder_(decoder),
        budget_(decoder.budget()),
        generic_contexts_(generic_contexts),
        symbols_(symbols) {}

  Result<> run() {
    // The length of symbol ids depends on the final number of symbols, not on those decoded so
    // far. With 3 inputs and 5 new ones, ids have 3 bits from the start.
    if (header_.refines) TRY(decoder_.use_symbol_count(symbols_.size() + header_.new_count));
    while (decoded_count_ < header_.new_count) TRY(decode_height_class());
    return {};
  }

 private:
  // The height carries over from class to class, while the width starts again from 0. A class
  // lasts until an out-of-band width.
  Result<> decode_height_class() {
    TRY_ASSIGN(const auto delta_height, decoder_.read_or_oob(Number::DeltaHeight));
    if (!delta_height) return fail(SymbolError::OutOfRange);
    TRY(grow(height_, *delta_height));

    // Huffman coding without refinement gives the widths first and one bitmap for the whole class
    // after them.
    const bool is_collective = header_.huffman && !header_.refines;
    Buffer<uint32_t> widths(budget_);
    uint32_t width = 0;
    uint32_t total_width = 0;
    while (true) {
      TRY_ASSIGN(const auto delta_width, decoder_.read_or_oob(Number::DeltaWidth));
      if (!delta_width) break;
      // Compares the count before this symbol: if 5 are announced, the sixth width fails.
      if (decoded_count_++ == header_.new_count) return fail(SymbolError::TooManySymbols);
      TRY(grow(width, *delta_width));
      // Also done for symbols coded one by one. For a collective bitmap, it ensures that the
      // offsets below fit in 32 bits.
      TRY(grow(total_width, width));
      if (is_collective) {
        TRY(widths.push_back(width));
      } else {
        TRY(append(header_.refines ? decode_from_others(width) : decode_generic(width)));
      }
    }
    if (!is_collective) return {};

    // Must wait for the end of the class, as the sum of the widths is the width of this bitmap.
    TRY_ASSIGN(const Bitmap collective, decode_collective_bitmap(total_width));
    for (uint32_t x = 0; const uint32_t symbol_width : widths) {
      TRY(append(collective.cut(x, symbol_width, budget_)));
      x += symbol_width;
    }
    return {};
  }

  // Takes a result, so that callers can pass on a decoding call directly, error included. Shared
  // ownership lets dictionaries hold the same bitmap without copying its pixels.
  Result<> append(Result<Bitmap> symbol) {
    if (!symbol) return fail(symbol.error());
    return symbols_.push_back(std::make_shared<const Bitmap>(*std::move(symbol)));
  }

  // The contexts are shared by the symbols of the dictionary, so what one teaches them helps the
  // next.
  Result<Bitmap> decode_generic(uint32_t width) {
    TRY_ASSIGN(Bitmap bitmap, Bitmap::create(width, height_, budget_));
    TRY(generic::decode_bitmap_arithmetic_coding(
        bitmap, header_.generic_template, decoder_.arithmetic(), generic_contexts_, budget_));
    return bitmap;
  }

  // 6.5.8.2
  Result<Bitmap> decode_from_others(uint32_t width) {
    TRY_ASSIGN(const auto count, decoder_.read_or_oob(Number::InstanceCount));
    if (!count) return fail(SymbolError::UnexpectedOob);
    if (*count <= 0) return fail(SymbolError::Invalid);
    // A single instance has a shorter form, with just an id and an offset and no strips.
    if (*count == 1) return decode_refinement_bitmap(width);
    TRY_ASSIGN(Bitmap aggregate, Bitmap::create(width, height_, budget_));
    // The remaining fields keep their defaults: strips of size 1, top left corner, Or.
    const text::Placement placement{static_cast<uint32_t>(*count), header_.refinement_template};
    TRY(text::decode_with(decoder_, symbols_, placement, aggregate));
    return aggregate;
  }

  // The id may name an input symbol or one decoded earlier here. The result takes its size from
  // the class, not from the reference.
  Result<Bitmap> decode_refinement_bitmap(uint32_t width) {
    TRY_ASSIGN(const Bitmap* reference, decoder_.read_symbol(symbols_));
    TRY_ASSIGN(const int32_t x, decoder_.read(Number::RefinedX, SymbolError::UnexpectedOob));
    TRY_ASSIGN(const int32_t y, decoder_.read(Number::RefinedY, SymbolError::UnexpectedOob));
    return decoder_.read_refinement(width, height_, {*reference, x, y},
                                    header_.refinement_template);
  }

  // The symbols of a class side by side (6.5.9). A size of 0 means that they are not compressed.
  Result<Bitmap> decode_collective_bitmap(uint32_t width) {
    TRY_ASSIGN(const int32_t size, decoder_.read(Number::BitmapSize));
    // Uncompressed rows fill whole bytes: 20 pixels by 10 rows take 3 * 10 = 30 bytes.
    const uint64_t plain_size = uint64_t{support::ceil_div(width, 8)} * height_;
    TRY_ASSIGN(const Bytes data,
               decoder_.reader().read_bytes(size == 0 ? plain_size : static_cast<uint32_t>(size)));
    TRY_ASSIGN(Bitmap bitmap, Bitmap::create(width, height_, budget_));
    if (size == 0) {
      // One copy does for all rows, which relies on the bitmap storing them without gaps, in the
      // same packing as the data.
      std::ranges::copy(data, bitmap.row(0));
      // At a width of 20, the last 4 bits of a row come from the data but are not pixels.
      bitmap.clear_padding();
    } else {
      TRY(generic::decode_bitmap_mmr(bitmap, data, budget_));
    }
    return bitmap;
  }

  const SymbolDictionaryHeader& header_;
  EntropyDecoder& decoder_;
  Budget& budget_;
  std::span<Context> generic_contexts_;
  Symbols& symbols_;
  // Height of the current class, the sum of the deltas so far.
  uint32_t height_ = 0;
  // Counts widths read, so in a collective class it runs ahead of the symbols appended.
  uint32_t decoded_count_ = 0;
};

// Runs of symbols are dropped and exported in turn (6.5.10).
Result<Symbols> export_symbols(EntropyDecoder& decoder, Symbols symbols) {
  Symbols exported(decoder.budget());
  bool exporting = false;
  // The first run is dropped. For 5 symbols, runs of 2 and 3 drop symbols 0 and 1 and export 2 to
  // 4. A run of 0 just switches sides.
  for (size_t index = 0; index < symbols.size(); exporting = !exporting) {
    TRY_ASSIGN(const int32_t run, decoder.read(Number::ExportRun, HuffmanError::UnexpectedOob));
    if (run < 0) return fail(HuffmanError::InvalidCode);
    const size_t end = index + run;
    if (end > symbols.size()) return fail(SymbolError::OutOfRange);
    // Moving is fine because the index never goes back. For a dropped run the loop does nothing,
    // and the line after it jumps to the end.
    for (; exporting && index < end; ++index) TRY(exported.push_back(std::move(symbols[index])));
    index = end;
  }
  return exported;
}

}  // namespace

Result<SymbolDictionaryHeader> parse(Reader& reader) {
  SymbolDictionaryHeader header;
  TRY(reader.read_fields(header.flags));
  header.huffman = bit_field(header.flags, 0);
  header.refines = bit_field(header.flags, 1);
  header.context_used = bit_field(header.flags, 8);
  header.context_retained = bit_field(header.flags, 9);
  header.generic_template.number = bit_field(header.flags, 10, 2);
  header.refinement_template.number = bit_field(header.flags, 12);
  // The adaptive pixels of the generic template come before those of the refinement template, and
  // the counts follow both.
  if (!header.huffman) {
    TRY_ASSIGN(header.generic_template,
               generic::parse_adaptive_template_pixels(reader, header.generic_template.number));
  }
  if (header.refines) {
    TRY_ASSIGN(header.refinement_template,
               generic_refinement::parse_template(reader, header.refinement_template.number));
  }
  TRY(reader.read_fields(header.exported_count, header.new_count));
  header.data = reader.tail();
  return header;
}

Result<SymbolDictionary> decode(const SymbolDictionaryHeader& header, Symbols input_symbols,
                                std::span<const HuffmanTable* const> custom_tables,
                                const RetainedContexts* retained, Budget& budget) {
  const bool reuses = header.context_used;
  if (reuses && retained == nullptr) return fail(SymbolError::Invalid);
  TRY_ASSIGN(auto generic_contexts, start_contexts(header.generic_template.context_count(),
                                                   reuses ? &retained->generic : nullptr, budget));
  TRY_ASSIGN(auto refinement_contexts,
             start_contexts(header.refinement_template.context_count(),
                            reuses ? &retained->refinement : nullptr, budget));
  EntropyDecoder decoder(header.data, header.huffman, refinement_contexts, budget);
  TRY(decoder.select_tables(kSelectors, header.flags, custom_tables));

  // The inputs stay at the front, so ids and export runs count them before the new symbols.
  Symbols symbols = std::move(input_symbols);
  TRY(SymbolDecoder(header, decoder, generic_contexts, symbols).run());
  TRY_ASSIGN(Symbols exported, export_symbols(decoder, std::move(symbols)));
  if (exported.size() != header.exported_count) return fail(SymbolError::NoSymbols);

  SymbolDictionary dictionary{std::move(exported)};
  // The decoders worked on spans of these buffers, so they are moved out after the last read.
  if (header.context_retained) {
    dictionary.retained =
        RetainedContexts{std::move(generic_contexts), std::move(refinement_contexts)};
  }
  return dictionary;
}

}  // namespace tavorine_jbig2::symbol
