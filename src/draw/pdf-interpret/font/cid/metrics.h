// The widths of a CIDFont (ISO 32000-1, 9.7.4.3), in thousandths of text space.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "fonts/pdf-font/cmap/range_map.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_interpret::font {

// N numbers for each CID that a /W or /W2 array lists.
template <size_t N>
using CidTable = pdf_font::cmap::RangeMap<std::array<float, N>>;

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
    const auto entry = widths_.find(cid);
    return entry ? std::optional(entry->value[0]) : std::nullopt;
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
