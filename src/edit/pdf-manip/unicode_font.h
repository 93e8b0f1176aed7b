#pragma once

#include <memory>

#include "base/support/bytes.h"
#include "edit/pdf-manip/error.h"

namespace sfnt {
class Face;
}

namespace pdf_manip::unicode_font {

// A TrueType font that the caller supplies for text that a document's fonts cannot show. Copies
// share its bytes. Safe to call from any thread.
class UnicodeFont {
 public:
  // Refuses a font without 'glyf' outlines.
  static Result<UnicodeFont> from_bytes(support::ByteVector bytes);

  const sfnt::Face& face() const { return *face_; }

 private:
  explicit UnicodeFont(std::shared_ptr<const sfnt::Face> face) : face_(std::move(face)) {}

  std::shared_ptr<const sfnt::Face> face_;
};

}  // namespace pdf_manip::unicode_font
