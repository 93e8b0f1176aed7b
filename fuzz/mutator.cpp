// Linked into every fuzzer. Most of what they read is text, where changing bytes at random seldom
// turns a number into one that hurts: half of all mutations therefore replace whole numbers.

#include <algorithm>
#include <cstdint>
#include <random>
#include <string>
#include <string_view>
#include <vector>

extern "C" size_t LLVMFuzzerMutate(uint8_t* data, size_t size, size_t max_size);

namespace {

constexpr std::string_view kExtremes[] = {"0",
                                          "-1",
                                          "255",
                                          "256",
                                          "32768",
                                          "65535",
                                          "65536",
                                          "999999",
                                          "-999999",
                                          "16777217",
                                          "2147483647",
                                          "-2147483648",
                                          "4294967295",
                                          "4294967296",
                                          "9223372036854775807",
                                          "-9223372036854775808",
                                          "0.001",
                                          "0.0000001",
                                          "0.00000000000000000000000000000000000001",
                                          "300000000000000000000000000000000000000",
                                          "-9999999999999999999999999999999999999999"};

// The numbers that start a token, apart from those of cross-reference entries.
std::vector<std::string_view> numbers_in(std::string_view text) {
  std::vector<std::string_view> numbers;
  for (size_t at = 1; at < text.size(); ++at) {
    if (std::string_view(" \r\n[(\",").find(text[at - 1]) == std::string_view::npos) continue;
    const std::string_view token = text.substr(at, text.find_first_not_of("-.0123456789", at) - at);
    if (!token.empty() && !token.starts_with("00")) numbers.push_back(token);
  }
  return numbers;
}

}  // namespace

extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* data, size_t size, size_t max_size,
                                          unsigned seed) {
  std::minstd_rand random(seed);
  if (random() % 2 == 0) return LLVMFuzzerMutate(data, size, max_size);
  std::string text(data, data + size);
  const std::vector<std::string_view> numbers = numbers_in(text);
  if (numbers.size() < 2) return LLVMFuzzerMutate(data, size, max_size);

  // Another number of the same input is likely to name an object, which makes cycles.
  const std::string_view victim = numbers[random() % numbers.size()];
  const std::string replacement(random() % 3 == 0 ? numbers[random() % numbers.size()]
                                                  : kExtremes[random() % std::size(kExtremes)]);
  text.replace(victim.data() - text.data(), victim.size(), replacement);
  size = std::min(text.size(), max_size);
  std::copy_n(text.begin(), size, data);
  return size;
}
