#pragma once

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "draw/pdf-interpret/color/color_space.h"
#include "draw/pdf-interpret/function/function.h"

namespace pdf_interpret {

// The Function entry of a shading: one function for the whole colour, or one for each component.
class ShadingFunction {
 public:
  static std::optional<ShadingFunction> create(const pdf_syntax::Object& object,
                                               size_t num_components,
                                               const WarningSink& warning_sink);

  std::optional<Components> eval(std::span<const float> inputs) const;

 private:
  std::vector<Function> functions_;
  bool is_per_component_ = false;
};

// The colours that a function of one variable takes over an interval. Copies share their tables;
// safe to call from any thread.
class ColorRamp {
 public:
  static constexpr size_t kMaxSteps = 65536;

  ColorRamp(ShadingFunction function, Interval domain, ColorSpace color_space);

  // The colour at `position`, from 0 to 1: opaque, or all zero where the function has no result.
  Rgba8 at(float position) const;

  // The colours at evenly spaced positions from 0 to 1, both included, with at least `steps`
  // steps between them (up to kMaxSteps). The table lives as long as the ramp.
  std::span<const Rgba8> table(size_t steps) const;

 private:
  struct Shared;
  std::shared_ptr<const Shared> shared_;
};

}  // namespace pdf_interpret
