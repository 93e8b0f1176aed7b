/*
 * Spells objects as PDF syntax. The overloads of write recurse: the one for Object visits the
 * value it holds, and arrays, dictionaries and streams come back to it for their elements, hence
 * the forward declaration. A space goes between tokens only where they would run together, which
 * write_after_token judges by the kind of the object to come. Names, strings and fractions give
 * fill an upper bound of their length and a function that returns the end of what it wrote, so
 * each bound must cover the worst case.
 */
#include "model/morsane/writer/syntax.h"

#include <array>
#include <cmath>

#include "base/support/number_text.h"
#include "model/morsane/writer.h"

namespace tavorine_morsane::writer {
namespace {

// Of the parentheses inside a literal string; the parser takes no more.
constexpr size_t kMaxNesting = 100;

// Bytes that stand for themselves in a name. White space and control bytes fall outside the loop's
// range, delimiters would end the name, and # starts an escape, so all of these are written as #
// and two digits.
constexpr auto kPlainInName = [] {
  std::array<bool, 256> plain{};
  for (size_t byte = '!'; byte <= '~'; ++byte) plain[byte] = true;
  for (const uint8_t byte : std::string_view("()<>[]{}/%#")) plain[byte] = false;
  return plain;
}();

char* put_hex(char* to, uint8_t byte) {
  constexpr std::string_view kDigits = "0123456789ABCDEF";
  *to++ = kDigits[byte >> 4];
  *to++ = kDigits[byte & 15];
  return to;
}

// A stream counts because its text begins with the << of its dictionary.
bool starts_with_delimiter(const Object& object) {
  switch (object.kind()) {
    case ObjectKind::Name:
    case ObjectKind::String:
    case ObjectKind::Array:
    case ObjectKind::Dictionary:
    case ObjectKind::Stream: return true;
    default: return false;
  }
}

// Unlike above, names are missing because a regular character after them would join them, and
// streams because they end in a keyword.
bool ends_with_delimiter(const Object& object) {
  return object.is<String>() || object.is<Array>() || object.is<Dictionary>();
}

// The places of the opening parentheses that nothing closes, or nothing if they nest too deeply.
std::optional<std::vector<size_t>> find_unclosed(std::string_view text) {
  // Works as a stack: a closing parenthesis takes off the latest opening one. What stays is in
  // ascending order, as put_escaped needs; "(()" leaves just place 0.
  std::vector<size_t> open;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '(') {
      if (open.size() == kMaxNesting) return std::nullopt;
      open.push_back(i);
    } else if (text[i] == ')' && !open.empty()) {
      open.pop_back();
    }
  }
  return open;
}

// Balanced parentheses need no backslash.
char* put_escaped(char* to, std::string_view text) {
  const auto unclosed = find_unclosed(text);
  size_t passed = 0;
  size_t depth = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    // A reader takes a bare carriage return in a literal string for a line feed, so it has to
    // become \r.
    bool escape = c == '\\' || c == '\r';
    if (c == '(') {
      // `passed` is the index of the next unclosed place. Without a list every opening parenthesis
      // is escaped, so depth stays 0 and the closing ones are escaped too.
      escape = !unclosed || (passed < unclosed->size() && (*unclosed)[passed] == i);
      ++(escape ? passed : depth);
    } else if (c == ')') {
      escape = depth == 0;
      if (!escape) --depth;
    }
    if (escape) *to++ = '\\';
    *to++ = c == '\r' ? 'r' : c;
  }
  return to;
}

void write(Output& out, const Object& object);

void write(Output& out, Null) { out.put("null"); }
void write(Output& out, bool value) { out.put(value ? "true" : "false"); }
void write(Output& out, int64_t value) { out.put_integer(value); }

