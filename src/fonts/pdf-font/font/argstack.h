#pragma once

#include <array>
#include <span>
#include <string>

#include "base/support/number_text.h"
#include "fonts/pdf-font/font/outline.h"

namespace pdf_font::font {

// The operands of a charstring or a DICT entry.
template <typename Number>
class ArgumentsStack {
 public:
  static constexpr size_t kCapacity = 48;

  size_t size() const { return size_; }
  bool empty() const { return size_ == 0; }
  std::span<const Number> values() const { return {slots_.data(), size_}; }
  // Bottom first. A slot above the top keeps its last value, at first 0.
  std::span<const Number> slots() const { return slots_; }
  Number operator[](size_t slot) const { return slots_[slot]; }

  Result<> push(Number value) {
    if (size_ == kCapacity) return fail(OutlineError::StackFull);
    slots_[size_++] = value;
    return {};
  }
  // An empty stack gives 0.
  Number pop() { return empty() ? Number{0} : slots_[--size_]; }
  void clear() { size_ = 0; }

  // Replaces the top two by their quotient, which may be infinite or NaN.
  Result<> divide() {
    const Number divisor = pop();
    return push(pop() / divisor);
  }

  // "[1.0, -20.5]"
  std::string dump() const {
    std::string text = "[";
    for (const Number value : values()) {
      if (text.size() > 1) text += ", ";
      text += support::format_real(value);
    }
    return text + "]";
  }

 private:
  std::array<Number, kCapacity> slots_{};
  size_t size_ = 0;
};

}  // namespace pdf_font::font
