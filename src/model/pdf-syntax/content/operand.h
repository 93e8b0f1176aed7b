#pragma once

#include <optional>
#include <string_view>

#include "base/support/bytes.h"

namespace pdf_syntax {

class Dict;

namespace content {

// One operand of a content operator, or one element of an array operand. Unlike an Object it owns
// nothing: it borrows from the content and from its iterator, until the next instruction is read.
struct Operand {
  enum class Kind : uint8_t {
    Number,
    Name,
    String,
    Array,
    Dict,
    InlineImage,
    Other,  // inside an array: a keyword, a further array or a malformed token
  };

  bool is_number() const { return kind == Kind::Number; }
  bool is_name() const { return kind == Kind::Name; }
  bool is_string() const { return kind == Kind::String; }

  std::string_view text() const { return support::as_text(bytes); }
  // Parses a dictionary operand. The result borrows only the content.
  std::optional<Dict> to_dict() const;

  Kind kind = Kind::Other;
  double number = 0;
  // Of a name or string, with escapes decoded; of an array or dictionary, its source text.
  support::Bytes bytes;
  // Where the iterator keeps the elements of an array.
  uint32_t first_element = 0;
  uint32_t element_count = 0;
};

}  // namespace content
}  // namespace pdf_syntax
