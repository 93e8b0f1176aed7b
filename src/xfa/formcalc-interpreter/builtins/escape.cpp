// Encode and Decode, for URLs, HTML and XML. A malformed escape stays as it is written.

#include <algorithm>

#include "base/support/ascii.h"
#include "base/support/number_text.h"
#include "base/support/utf.h"
#include "xfa/formcalc-interpreter/builtins/builtin.h"

namespace formcalc_interpreter::builtins {
namespace {

struct Entity {
  std::string_view name;
  char32_t character;
};

// Searched by character to encode and by name to decode. "nbsp" serves only decoding, since
// append_markup_encoded passes bytes from 0x80 up unchanged.
constexpr Entity kEntities[] = {{"quot", '"'}, {"amp", '&'},   {"lt", '<'},
                                {"gt", '>'},   {"apos", '\''}, {"nbsp", 0xA0}};

// Works on bytes, so a character outside ASCII becomes several escapes: "é" is C3 A9 and gives
// "%C3%A9". A space gives "%20", not "+".
void append_url_encoded(std::string& out, uint8_t byte) {
  constexpr std::string_view kDigits = "0123456789ABCDEF";
  const auto c = static_cast<char>(byte);
  if (support::is_ascii_letter(byte) || support::is_ascii_digit(byte) ||
      support::contains("-._~", {&c, 1})) {
    out += c;
  } else {
    out += {'%', kDigits[byte >> 4], kDigits[byte & 15]};
  }
}

void append_markup_encoded(std::string& out, uint8_t byte, bool is_xml) {
  const Entity* entity = std::ranges::find(kEntities, byte, &Entity::character);
  // Bytes from 0x80 up are parts of longer UTF-8 characters. "à" is C3 A0, and without this test
  // its second byte would be taken for the no-break space and the letter torn apart. The
  // apostrophe is escaped for XML only.
  if (entity == std::end(kEntities) || byte >= 0x80 || (byte == '\'' && !is_xml)) {
    out += static_cast<char>(byte);
  } else {
    out.append("&").append(entity->name).append(";");
  }
}

Result<Value> builtin_encode(const Arguments& args) {
  const std::string text = args.text(0);
  const std::string encoding = support::to_ascii_lower(args.text(1, "url"));
  const bool is_url = encoding == "url";
  const bool is_xml = encoding == "xml";
  // An encoding that is not known leaves the text as it is.
  if (!is_url && !is_xml && encoding != "html") return text;
  std::string out;
  for (const uint8_t byte : support::as_bytes(text)) {
    // One byte can grow to six, as a quote does in "&quot;". Asking on each round stops a long
    // text while it is being built, not after.
    TRY(args.budget.check_room(out.size()));
    is_url ? append_url_encoded(out, byte) : append_markup_encoded(out, byte, is_xml);
  }
  return out;
}

std::string decode_url(std::string_view text) {
  std::string bytes;
  for (size_t i = 0; i < text.size(); ++i) {
    // Both digits must lie within the text, so a "%" in one of the last two places stands for
    // itself.
    const bool may_escape = text[i] == '%' && i + 2 < text.size();
    const auto high = may_escape ? support::hex_digit_value(text[i + 1]) : std::nullopt;
    const auto low = may_escape ? support::hex_digit_value(text[i + 2]) : std::nullopt;
    if (high && low) {
      bytes += static_cast<char>(*high << 4 | *low);
      i += 2;
    } else {
      bytes += text[i] == '+' ? ' ' : text[i];
    }
  }
  // The bytes are read as UTF-8 only once they are all there, because one character may be spread
  // over several escapes. A lone "%C3" becomes U+FFFD.
  return support::utf8_lossy(bytes);
}

std::optional<char32_t> entity_value(std::string_view name) {
  // The case of the name counts, so "&AMP;" stays as written.
  const Entity* entity = std::ranges::find(kEntities, name, &Entity::name);
  if (entity != std::end(kEntities)) return entity->character;
  if (!name.starts_with('#')) return std::nullopt;
  const bool is_hex = name.starts_with("#x") || name.starts_with("#X");
  const auto code = support::parse_integer<uint32_t>(name.substr(is_hex ? 2 : 1), is_hex ? 16 : 10);
  // A number that is no Unicode scalar value, such as the surrogate in "&#xD800;", gives nothing,
  // and the caller keeps the text.
  return code && support::is_scalar_value(*code) ? code : std::nullopt;
}

std::string decode_markup(std::string_view text) {
  std::string out;
  for (size_t i = 0; i < text.size(); ++i) {
    // Another "&" before the ";" means that this one opens no entity, so the "&" of "AT&T &amp;"
    // is kept and the next one decoded. Stopping there also spares a text full of "&" from being
    // searched to its end each time.
    const size_t end = text[i] == '&' ? text.find_first_of("&;", i + 1) : std::string_view::npos;
    const bool is_closed = end != std::string_view::npos && text[end] == ';';
    if (const auto c = is_closed ? entity_value(text.substr(i + 1, end - i - 1)) : std::nullopt) {
      support::append_utf8(out, *c);
      // Decoding goes on after the ";", so its output is not decoded again: "&amp;amp;" gives
      // "&amp;".
      i = end;
    } else {
      out += text[i];
    }
  }
  return out;
}

Result<Value> builtin_decode(const Arguments& args) {
  const std::string encoding = support::to_ascii_lower(args.text(1, "url"));
  if (encoding == "url") return decode_url(args.text(0));
  return encoding == "html" || encoding == "xml" ? decode_markup(args.text(0)) : args.text(0);
}

// A null text or encoding makes the result null, as neither entry changes the default.
constexpr Builtin kEscapeBuiltins[] = {{"Encode", builtin_encode, 1, 2},
                                       {"Decode", builtin_decode, 1, 2}};

}  // namespace

Family escape_builtins() { return kEscapeBuiltins; }

}  // namespace formcalc_interpreter::builtins
