// The tables that tools/font_tables.py generates. For this component only.
#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

namespace font_data::tables {

// A place in kNamePool. Unlike a pointer it needs no relocation when the module is loaded.
struct PooledName {
  uint32_t offset : 24;
  uint32_t length : 8;  // 0 for a code without a name
};

struct NamedValue {
  PooledName name;
  uint32_t value;
};

#include "generated/font_tables.h"

inline std::string_view text(PooledName name) { return {kNamePool + name.offset, name.length}; }

inline std::optional<std::string_view> name_of(const PooledName (&encoding)[256], uint8_t code) {
  if (encoding[code].length == 0) return std::nullopt;
  return text(encoding[code]);
}

// The table is sorted by name.
inline std::optional<uint32_t> value_of(std::span<const NamedValue> table, std::string_view name) {
  const auto found = std::ranges::lower_bound(
      table, name, {}, [](const NamedValue& entry) { return text(entry.name); });
  if (found == table.end() || text(found->name) != name) return std::nullopt;
  return found->value;
}

}  // namespace font_data::tables
