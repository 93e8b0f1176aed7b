#pragma once

#include "verify/pdf-compliance/check/context.h"

namespace pdf_font::cmap {
class CMap;
}

namespace pdf_compliance::check {

struct ShownCode {
  uint32_t code = 0;
  uint32_t cid = 0;  // in a Type 0 font; 0 also for a code that its CMap does not map

  friend auto operator<=>(const ShownCode&, const ShownCode&) = default;
};

// Splits shown strings into the codes of one font (ISO 32000-1, 9.7.6.2).
class CodeReader {
 public:
  static const CodeReader& of(Context& ctx, const Dict& font);

  // Finds none if the font's CMap cannot be read.
  void read(std::string_view text, support::FunctionRef<void(ShownCode code)> visit) const;

 private:
  CodeReader(Context& ctx, const Dict& font);

  size_t code_length(Bytes text) const;
  uint32_t cid_of(uint32_t code, size_t length) const;

  bool is_composite_;
  // The font's CMap, then those that it builds on through UseCMap.
  std::vector<std::shared_ptr<const pdf_font::cmap::CMap>> cmaps_;
};

}  // namespace pdf_compliance::check
