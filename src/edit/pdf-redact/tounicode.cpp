/*
 * Reads which codes a ToUnicode CMap maps, and writes CMaps that map codes to U+FFFD or to given
 * texts. parse_cmap takes tokens from a Scanner and lets kBlocks choose the reader for the entries
 * of each block. The readers add to one TounicodeCodes, which is checked, sorted and rid of
 * duplicates at the end. The first problem stops the reading with a reason, to which
 * extract_tounicode_codes adds the font. is_safe_stub_cmap uses the same Scanner, but judges the
 * text without collecting codes.
 */
#include "edit/pdf-redact/tounicode.h"

#include <fmt/core.h>

#include <algorithm>
#include <bitset>
#include <iterator>
#include <limits>
#include <optional>
#include <set>

#include "base/support/ascii.h"
#include "base/support/binary_text.h"
#include "base/support/utf.h"
#include "base/support/work.h"
#include "edit/pdf-manip/fonts/to_unicode.h"

namespace pdf_redact::tounicode {
namespace {

constexpr size_t kMaxCodes = 1 << 20;
constexpr uint32_t kMaxRangeSpan = 65'535;
constexpr size_t kMaxCodeLength = 4;
constexpr std::string_view kWhiteSpace = " \t\n\f\r";

// The error is the reason for a refusal.
template <typename T = void>
using Parsed = support::Result<T, const char*>;

// Tokens are views into the text given, which must outlive them. A hex string or a whole array is
// one token, so a reader can pass over a destination of either kind in one step.
class Scanner {
 public:
  explicit Scanner(std::string_view text) : rest_(text) {}

  std::optional<std::string_view> next_token() {
    take(rest_.find_first_not_of(kWhiteSpace));
    while (rest_.starts_with('%')) {
      take(rest_.find_first_of("\n\r"));
      take(rest_.find_first_not_of(kWhiteSpace));
    }
    if (rest_.empty()) return std::nullopt;
    // Without a closing '>' this takes all the rest, and parse_hex_string then refuses the token
    // for its last character.
    if (rest_[0] == '<') return take(std::min(rest_.find('>'), rest_.size()) + 1);
    if (rest_[0] == '[') return take(array_length());
    return take(rest_.find_first_of(" \t\n\f\r%<["));
  }

  Parsed<std::string_view> expect_token(const char* otherwise) {
    if (const auto token = next_token()) return *token;
    return fail(otherwise);
  }

 private:
  std::string_view take(size_t length) {
    const std::string_view taken = rest_.substr(0, length);
    rest_.remove_prefix(taken.size());
    return taken;
  }

  // Expects rest_ to start with '[', or the first ']' would take depth below 0. For "[[a]]x" the
  // depth is back at 0 at index 4, so the length is 5.
  size_t array_length() const {
    size_t depth = 0;
    for (size_t i = 0; i < rest_.size(); ++i) {
      if (rest_[i] == '[') ++depth;
      if (rest_[i] == ']' && --depth == 0) return i + 1;
    }
    return rest_.size();
  }

  std::string_view rest_;
};

struct HexString {
  size_t length() const { return (digits + 1) / 2; }
  bool is_code() const { return length() >= 1 && length() <= kMaxCodeLength; }
  // An odd last digit is taken as if a 0 followed: <ABC> has 3 digits, so its length is 2 and its
  // value 0xABC0. Holds only if is_code(), as value has lost the leading digits of longer strings.
  SourceCode code() const { return {value << 4 * (digits % 2), static_cast<uint8_t>(length())}; }

