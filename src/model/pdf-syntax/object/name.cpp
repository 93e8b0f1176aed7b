/*
 * Turns the token after "/" into the bytes of a name, decoding its escapes on the way into the
 * name's own storage.
 */
#include "model/pdf-syntax/object/name.h"

#include "base/support/ascii.h"
#include "base/support/utf.h"
#include "base/support/work.h"

namespace pdf_syntax {

char* decode_name(Bytes token, char* out) {
  for (size_t i = 0; i < token.size(); ++i) {
    uint8_t byte = token[i];
    // A "#" without two hex digits after it stays as it is, while "#70" becomes "p". The output is
    // thus never longer than the token.
    if (byte == '#' && i + 2 < token.size()) {
      const auto high = support::hex_digit_value(token[i + 1]);
      const auto low = support::hex_digit_value(token[i + 2]);
      if (high && low) {
        byte = *high << 4 | *low;
        i += 2;
      }
    }
    *out++ = static_cast<char>(byte);
  }
  return out;
}

Name Name::from_token(Bytes token) {
  Name name;
  name.fill(token.size(), [&](char* out) { return decode_name(token, out); });
  return name;
}

std::optional<Name> Name::read(Reader& reader, const ReaderContext&) {
  // A "/" with nothing regular after it is the empty name, not a failure.
  if (!reader.forward_tag("/")) return std::nullopt;
  const Bytes token = reader.read_regular();
  if (token.size() > kUnpaidSize) support::spend_memory(token.size());
  return from_token(token);
}

std::string_view Name::as_str() const {
  return support::is_valid_utf8(view()) ? view() : "{non-ascii key}";
}

}  // namespace pdf_syntax
