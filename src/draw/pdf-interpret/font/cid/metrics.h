// The widths of a CIDFont (ISO 32000-1, 9.7.4.3), in thousandths of text space.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

#include "model/pdf-syntax/object/object.h"

namespace pdf_interpret::font {

// A /W or /W2 array, which gives N numbers for a CID. Of two entries for a CID the later holds.
template <size_t N>
class CidTable {
 public:
  using Numbers = std::array<float, N>;

  CidTable() = default;
  // Keeps what comes before the first malformed entry. A list that ends among the numbers of one
  // CID, or runs to the highest CID there is, leaves the table empty.
  explicit CidTable(const pdf_syntax::Array& entries);

  // Null if the CID has no entry.
  const Numbers* find(uint32_t cid) const {
    const auto range = std::ranges::lower_bound(ranges_, cid, {}, &Range::last);
    return range != ranges_.end() && range->first <= cid ? &range->numbers : nullptr;
  }

  size_t memory_size() const { return ranges_.size() * sizeof(Range); }

 private:
  struct Range {
    uint32_t first;
    uint32_t last;
    Numbers numbers;
  };

  bool read_list(uint32_t first, const pdf_syntax::Array& list);
  void resolve_overlaps();

  std::vector<Range> ranges_;  // ascending and disjoint
};

class CidMetrics {
 public:
  struct Vertical {
    float advance;
    // From the origin of the outline to the pen.
    float x;
    float y;
  };

  CidMetrics(const pdf_syntax::Dict& cid_font, bool is_vertical);

  // Nothing for a CID that has only the default.
  std::optional<float> own_width(uint32_t cid) const {
    const auto* numbers = widths_.find(cid);
    return numbers ? std::optional(numbers->front()) : std::nullopt;
  }
  float width(uint32_t cid) const { return own_width(cid).value_or(default_width_); }
  Vertical vertical(uint32_t cid) const;

  size_t memory_size() const { return widths_.memory_size() + vertical_.memory_size(); }

 private:
  CidTable<1> widths_;
  float default_width_;
  CidTable<3> vertical_;
  std::array<float, 2> default_vertical_ = {880, -1000};
};

}  // namespace pdf_interpret::font
