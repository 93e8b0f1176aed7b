#pragma once

#include "model/morsane/document.h"

namespace tavorine_morsane {

// A file and the changes to append to it (ISO 32000-2, 7.5.6).
struct IncrementalDocument {
  // `previous_document` is what loading `previous_bytes` gave.
  static IncrementalDocument create_from(SharedBytes previous_bytes, Document previous_document);

  // Appends the previous bytes and the update to `out`, or nothing on failure. A file that was
  // decrypted is refused, since its update would be plain text.
  Result<> save_internal(ByteVector& out) const;

  SharedBytes previous_bytes;
  Document previous_document;
  // Takes the changed objects under their own identifiers, and new ones through `add_object`.
  Document update_document;
};

}  // namespace tavorine_morsane
