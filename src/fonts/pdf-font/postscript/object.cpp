/*
 * Turns the raw text that PostScript objects borrow into bytes, at the time a caller asks for it.
 * A string's form selects one of three decoders, which append to the output and return false at
 * the first malformed part, so a failed decode_into leaves what came before in the buffer. Names
 * share the hex decoder for their escapes.
 */
#include "fonts/pdf-font/postscript/object.h"

#include "base/support/ascii.h"
#include "base/support/checked.h"
#include "fonts/pdf-font/postscript/characters.h"

namespace pdf_font::postscript {
namespace {

bool is_octal_digit(uint8_t c) { return c >= '0' && c <= '7'; }

// Consumes what follows a backslash from `text`, which is not empty.
void decode_escape(std::string_view& text, std::string& out) {
  // A backslash swallows the whole run of line ends after it, not just one.
  if (const size_t line_ends = count_leading(text, is_line_end)) {
    take(text, line_ends);
  } else if (const size_t digits = count_leading(text.substr(0, 3), is_octal_digit)) {
    int value = 0;
    for (const char digit : take(text, digits)) value = value * 8 + (digit - '0');
    // \101 gives 65, an A; \777 is 511, which fits no byte and is dropped.
    if (value <= 0xFF) out += static_cast<char>(value);
  } else {
    const char c = take(text, 1).front();
    // Positions match between the two lists; an unknown escape such as \q stands for its letter.
    const size_t control = std::string_view("nrtbf").find(c);
    out += control == std::string_view::npos ? c : "\n\r\t\b\f"[control];
  }
}

bool decode_literal(std::string_view text, std::string& out) {
  while (!text.empty()) {
    const char c = take(text, 1).front();
    if (c == '\\') {
      if (text.empty()) return false;
      decode_escape(text, out);
    } else if (is_line_end(c)) {
      // A run of line ends, such as CR LF LF, becomes a single line feed.
      take(text, count_leading(text, is_line_end));
      out += '\n';
    } else {
      out += c;
    }
  }
  return true;
}

bool decode_hex(std::string_view text, std::string& out) {
  bool starts_byte = true;
  for (const uint8_t c : text) {
    const auto value = support::hex_digit_value(c);
    if (!value) {
      if (is_white_space(c)) continue;
      return false;
    }
    // The first digit fills the high half, so an odd last digit counts as if a 0 followed: 414
    // gives 41 40.
    if (starts_byte) {
      out += static_cast<char>(*value << 4);
    } else {
      out.back() = static_cast<char>(out.back() | *value);
    }
    starts_byte = !starts_byte;
  }
  return true;
}

bool decode_ascii85(std::string_view text, std::string& out) {
  uint64_t group = 0;
  int digits = 0;
  const auto close_group = [&] {
    if (digits == 0) return true;
    // Padding with the highest digit lets a short group of n digits yield n - 1 bytes: "9j"
    // becomes 1298260249, whose top byte is 77, an M.
    for (int i = digits; i < 5; ++i) group = group * 85 + 84;
    // One digit cannot fill a byte, and five can exceed 32 bits: "uuuuu" is 4437053124, hence the
    // 64-bit group.
    if (digits == 1 || group > UINT32_MAX) return false;
    for (int i = 1; i < digits; ++i) out += static_cast<char>(group >> (32 - 8 * i));
    group = digits = 0;
    return true;
  };
  for (const char c : text.substr(0, text.find('~'))) {
    if (c >= '!' && c <= 'u') {
      group = group * 85 + (c - '!');
      if (++digits == 5 && !close_group()) return false;
    } else if (c == 'z') {
      if (!close_group()) return false;
      out.append(4, '\0');
    } else if (!is_white_space(c)) {
      return false;
    }
  }
  return close_group();
}

}  // namespace

int32_t PsNumber::to_integer() const {
  return std::visit([](auto number) { return support::saturate_cast<int32_t>(number); }, value);
}

std::optional<std::string> Name::decode() const {
  std::string decoded;
  for (std::string_view rest = raw; !rest.empty();) {
    decoded += take(rest, rest.find('#'));
    if (rest.empty()) break;
    const std::string_view digits = take(rest, 3).substr(1);
    // The size is checked here because decode_hex would accept a lone digit.
    if (digits.size() != 2 || !decode_hex(digits, decoded)) return std::nullopt;
  }
  return decoded;
}

bool String::decode_into(std::string& buffer) const {
  buffer.clear();
  if (form == StringForm::Hex) return decode_hex(raw, buffer);
  return form == StringForm::Literal ? decode_literal(raw, buffer) : decode_ascii85(raw, buffer);
}

std::optional<std::string> String::decode() const {
  std::string decoded;
  if (!decode_into(decoded)) return std::nullopt;
  return decoded;
}

}  // namespace pdf_font::postscript
