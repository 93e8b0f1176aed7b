#pragma once

#include "base/support/small_string.h"
#include "model/pdf-syntax/reader.h"

namespace pdf_syntax {

// The bytes of a literal or hexadecimal string, decoded and decrypted. It owns them.
class String : public support::SmallString<39> {
 public:
  using SmallString::SmallString;

  // Bad hexadecimal text gives the empty string; what cannot be decrypted is left as it is.
  static std::optional<String> read(Reader& reader, const ReaderContext& context);
  static bool skip(Reader& reader, bool in_content_stream = false);

  friend bool operator==(const String& a, const String& b) { return a.view() == b.view(); }
  friend bool operator==(const String& a, std::string_view b) { return a.view() == b; }
};

// Decodes the text between the outer parentheses of a literal string into `out`, which has room for
// `text.size()` bytes. Returns the end of the output.
char* decode_literal_string(Bytes text, char* out);

}  // namespace pdf_syntax
