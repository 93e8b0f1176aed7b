#pragma once

#include <string_view>

#include "edit/pdf-manip/model.h"

namespace pdf_manip::text_run {

// A category of resources whose entries are content streams, or lead to one.
struct ContentCategory {
  std::string_view name;
  std::string_view operators[2];  // whose last operand names an entry
  // From an entry to its stream. Empty if the entry is the stream.
  std::string_view path[2];

  bool is_direct() const { return path[0].empty(); }
  Lookup stream_of(Lookup entry) const {
    for (const std::string_view key : path) entry = key.empty() ? entry : entry[key];
    return entry;
  }
};

// Whatever looks for text beyond that which a page shows goes by this table (ISO 32000-1, 7.8.3).
// The glyphs of Type 3 fonts are left alone.
inline constexpr ContentCategory kContentCategories[] = {
    {"XObject", {"Do"}, {}},
    {"Pattern", {"scn", "SCN"}, {}},
    {"ExtGState", {"gs"}, {"SMask", "G"}},
};

}  // namespace pdf_manip::text_run
