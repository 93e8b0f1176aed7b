#pragma once

#include "base/support/small_string.h"
#include "model/pdf-syntax/reader.h"

namespace pdf_syntax {

// A name, without its "/" and with its #xx escapes decoded. It owns its bytes, and compares with
// text: `dict.get<Name>("Type") == "Page"`.
class Name : public support::SmallString<39> {
 public:
  // These take the bytes as they are.
  using SmallString::SmallString;
  // Decodes the escapes of a token that has lost its "/".
  static Name from_token(Bytes token);

  static std::optional<Name> read(Reader& reader, const ReaderContext& context);

  // For messages: the bytes if they are valid UTF-8, and otherwise "{non-ascii key}".
  std::string_view as_str() const;
  operator std::string_view() const { return view(); }

  friend bool operator==(const Name& a, const Name& b) { return a.view() == b.view(); }
  friend bool operator==(const Name& a, std::string_view b) { return a.view() == b; }
  friend auto operator<=>(const Name& a, const Name& b) { return a.view() <=> b.view(); }
};

// Decodes the escapes of a name token into `out`, which has room for `token.size()` bytes. Returns
// the end of the output.
char* decode_name(Bytes token, char* out);

// Passes over "/" and the regular characters after it, or over at least one regular character.
inline bool skip_name_like(Reader& reader, bool with_slash) {
  if (with_slash && !reader.forward_tag("/")) return false;
  return !reader.read_regular().empty() || with_slash;
}

}  // namespace pdf_syntax

template <>
struct std::hash<pdf_syntax::Name> : std::hash<std::string_view> {};