void write(Output& out, float value) {
  // PDF has no notation for infinities and NaN.
  if (!std::isfinite(value)) return out.put("0");
  // From here on, to_chars would spell out digits that the value does not need.
  if (std::abs(value) >= 0x1p24F) return out.put(support::format_real(value));

  const auto whole = static_cast<int32_t>(value);
  if (static_cast<float>(whole) == value) {
    // The sign is written apart from the digits because the integer 0 would lose that of -0.0.
    if (std::signbit(value)) out.put("-");
    out.put_integer(std::abs(whole));
    return out.put(".0");
  }
  constexpr size_t kLongest = 64;  // the smallest value has 45 decimals
  // Fixed notation, since PDF numbers have no exponent. The smallest negative value takes 48
  // characters: a sign, "0." and 45 decimals.
  out.fill(kLongest, [&](char* to) {
    return std::to_chars(to, to + kLongest, value, std::chars_format::fixed).ptr;
  });
}

void write(Output& out, const Name& name) {
  const Bytes bytes = name.bytes();
  out.fill(1 + 3 * bytes.size(), [&](char* to) {
    *to++ = '/';
    for (const uint8_t byte : bytes) {
      if (kPlainInName[byte]) {
        *to++ = static_cast<char>(byte);
      } else {
        *to++ = '#';
        to = put_hex(to, byte);
      }
    }
    return to;
  });
}

void write(Output& out, const String& string) {
  const bool literal = string.format == StringFormat::Literal;
  // Two brackets and at most two characters a byte, be it a backslash pair or two hexadecimal
  // digits.
  out.fill(2 + 2 * string.size(), [&](char* to) {
    *to++ = literal ? '(' : '<';
    if (literal) {
      to = put_escaped(to, string.view());
    } else {
      for (const uint8_t byte : string.bytes()) to = put_hex(to, byte);
    }
    *to++ = literal ? ')' : '>';
    return to;
  });
}

void write_numbers(Output& out, ObjectId id) {
  out.put_integer(id.number);
  if (id.generation == 0) return out.put(" 0");
  out.put(" ");
  out.put_integer(id.generation);
}

void write(Output& out, ObjectId reference) {
  write_numbers(out, reference);
  out.put(" R");
}

void write_after_token(Output& out, const Object& object) {
  if (!starts_with_delimiter(object)) out.put(" ");
  write(out, object);
}

void write(Output& out, const Array& array) {
  out.put("[");
  if (!array.empty()) write(out, array.front());
  for (size_t i = 1; i < array.size(); ++i) write_after_token(out, array[i]);
  out.put("]");
}

void write(Output& out, const Dictionary& dict) {
  out.put("<<");
  for (const auto& [key, value] : dict) {
    write(out, key);
    write_after_token(out, value);
  }
  out.put(">>");
}

void write(Output& out, const Stream& stream) {
  const auto write_length = [&] {
    out.put("/Length ");
    out.put_integer(stream.content().size());
  };
  const Object* const stored_length = stream.dict.find("Length");
  out.put("<<");
  for (const auto& [key, value] : stream.dict) {
    // Compares addresses, not keys, so the true length takes the place of the stored one, whatever
    // that holds, and the order of the keys stays.
    if (&value == stored_length) {
      write_length();
    } else {
      write(out, key);
      write_after_token(out, value);
    }
  }
  if (!stored_length) write_length();
  out.put(">>stream\n");
  out.put_data(stream.content());
  // The line feed before the keyword is not part of the content and is not counted in /Length.
  out.put("\nendstream");
}

void write(Output& out, const Object& object) {
  object.visit([&](const auto& value) { write(out, value); });
}

}  // namespace

void write_dictionary(Output& out, const Dictionary& dict) { write(out, dict); }

void write_indirect_object(Output& out, ObjectId id, const Object& object) {
  write_numbers(out, id);
  out.put(" obj\n");
  // The number 5 as object 12 gives the lines "12 0 obj", " 5 " and "endobj"; an array gets
  // neither space.
  write_after_token(out, object);
  if (!ends_with_delimiter(object)) out.put(" ");
  out.put("\nendobj\n");
}

// Appends to what the vector already holds.
void write_object(ByteVector& out, const Object& object) {
  Output output(out);
  write(output, object);
}

void write_dictionary(ByteVector& out, const Dictionary& dict) {
  Output output(out);
  write(output, dict);
}

}  // namespace tavorine_morsane::writer
