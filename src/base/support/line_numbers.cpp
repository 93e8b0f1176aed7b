#include "base/support/line_numbers.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <unordered_map>

#include "base/support/number_text.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/work.h"

namespace support {
namespace {

struct Number {
  std::string_view text;         // with the blanks after it
  bool follows_sentence;         // or so it seems
  size_t place;                  // in its row, from 1
  std::optional<size_t> before;  // in its row, as an index
};

// The number that a line starts with and the blanks after it.
std::string_view leading_number(std::string_view line) {
  const std::string_view digits = line.substr(0, line.find_first_not_of("0123456789"));
  const std::string_view rest = trim_start(line.substr(digits.size()));
  const bool is_number = rest.empty() || digits.size() + rest.size() < line.size();
  return is_number ? line.substr(0, line.size() - rest.size()) : "";
}

// Whether the line is long enough for a sentence to go on in the next one.
bool is_full(std::string_view line) {
  constexpr size_t kFewestLetters = 30;
  size_t letters = 0;
  while (!line.empty() && letters < kFewestLetters) letters += is_alphabetic(pop_code_point(line));
  return letters == kFewestLetters;
}

}  // namespace

std::vector<std::string_view> line_numbers(std::string_view text) {
  constexpr size_t kFewestNumbers = 20;
  std::vector<Number> numbers;
  std::unordered_map<uint32_t, size_t> latest;  // among the numbers, by value
  for (std::string_view line_before; !text.empty();) {
    const size_t end = std::min(text.find('\n'), text.size());
    const std::string_view line = trim_start(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
    const std::string_view number = leading_number(line);
    if (const auto value = parse_integer<uint32_t>(trim_end(number))) {
      const auto known = latest.find(*value - 1);
      const auto before = known == latest.end() ? std::nullopt : std::optional(known->second);
      latest[*value] = numbers.size();
      spend_on_growth(numbers);
      numbers.push_back(
          {number, is_full(line_before), before ? numbers[*before].place + 1 : 1, before});
    }
    line_before = line.substr(number.size());
  }
  if (numbers.size() < kFewestNumbers) return {};

  const auto last = std::ranges::max_element(numbers, {}, &Number::place);
  std::vector<std::string_view> found;
  for (std::optional<size_t> i = last - numbers.begin(); i; i = numbers[*i].before) {
    if (numbers[*i].follows_sentence) found.push_back(numbers[*i].text);
  }
  if (found.size() < kFewestNumbers) return {};
  std::ranges::reverse(found);
  return found;
}

}  // namespace support
