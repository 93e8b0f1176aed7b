// Numbers and booleans, and the reading of C++'s arithmetic types.
#pragma once

#include <type_traits>

#include "base/support/checked.h"
#include "model/pdf-syntax/reader.h"

namespace pdf_syntax {

template <typename T>
concept Numeric = std::is_arithmetic_v<T> && !std::same_as<T, bool>;

// An integer or a real, as it was written.
class Number {
 public:
  constexpr Number() = default;
  static constexpr Number integer(int64_t value) { return Number(value); }
  static constexpr Number real(double value) { return Number(value); }

  // Lenient, as real files demand: a lone "-" or "." is 0, "--5" is -5 and "12-34" is 12. There are
  // no exponents. An integer beyond 64 bits becomes a real. A failure leaves the reader where it
  // was.
  static std::optional<Number> read(Reader& reader);
  static std::optional<Number> read(Reader& reader, const ReaderContext&) { return read(reader); }

  constexpr bool is_integer() const { return !is_real_; }
  constexpr bool is_real() const { return is_real_; }

  // A real is truncated toward zero, and saturates.
  int64_t as_i64() const { return is_real_ ? truncate(real_) : integer_; }
  constexpr double as_f64() const { return is_real_ ? real_ : static_cast<double>(integer_); }
  constexpr float as_f32() const { return static_cast<float>(as_f64()); }

  // Nothing if T is an integer type that cannot hold `as_i64`.
  template <Numeric T>
  std::optional<T> as() const {
    if constexpr (std::floating_point<T>) {
      return static_cast<T>(as_f64());
    } else {
      return support::checked_cast<T>(as_i64());
    }
  }

  // An integer never equals a real.
  friend constexpr bool operator==(Number a, Number b) {
    return a.is_real_ == b.is_real_ && (a.is_real_ ? a.real_ == b.real_ : a.integer_ == b.integer_);
  }

 private:
  constexpr explicit Number(int64_t value) : integer_(value) {}
  constexpr explicit Number(double value) : real_(value), is_real_(true) {}

  static int64_t truncate(double value);

  union {
    int64_t integer_ = 0;
    double real_;
  };
  bool is_real_ = false;
};

template <Numeric T>
struct Readable<T> {
  static std::optional<T> read(Reader& reader, const ReaderContext&) {
    const auto number = Number::read(reader);
    return number ? number->as<T>() : std::nullopt;
  }
};

template <>
struct Readable<bool> {
  static std::optional<bool> read(Reader& reader, const ReaderContext&) {
    if (reader.forward_tag("true")) return true;
    if (reader.forward_tag("false")) return false;
    return std::nullopt;
  }
};

}  // namespace pdf_syntax
