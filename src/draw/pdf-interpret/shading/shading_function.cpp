/*
 * Turns the functions of a shading into colours. A ShadingFunction hides whether one function
 * gives the whole colour or several give a component each. A ColorRamp joins it to an interval and
 * a colour space, and either computes a single colour or fills a table through that same
 * computation. Tables are built on first use and kept in state that copies of the ramp share.
 */
#include "draw/pdf-interpret/shading/shading_function.h"

#include <algorithm>
#include <array>
#include <bit>

#include "base/support/log.h"
#include "base/support/once.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_interpret {
namespace {

constexpr size_t kMinSteps = 256;

// Tables have kMinSteps steps times two to the power of their level.
constexpr size_t level_for(size_t steps) {
  // Rounds up to the next table size: 256 steps give 255 / 256 = 0, so level 0; 257 give 1, so
  // level 1 with 512 steps; 65536 give 255, so level 8.
  return std::bit_width((std::clamp(steps, kMinSteps, ColorRamp::kMaxSteps) - 1) / kMinSteps);
}

}  // namespace

std::optional<ShadingFunction> ShadingFunction::create(const pdf_syntax::Object& object,
                                                       size_t num_components,
                                                       const WarningSink& warning_sink) {
  ShadingFunction result;
  const auto add = [&](const pdf_syntax::Object& element) {
    auto function = Function::create(element, warning_sink);
    if (!function) return false;
    result.functions_.push_back(*std::move(function));
    return true;
  };
  const auto* array = object.get_if<pdf_syntax::Array>();
  if (array == nullptr) return add(object) ? std::optional(result) : std::nullopt;

  if (array->count() != num_components) {
    LOG_WARN("function array of shading has wrong size");
    return std::nullopt;
  }
  for (const pdf_syntax::Object& element : array->iter()) {
    // One bad element ends the loop early, and the size check below then rejects the whole array.
    if (!add(element)) break;
  }
  if (result.functions_.size() != num_components) return std::nullopt;
  result.is_per_component_ = true;
  return result;
}

std::optional<Components> ShadingFunction::eval(std::span<const float> inputs) const {
  if (!is_per_component_) return functions_[0].eval(inputs);
  Components color;
  for (const Function& function : functions_) {
    const auto outputs = function.eval(inputs);
    if (!outputs || outputs->empty()) return std::nullopt;
    // Each function sees the same inputs and supplies one component; outputs after its first are
    // ignored.
    color.push_back((*outputs)[0]);
  }
  return color;
}

struct ColorRamp::Shared {
  Shared(ShadingFunction function, Interval domain, ColorSpace color_space)
      : function(std::move(function)), domain(domain), color_space(std::move(color_space)) {}

  ShadingFunction function;
  Interval domain;
  ColorSpace color_space;
  std::array<support::Once<std::vector<Rgba8>>, level_for(kMaxSteps) + 1> tables;
};

ColorRamp::ColorRamp(ShadingFunction function, Interval domain, ColorSpace color_space)
    : shared_(std::make_shared<const Shared>(std::move(function), domain, std::move(color_space))) {
}

Rgba8 ColorRamp::at(float position) const {
  const float input = shared_->domain.at(position);
  const auto color = shared_->function.eval({&input, 1});
  return color ? shared_->color_space.to_rgba8(*color) : Rgba8{};
}

std::span<const Rgba8> ColorRamp::table(size_t steps) const {
  const size_t level = level_for(steps);
  return shared_->tables[level].get_or_init([&] {
    const size_t count = kMinSteps << level;
    std::vector<Rgba8> colors(count + 1);
    for (size_t i = 0; i <= count; ++i) {
      // The count is a power of two no larger than 65536, so the division is exact in float and
      // the last entry is exactly position 1.
      colors[i] = at(static_cast<float>(i) / static_cast<float>(count));
    }
    return colors;
  });
}

}  // namespace pdf_interpret
