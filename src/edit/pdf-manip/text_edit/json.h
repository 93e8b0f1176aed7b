// Matches and reports as JSON values. Every string is valid UTF-8.
#pragma once

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "edit/pdf-manip/text_edit/report.h"

namespace pdf_manip::text_edit {

// Destroying one takes no memory, so it is safe when there is none left.
class Json {
 public:
  struct Member;
  using Array = std::vector<Json>;
  using Object = std::vector<std::pair<const char*, Json>>;  // in ascending order of the keys
  using Value = std::variant<std::monostate, bool, uint64_t, double, std::string, Array, Object>;

  Json() = default;  // null
  Json(std::same_as<bool> auto value) : value_(value) {}
  template <std::unsigned_integral T>
    requires(!std::same_as<T, bool>)
  Json(T value) : value_(uint64_t{value}) {}
  Json(std::same_as<double> auto value) : value_(value) {}
  Json(std::convertible_to<std::string> auto value) : value_(std::string(std::move(value))) {}
  Json(std::same_as<Array> auto value) : value_(std::move(value)) {}
  Json(std::initializer_list<Member> members);

  const Value& value() const { return value_; }

 private:
  Value value_;
};

// Of an object that is being made. An initializer list can give the value away.
struct Json::Member {
  const char* key;
  mutable Json value;
};

Json match_to_json(const TextMatch& match);
Json report_to_json(const TextReplacementReport& report);

}  // namespace pdf_manip::text_edit
