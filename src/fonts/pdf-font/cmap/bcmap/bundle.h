#pragma once

#include <vector>

#include "base/support/bytes.h"
#include "fonts/pdf-font/cmap/bcmap/huffman.h"

namespace pdf_font::cmap::bcmap {

// A collection of binary CMaps, unpacked.
class Bundle {
 public:
  // Throws if the collection is damaged: it is part of the program, never input.
  explicit Bundle(support::Bytes compressed);
  Bundle(const Bundle&) = delete;
  Bundle& operator=(const Bundle&) = delete;

  // The predefined CMaps, unpacked by the first call. Safe to call from any thread.
  static const Bundle& built_in();

  const HuffmanTables& tables() const { return tables_; }
  std::span<const support::Bytes> entries() const { return entries_; }

 private:
  support::ByteVector bytes_;
  HuffmanTables tables_;
  std::vector<support::Bytes> entries_;
};

}  // namespace pdf_font::cmap::bcmap
