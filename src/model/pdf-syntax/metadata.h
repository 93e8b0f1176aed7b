#pragma once

#include <optional>

#include "base/support/bytes.h"
#include "model/pdf-syntax/object/date.h"

namespace pdf_syntax {

class Dict;

// The document information (ISO 32000-1, 14.3.3). Texts are the decrypted bytes of their strings,
// still in the encoding that the file gave them.
struct Metadata {
  static Metadata from_info(const Dict& info);

  std::optional<DateTime> creation_date;
  std::optional<DateTime> modification_date;
  std::optional<support::ByteVector> title;
  std::optional<support::ByteVector> author;
  std::optional<support::ByteVector> subject;
  std::optional<support::ByteVector> keywords;
  std::optional<support::ByteVector> creator;
  std::optional<support::ByteVector> producer;
};

}  // namespace pdf_syntax
