#pragma once

#include <optional>
#include <span>

#include "draw/pdf-interpret/function/calculator_program.h"
#include "draw/pdf-interpret/function/clamper.h"

namespace pdf_interpret {

// A calculator function. Its language has no loops, so every evaluation ends.
struct Type4 {
  Clamper clamper;
  CalculatorProgram program;

  // All that the program leaves on the stack, or nothing if an operator fails.
  std::optional<Components> eval(std::span<const float> inputs) const;
};

}  // namespace pdf_interpret
