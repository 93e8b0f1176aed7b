#pragma once

#include "fonts/pdf-font/cmap/range_map.h"
#include "verify/pdf-compliance/check/context.h"

namespace pdf_compliance::check {

// A ToUnicode CMap exactly as it is written: invalid text is kept, and a damaged section costs only
// its own remaining entries. Ranges are never expanded.
class UnicodeMap {
 public:
  explicit UnicodeMap(std::string_view text);

  bool covers(uint32_t code) const { return by_code_.find(code).has_value(); }
  // In UTF-16, and empty for a code that is not covered.
  std::u16string text_of(uint32_t code) const;
  // The first of `units` that any code maps to, in the order of the entries.
  std::optional<char16_t> find_any(std::u16string_view units) const;
  size_t memory_size() const;

 private:
  // The codes after the first count the last unit up, `extent` times.
  struct Destination {
    std::u16string units;
    uint32_t extent;
  };

  void read_section(std::string_view text, bool has_ranges);
  void add(uint32_t first, uint32_t last, std::string bytes);

  std::vector<Destination> destinations_;
  pdf_font::cmap::RangeMap<size_t> by_code_;
};

// Read once while memory allows. Null unless the font has a ToUnicode stream that decodes.
std::shared_ptr<const UnicodeMap> unicode_map_of(Context& ctx, const Dict& font);

}  // namespace pdf_compliance::check
