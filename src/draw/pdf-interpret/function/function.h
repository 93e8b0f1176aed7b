#pragma once

#include <memory>
#include <optional>
#include <span>

#include "draw/pdf-interpret/function/components.h"
#include "draw/pdf-interpret/warning.h"

namespace pdf_syntax {
class Object;
}

namespace pdf_interpret {

struct FunctionType;

// A sampled, exponential, stitching or calculator function (ISO 32000-1, 7.10). Copies share one
// immutable value, which any thread may evaluate.
class Function {
 public:
  // Nothing if the object is no usable function dictionary or stream.
  static std::optional<Function> create(const pdf_syntax::Object& object,
                                        const WarningSink& warning_sink = ignore_warning);

  // Nothing where the function is undefined. The number of outputs is whatever the file makes it.
  std::optional<Components> eval(std::span<const float> inputs) const;
  std::optional<Components> eval(float input) const { return eval({&input, 1}); }

 private:
  friend class FunctionBuilder;
  explicit Function(std::shared_ptr<const FunctionType> type) : type_(std::move(type)) {}

  std::shared_ptr<const FunctionType> type_;
};

}  // namespace pdf_interpret
