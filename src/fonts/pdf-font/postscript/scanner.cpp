/*
 * Reads one object at a time off the front of a borrowed view, without copying or decoding its
 * text. parse_object chooses a reader by the first byte, and that reader shortens the view as it
 * goes. The end of the text and a malformed object both give nothing, so a caller that must tell
 * them apart asks at_end first. String content is checked when it is decoded, not here: <4G> reads
 * as a string.
 */
#include "fonts/pdf-font/postscript/scanner.h"

#include "base/support/ascii.h"
#include "base/support/number_text.h"
#include "fonts/pdf-font/postscript/characters.h"

namespace pdf_font::postscript {
namespace {

// Each function here consumes from the front of `text` what it reads.

bool accept(std::string_view& text, std::string_view prefix) {
  if (!text.starts_with(prefix)) return false;
  text.remove_prefix(prefix.size());
  return true;
}

std::string_view read_word(std::string_view& text) {
  return take(text, count_leading(text, is_regular));
}

std::optional<PsNumber> to_number(std::string_view word) {
  if (const auto integer = support::parse_integer<int32_t>(word)) return PsNumber{*integer};

  if (const size_t mark = word.find('#'); mark != std::string_view::npos) {
    // Refuses a sign in the base or in the digits, as in +16#1F.
    if (word.find_first_of("+-") != std::string_view::npos) return std::nullopt;
    const auto base = support::parse_integer<int>(word.substr(0, mark));
    if (!base || *base < 2 || *base > 36) return std::nullopt;
    const auto integer = support::parse_integer<int32_t>(word.substr(mark + 1), *base);
    return integer ? std::optional(PsNumber{*integer}) : std::nullopt;
  }

  // An integer that is too large does not become a real.
  const bool is_real = word.find_first_of(".eE") != std::string_view::npos;
  const auto real = is_real ? support::parse_float(word) : std::nullopt;
  return real ? std::optional(PsNumber{*real}) : std::nullopt;
}

std::optional<String> read_literal_string(std::string_view& text) {
  // The opening parenthesis that `text` starts with raises the depth to 1 first, so the count
  // cannot drop below zero.
  size_t depth = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '\\') {
      // Passes over the escaped byte, so \) closes nothing and \( opens nothing.
      ++i;
    } else if (text[i] == '(') {
      ++depth;
    } else if (text[i] == ')' && --depth == 0) {
      return String{take(text, i + 1).substr(1, i - 1), StringForm::Literal};
    }
  }
  // An unclosed string uses up the text, which ends the scan.
  text = {};
  return std::nullopt;
}

// `text` starts with "(" or "<".
std::optional<String> read_string(std::string_view& text) {
  if (text.starts_with('(')) return read_literal_string(text);
  // Has to be tested before the hex form, which starts with "<" as well.
  if (accept(text, "<~")) {
    const String string{take(text, text.find('~')), StringForm::Ascii85};
    return accept(text, "~>") ? std::optional(string) : std::nullopt;
  }
  take(text, 1);
  const String string{take(text, text.find('>')), StringForm::Hex};
  return accept(text, ">") ? std::optional(string) : std::nullopt;
}

std::optional<Array> read_array(std::string_view& text) {
  take(text, 1);
  const std::string_view content = text;
  for (size_t depth = 1; depth > 0;) {
    skip_white_space_and_comments(text);
    if (text.empty()) return std::nullopt;
    // Must come before the test for "<", which would take a dictionary bracket for a hex string.
    if (accept(text, "<<")) continue;
    const char c = text.front();
    if (c == '(' || c == '<') {
      // Strings are read as a whole so that a bracket inside one does not change the depth.
      if (!read_string(text)) return std::nullopt;
      continue;
    }
    take(text, 1);
    if (c == '[') ++depth;
    if (c == ']') --depth;
  }
  // The last 1 is the closing bracket: for "[2] x" the content starts with 4 bytes, 2 are left,
  // and 4 - 2 - 1 keeps the "2".
  return Array{content.substr(0, content.size() - text.size() - 1)};
}

}  // namespace

bool Scanner::at_end() {
  skip_white_space_and_comments(rest_);
  return rest_.empty();
}

std::optional<PsObject> Scanner::parse_object() {
  do {
    if (at_end()) return std::nullopt;
  } while (accept(rest_, "<<") || accept(rest_, ">>"));

  const char first = rest_.front();
  if (first == '<' || first == '(') return read_string(rest_);
  if (first == '[') return read_array(rest_);
  if (accept(rest_, "/")) return Name{read_word(rest_), true};
  // A lone delimiter such as { or ) is consumed, so that the next call gets past it.
  if (!is_regular(first)) {
    take(rest_, 1);
    return std::nullopt;
  }
  // A word that starts like a number has to be one: 12ab fails and does not become a name.
  if (support::is_ascii_digit(first) || first == '+' || first == '-' || first == '.') {
    return to_number(read_word(rest_));
  }
  return Name{read_word(rest_), false};
}

}  // namespace pdf_font::postscript
