/*
 * Reads a string in two passes. The first finds only where the token ends, so a string can be
 * skipped without decoding it. String::read then drops the delimiters, decodes the text between
 * them by its kind and decrypts the result last, since the escapes and hex digits are merely the
 * written form of the encrypted bytes.
 */
#include "model/pdf-syntax/object/string.h"

#include "base/support/log.h"
#include "base/support/work.h"
#include "model/pdf-syntax/crypto/decryptor.h"
#include "model/pdf-syntax/filter/ascii_hex.h"

namespace pdf_syntax {
namespace {

// These two start after the opening delimiter, and consume the closing one.
bool skip_literal(Reader& reader) {
  for (size_t depth = 1; depth > 0;) {
    reader.forward_while([](uint8_t c) { return c != '(' && c != ')' && c != '\\'; });
    const auto byte = reader.read_byte();
    if (!byte) return false;
    if (byte == '(') ++depth;
    if (byte == ')') --depth;
    if (byte == '\\') reader.advance();
  }
  return true;
}

bool skip_hexadecimal(Reader& reader) {
  reader.advance(support::as_text(reader.tail()).find('>'));
  return reader.forward_tag(">");
}

bool is_octal_digit(uint8_t c) { return c >= '0' && c <= '7'; }

// The byte that the escape after a backslash stands for. A line continuation has none.
std::optional<uint8_t> read_escape(Reader& reader) {
  if (reader.read_end_of_line()) return std::nullopt;
  const auto first = reader.read_byte();
  if (!first) return std::nullopt;
  if (!is_octal_digit(*first)) {
    // The index in the letters picks the control character at the same index: t is at 2 and gives
    // a tab. Any other byte stands for itself, so \q gives q.
    const size_t letter = std::string_view("nrtbf").find(static_cast<char>(*first));
    return letter == std::string_view::npos ? *first : "\n\r\t\b\f"[letter];
  }
  unsigned value = *first - '0';
  // At most three digits belong to the escape: \0053 is byte 5 followed by the character 3. At the
  // end of the text the 0 is no digit character and ends the loop.
  for (int digits = 1; digits < 3 && is_octal_digit(reader.peek().value_or(0)); ++digits) {
    value = value * 8 + (*reader.read_byte() - '0');
  }
  if (value > 0xFF) LOG_WARN("overflow occurred while parsing octal literal string");
  // Keeps the low eight bits: \501 is 321, which becomes 65, an A.
  return static_cast<uint8_t>(value);
}

String decode_hexadecimal(Bytes text) {
  const filter::Decoded decoded = filter::ascii_hex::decode(text);
  return decoded.status == filter::DecodeStatus::Complete ? String(decoded.data) : String();
}

void decrypt(String& string, const ReaderContext& context) {
  const Decryptor* decryptor = context.decryptor();
  if (!decryptor || context.strings_in_clear()) return;
  const ObjectIdentifier id = *context.current_object();
  const auto plain =
      decryptor->decrypt(id.obj_number, id.gen_number, string.bytes(), /*is_stream=*/false);
  if (plain) string = String(*plain);
}

}  // namespace

char* decode_literal_string(Bytes text, char* out) {
  Reader reader(text);
  while (const auto byte = reader.read_byte()) {
    if (byte == '\\') {
      if (const auto escaped = read_escape(reader)) *out++ = static_cast<char>(*escaped);
    } else if (byte == '\r') {
      // CR LF and a lone CR both become one LF, so the output never outgrows the text.
      reader.forward_tag("\n");
      *out++ = '\n';
    } else {
      *out++ = static_cast<char>(*byte);
    }
  }
  return out;
}

std::optional<String> String::read(Reader& reader, const ReaderContext& context) {
  const auto token = reader.skip<String>(context.in_content_stream());
  if (!token) return std::nullopt;
  // Both delimiters are in the token, so its size is at least 2 and the subtraction cannot wrap.
  const Bytes text = token->subspan(1, token->size() - 2);
  // Charged before anything is decoded, by the raw length, which the decoded bytes cannot exceed.
  if (text.size() > kUnpaidSize) support::spend_memory(text.size());
  String string;
  if (token->front() == '(') {
    string.fill(text.size(), [&](char* out) { return decode_literal_string(text, out); });
  } else {
    string = decode_hexadecimal(text);
  }
  decrypt(string, context);
  return string;
}

bool String::skip(Reader& reader, bool /*in_content_stream*/) {
  if (reader.forward_tag("(")) return skip_literal(reader);
  return reader.forward_tag("<") && skip_hexadecimal(reader);
}

}  // namespace pdf_syntax
