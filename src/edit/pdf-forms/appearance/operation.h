#pragma once

#include <cmath>
#include <span>
#include <string>
#include <string_view>

#include "base/support/number_text.h"

namespace tavorine_forms {

// One operation of a content stream, on a line of its own.
inline void append_operation(std::string& out, std::span<const float> operands,
                             std::string_view op) {
  for (const float operand : operands) {
    out += support::format_shortest(std::isfinite(operand) ? operand : 0.0f);
    out += ' ';
  }
  out += op;
  out += '\n';
}

inline void append_operation(std::string& out, std::initializer_list<float> operands,
                             std::string_view op) {
  append_operation(out, std::span(operands.begin(), operands.size()), op);
}

}  // namespace tavorine_forms
