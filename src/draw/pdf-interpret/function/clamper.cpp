/*
 * Reads the intervals of a function from its dictionary and holds its values to them, answering a
 * wrong number of values with a warning instead of a failure.
 */
#include "draw/pdf-interpret/function/clamper.h"

#include <algorithm>

#include "base/support/log.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_interpret {

std::optional<Intervals> read_intervals(const pdf_syntax::Dict& dict, std::string_view key) {
  const auto array = dict.get<pdf_syntax::Array>(key);
  if (!array) return std::nullopt;
  Intervals intervals;
  for (const auto& [min, max] : array->iter<std::pair<float, float>>()) {
    intervals.push_back({min, max});
  }
  return intervals;
}

std::optional<Clamper> Clamper::create(const pdf_syntax::Dict& dict) {
  auto domain = read_intervals(dict, "Domain");
  if (!domain) return std::nullopt;
  // A missing Range is kept as no value, which `clamp_output` takes to mean no limits.
  return Clamper{*std::move(domain), read_intervals(dict, "Range")};
}

void Clamper::check_input_count(size_t count) const {
  if (count != domain.size()) {
    LOG_WARN("the domain of the function didn't match the input arguments");
  }
}

void Clamper::clamp_output(std::span<float> values) const {
  if (!range) return;
  const std::span<const Interval> limits = *range;
  if (values.size() != limits.size()) {
    LOG_WARN("the range of the function didn't match the output arguments");
  }
  // Stops at the shorter of the two: with three outputs and two limits, the third output is left
  // alone.
  for (size_t i = 0; i < std::min(values.size(), limits.size()); ++i) {
    values[i] = limits[i].clamp(values[i]);
  }
}

}  // namespace pdf_interpret
