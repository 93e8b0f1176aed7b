#pragma once

#include <compare>
#include <optional>
#include <string>
#include <variant>

namespace formcalc_interpreter {

// A number, a text or null. Each can stand in for the others: no conversion fails.
class Value {
 public:
  Value() = default;  // null
  Value(double number) : value_(number) {}
  // A number that keeps its spelling, such as "10.00".
  Value(double number, std::string_view spelling) : value_(Spelt{number, std::string(spelling)}) {}
  Value(std::string text) : value_(std::move(text)) {}
  Value(std::string_view text) : value_(std::string(text)) {}
  // There are no truth values, only 1 and 0.
  static Value truth(bool holds) { return holds ? 1.0 : 0.0; }

  bool is_null() const { return std::holds_alternative<std::monostate>(value_); }
  const double* as_number() const {
    const auto* spelt = std::get_if<Spelt>(&value_);
    return spelt != nullptr ? &spelt->number : std::get_if<double>(&value_);
  }
  const std::string* as_string() const { return std::get_if<std::string>(&value_); }

  // The number, or the one that the text spells between white space.
  std::optional<double> read_number() const;
  double to_number() const { return read_number().value_or(0); }
  // Null is empty. A number has up to 15 digits, or all those of a whole one, and never an
  // exponent.
  std::string to_string_val() const;
  bool is_true() const { return to_number() != 0; }
  // Neither null nor blank.
  bool has_value() const;

  // Null has an order only with null, two texts compare as bytes, and any other pair as numbers,
  // digit by digit if both are spelt with more digits than a double holds.
  friend std::partial_ordering operator<=>(const Value& a, const Value& b);
  friend bool operator==(const Value& a, const Value& b) { return std::is_eq(a <=> b); }

 private:
  struct Spelt {
    double number;
    std::string text;
  };

  // Empty if the value was computed.
  std::string_view spelling() const;

  std::variant<std::monostate, double, Spelt, std::string> value_;
};

}  // namespace formcalc_interpreter