  uint32_t value = 0;  // of the last eight digits
  size_t digits = 0;
};

// Accepts <> and strings of any length, so callers must check is_code() or digits before they use
// the value.
Parsed<HexString> parse_hex_string(std::string_view token) {
  if (token.size() < 2 || token.front() != '<' || token.back() != '>') {
    return fail("expected hex string");
  }
  HexString string;
  for (const char c : token.substr(1, token.size() - 2)) {
    if (kWhiteSpace.find(c) != std::string_view::npos) continue;
    const auto digit = support::hex_digit_value(c);
    if (!digit) return fail("non-hex char");
    string.value = string.value << 4 | *digit;
    ++string.digits;
  }
  return string;
}

bool are_bounds(const HexString& low, const HexString& high) {
  return low.is_code() && low.length() == high.length();
}

Parsed<> try_push_code(TounicodeCodes& read, SourceCode code) {
  constexpr uint64_t kWorkPerCode = 100;
  // Charged for each code and not for each entry, as one short bfrange can unfold into 65,536
  // codes. Repeated codes count towards the cap too, since they are only dropped at the end.
  support::spend_work(kWorkPerCode);
  if (read.codes.size() == kMaxCodes) {
    return fail(
        "cumulative extracted-code count exceeds safety cap (refused as malformed/adversarial)");
  }
  read.codes.push_back(code);
  return {};
}

// Each of these reads the rest of an entry that began with `first`.
Parsed<> parse_codespace_entry(const HexString& first, Scanner& scanner, TounicodeCodes& read) {
  TRY_ASSIGN(const HexString high,
             scanner.expect_token("missing codespace hi value").and_then(parse_hex_string));
  if (!are_bounds(first, high)) {
    return fail("codespace range with mismatched or out-of-bounds byte length");
  }
  read.codespaces.emplace_back(first.code(), high.code());
  return {};
}

Parsed<> parse_bfchar_entry(const HexString& first, Scanner& scanner, TounicodeCodes& read) {
  // The destination is skipped unread, as only the source codes are wanted.
  TRY(scanner.expect_token("bfchar entry missing destination"));
  if (!first.is_code()) return fail("bfchar source has unsupported byte length");
  return try_push_code(read, first.code());
}

Parsed<> parse_bfrange_entry(const HexString& first, Scanner& scanner, TounicodeCodes& read) {
  TRY_ASSIGN(const HexString last,
             scanner.expect_token("bfrange entry missing srcHi").and_then(parse_hex_string));
  TRY(scanner.expect_token("bfrange entry missing destination"));
  if (!are_bounds(first, last)) {
    return fail("bfrange src bounds with mismatched or out-of-bounds byte length");
  }
  const SourceCode low = first.code();
  if (last.code().value < low.value) return fail("bfrange srcHi < srcLo");
  // The check above keeps this from wrapping around. <0010> to <0013> gives a span of 3 and so
  // four codes, both bounds included.
  const uint32_t span = last.code().value - low.value;
  if (span > kMaxRangeSpan) {
    return fail("bfrange span exceeds safety cap (refused as malformed/adversarial)");
  }
  for (uint32_t i = 0; i <= span; ++i) TRY(try_push_code(read, {low.value + i, low.length}));
  return {};
}

struct Block {
  std::string_view begin;
  std::string_view end;
  const char* unterminated;
  Parsed<> (*parse_entry)(const HexString&, Scanner&, TounicodeCodes&);
};

constexpr Block kBlocks[] = {
    {"begincodespacerange", "endcodespacerange", "unterminated codespacerange block",
     parse_codespace_entry},
    {"beginbfchar", "endbfchar", "unterminated bfchar block", parse_bfchar_entry},
    {"beginbfrange", "endbfrange", "unterminated bfrange block", parse_bfrange_entry},
};

constexpr std::string_view kOtherMappings[] = {"usecmap", "begincidchar", "begincidrange"};

Parsed<> parse_block(const Block& block, Scanner& scanner, TounicodeCodes& read) {
  for (;;) {
    TRY_ASSIGN(const std::string_view token, scanner.expect_token(block.unterminated));
    // The scanner does not split at a slash, so a token such as "endbfchar/Name" has to end the
    // block as well.
    if (token.starts_with(block.end)) return {};
    TRY_ASSIGN(const HexString first, parse_hex_string(token));
    TRY(block.parse_entry(first, scanner, read));
  }
}

Parsed<TounicodeCodes> parse_cmap(std::string_view cmap, FontKind kind) {
  TounicodeCodes read;
  Scanner scanner(cmap);
  bool maps_otherwise = false;
  while (const auto token = scanner.next_token()) {
    const auto* block = std::ranges::find(kBlocks, *token, &Block::begin);
    if (block != std::end(kBlocks)) TRY(parse_block(*block, scanner, read));
    maps_otherwise |= std::ranges::count(kOtherMappings, *token) != 0;
  }
  if (read.codespaces.empty()) return fail("no codespacerange declared");
  // A map that has codespaces but maps nothing at all is accepted with no codes, and StubMaker
  // then leaves the font without a map. If it maps in one of the other ways, its codes are
  // unknown, so it is refused.
  if (read.codes.empty() && maps_otherwise) return fail("no bfchar/bfrange entries extracted");

  std::bitset<kMaxCodeLength + 1> lengths;
  // Simple fonts have codes of one byte whatever the codespaces say. With only <0000> <FFFF>
  // declared, a bfchar for <41> passes for a simple font and fails for a composite one.
  lengths[1] = kind == FontKind::Simple;
  for (const auto& [low, high] : read.codespaces) lengths.set(low.length);
  if (!std::ranges::all_of(read.codes, [&](SourceCode code) { return lengths[code.length]; })) {
    return fail("code byte-length does not match any codespacerange");
  }
  // unique() only drops neighbours that are equal, so the codes must be sorted first.
  std::ranges::sort(read.codes);
  const auto repeated = std::ranges::unique(read.codes);
  read.codes.erase(repeated.begin(), repeated.end());
  return read;
}

// Pads to the full length of the code, as the digits tell how many bytes it has: 0x41 with length
// 2 becomes <0041>.
std::string hex_string(SourceCode code) {
  return fmt::format("<{:0{}X}>", code.value, 2 * code.length);
}

}  // namespace

Result<TounicodeCodes> extract_tounicode_codes(std::string_view cmap, FontKind kind,
                                               std::string_view font) {
  return parse_cmap(cmap, kind).map_error([&](const char* reason) {
    return RedactError::unsupported_to_unicode(font, reason);
  });
}

// is_safe_stub_cmap must accept what this writes, so the form of the destination can only change
// in both.
std::string build_stub_cmap(const TounicodeCodes& codes) {
  std::vector<std::string> codespaces;
  codespaces.reserve(codes.codespaces.size());
  for (const auto& [low, high] : codes.codespaces) {
    codespaces.push_back(hex_string(low) + ' ' + hex_string(high));
  }
  return pdf_manip::to_unicode_cmap(codespaces, codes.codes.size(), [&](size_t i) {
    return hex_string(codes.codes[i]) + " <FFFD>";
  });
}

std::string build_cmap(const CodeTexts& texts) {
  std::set<std::string> codespaces;
  std::vector<std::string> mappings;
  for (const auto& [code, text] : texts) {
    // The highest code of this length: for 2 bytes the shift is 16, which leaves 0xFFFF. The
    // length must be from 1 to 4, as 0 would shift by all 32 bits, which is undefined. The set
    // keeps one codespace for each length.
    const SourceCode last{
        std::numeric_limits<uint32_t>::max() >> 8 * (kMaxCodeLength - code.length), code.length};
    codespaces.insert(hex_string({0, code.length}) + ' ' + hex_string(last));
    mappings.push_back(
        fmt::format("{} <{}>", hex_string(code), support::to_hex(support::to_utf16be(text))));
  }
  return pdf_manip::to_unicode_cmap(std::vector(codespaces.begin(), codespaces.end()),
                                    mappings.size(), [&](size_t i) { return mappings[i]; });
}

bool is_safe_stub_cmap(std::string_view cmap) {
  Scanner scanner(cmap);
  bool is_in_block = false;
  bool has_codes = false;
  while (const auto token = scanner.next_token()) {
    if (token == "usecmap" || token == "beginbfrange") return false;
    if (!is_in_block) {
      is_in_block = token == "beginbfchar";
    } else if (token == "endbfchar") {
      is_in_block = false;
    } else {
      // Within a block, tokens come in pairs. The loop took the source code, and this takes its
      // destination. If there is none, the empty token fails to parse.
      const auto text = parse_hex_string(scanner.next_token().value_or(""));
      // The digits are counted because <0000FFFD> has the same value but stands for two UTF-16
      // units.
      if (!text || text->digits != 4 || text->value != 0xFFFD) return false;
      has_codes = true;
    }
  }
  // A map without codes, or with a block left open, does not pass for a stub.
  return has_codes && !is_in_block;
}

}  // namespace pdf_redact::tounicode
