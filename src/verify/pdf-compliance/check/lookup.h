// Two small questions that rules about keys and names keep asking.
#pragma once

#include <algorithm>
#include <initializer_list>

#include "verify/pdf-compliance/check/context.h"

namespace pdf_compliance::check {

// Unlike `Dict::contains_key`, false for null and for a reference that leads nowhere.
inline bool has_value(Context& ctx, const Dict& dict, std::string_view key) {
  const auto value = ctx.get(dict, key);
  return value && !value->is_null();
}

inline bool is_one_of(std::string_view name, std::initializer_list<std::string_view> names) {
  return std::find(names.begin(), names.end(), name) != names.end();
}

}  // namespace pdf_compliance::check
