#include "base/support/words.h"

#include <algorithm>
#include <string>

#include "base/support/ascii.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"

namespace support {
namespace {

// Chinese and Japanese characters fill their cells unevenly, and are often set apart a little.
bool is_cjk(char32_t c) {
  return (c >= 0x3000 && c < 0x3100) || (c >= 0x3400 && c < 0xA000) ||
         (c >= 0xF900 && c < 0xFB00) || (c >= 0xFF00 && c < 0xFFF0) ||
         (c >= 0x20000 && c < 0x40000);
}

}  // namespace

bool is_word_gap(double gap_in_em, std::string_view before, std::string_view after) {
  // Many producers ask for just 0.15, which is rounded on its way.
  constexpr double kWordGap = 0.1499;
  constexpr double kCjkWordGap = 0.3;
  if (!(gap_in_em > kWordGap)) return false;
  return gap_in_em > kCjkWordGap || before.empty() || after.empty() ||
         !is_cjk(pop_last_code_point(before)) || !is_cjk(pop_code_point(after));
}

bool has_space_between(std::string_view before, std::string_view after) {
  return (!before.empty() && is_whitespace(pop_last_code_point(before))) ||
         (!after.empty() && is_whitespace(pop_code_point(after)));
}

std::optional<std::string_view> before_hyphen(std::string_view line, std::string_view next_line) {
  constexpr std::string_view kSoftHyphen = "\u00AD";
  // Keeps "co-" and "e-" from being joined.
  constexpr size_t kMinLetters = 3;
  line = trim_end(line);
  if (!line.ends_with('-') && !line.ends_with(kSoftHyphen)) return std::nullopt;
  line.remove_suffix(line.ends_with('-') ? 1 : kSoftHyphen.size());

  const std::string end =
      spell_out_ligatures(line.substr(line.size() - std::min<size_t>(line.size(), 12)));
  size_t letters = 0;
  for (std::string_view rest = end; !rest.empty() && is_alphabetic(pop_last_code_point(rest));) {
    ++letters;
  }
  const std::string start = spell_out_ligatures(first_code_points(next_line, kMinLetters));
  if (letters < kMinLetters || start.size() < kMinLetters ||
      !std::ranges::all_of(std::string_view(start).substr(0, kMinLetters), is_ascii_lower)) {
    return std::nullopt;
  }
  return line;
}

}  // namespace support
