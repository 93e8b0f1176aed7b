// Symbol dictionaries (ITU-T T.88, 6.5 and 7.4.2).
#pragma once

#include "codecs/jbig2/decode/generic.h"
#include "codecs/jbig2/entropy_decoder.h"

namespace tavorine_jbig2::symbol {

struct SymbolDictionaryHeader {
  bool huffman = false;
  // Includes the selection of tables.
  uint16_t flags = 0;
  // Symbols are refinements or aggregates of others.
  bool refines = false;
  bool context_used = false;
  bool context_retained = false;
  generic::Template generic_template;
  generic_refinement::Template refinement_template;
  uint32_t exported_count = 0;
  uint32_t new_count = 0;
  Bytes data;
};

// The statistics of bitmap coding, from which a later dictionary may start.
struct RetainedContexts {
  Buffer<Context> generic;
  Buffer<Context> refinement;
};

struct SymbolDictionary {
  Symbols exported;
  std::optional<RetainedContexts> retained;
};

Result<SymbolDictionaryHeader> parse(Reader& reader);

// `retained` may be null.
Result<SymbolDictionary> decode(const SymbolDictionaryHeader& header, Symbols input_symbols,
                                std::span<const HuffmanTable* const> custom_tables,
                                const RetainedContexts* retained, Budget& budget);

}  // namespace tavorine_jbig2::symbol
