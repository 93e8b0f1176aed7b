#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "draw/pdf-interpret/function/components.h"

namespace pdf_syntax {
class Dict;
}

namespace pdf_interpret {

// An array of numbers, taken two at a time.
std::optional<Intervals> read_intervals(const pdf_syntax::Dict& dict, std::string_view key);

// The Domain and Range of a function. Values for which they have no interval stay as they are.
struct Clamper {
  // Nothing without a Domain.
  static std::optional<Clamper> create(const pdf_syntax::Dict& dict);

  Intervals domain;
  std::optional<Intervals> range;

  void check_input_count(size_t count) const;
  float clamp_input(size_t index, float value) const {
    return index < domain.size() ? domain[index].clamp(value) : value;
  }
  void clamp_output(std::span<float> values) const;
};

}  // namespace pdf_interpret
