// WordNum: an amount in English words, as on a cheque.

#include <fmt/core.h>

#include <algorithm>
#include <cmath>

#include "xfa/formcalc-interpreter/builtins/builtin.h"
#include "xfa/formcalc-interpreter/builtins/rounding.h"

namespace formcalc_interpreter::builtins {
namespace {

// Spells the whole part of an amount in English words and, on request, its cents. The function
// rejects what it cannot spell, then number_to_words breaks the rest down by the scales below,
// calling itself for the parts before and after each scale word. The second argument only chooses
// the ending.
constexpr std::string_view kOnes[] = {"Zero",    "One",     "Two",       "Three",    "Four",
                                      "Five",    "Six",     "Seven",     "Eight",    "Nine",
                                      "Ten",     "Eleven",  "Twelve",    "Thirteen", "Fourteen",
                                      "Fifteen", "Sixteen", "Seventeen", "Eighteen", "Nineteen"};
constexpr std::string_view kTens[] = {"",      "",      "Twenty",  "Thirty", "Forty",
                                      "Fifty", "Sixty", "Seventy", "Eighty", "Ninety"};
constexpr std::pair<int64_t, std::string_view> kScales[] = {{1'000'000'000'000, "Trillion"},
                                                            {1'000'000'000, "Billion"},
                                                            {1'000'000, "Million"},
                                                            {1'000, "Thousand"},
                                                            {100, "Hundred"}};
// With "Trillion" as the largest scale, 999 trillion is the last head that needs no scale word of
// its own.
constexpr double kBeyondScales = 1e15;

// Needs n >= 0, since n ends up as an array index. 1234 splits at 1000 into "One Thousand" and
// 234, which gives "Two Hundred Thirty-Four".
std::string number_to_words(int64_t n) {
  for (const auto& [scale, word] : kScales) {
    if (n < scale) continue;
    const std::string head = fmt::format("{} {}", number_to_words(n / scale), word);
    // A remainder of zero ends here, or 100 would read "One Hundred Zero".
    return n % scale == 0 ? head : fmt::format("{} {}", head, number_to_words(n % scale));
  }
  if (n < 20) return std::string(kOnes[n]);
  if (n % 10 == 0) return std::string(kTens[n / 10]);
  return fmt::format("{}-{}", kTens[n / 10], kOnes[n % 10]);
}

Result<Value> builtin_wordnum(const Arguments& args) {
  const double amount = decimals::shown(args.values[0].read_number().value_or(NAN));
  const double whole = std::trunc(amount);
  // Written as a negated range so that NaN, which fails every comparison, is turned away too.
  if (!(whole >= 0 && whole < kBeyondScales)) return std::string("*");

  const std::string words = number_to_words(static_cast<int64_t>(whole));
  // Capped at 99 because the whole part is already spelled: 1.999 leaves 0.999, which rounds to
  // 100 cents.
  const int64_t cents = std::min<int64_t>(
      std::llround(100 * std::abs(round_to(decimals::add(amount, -whole), 2))), 99);
  switch (args.whole(1)) {
    case 1: return fmt::format("{} Dollars", words);
    case 2: return fmt::format("{} Dollars And {} Cents", words, number_to_words(cents));
    default: return words;
  }
}

constexpr Builtin kNumberWordBuiltins[] = {{"WordNum", builtin_wordnum, 1, 3, 1}};

}  // namespace

Family number_word_builtins() { return kNumberWordBuiltins; }

}  // namespace formcalc_interpreter::builtins
