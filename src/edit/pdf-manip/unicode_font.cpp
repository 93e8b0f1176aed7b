/*
 * Checks that bytes hold a TrueType font with outlines, and keeps them together with the face
 * parsed from them.
 */
#include "edit/pdf-manip/unicode_font.h"

#include "fonts/sfnt/face.h"

namespace pdf_manip::unicode_font {

Result<UnicodeFont> UnicodeFont::from_bytes(support::ByteVector bytes) {
  struct Owner {
    support::ByteVector bytes;
    std::optional<sfnt::Face> face;
  };
  const auto owner = std::make_shared<Owner>();
  owner->bytes = std::move(bytes);
  // Parsed from the owner's bytes, not the parameter, which has been moved from.
  const auto& face = owner->face = sfnt::Face::parse(owner->bytes);
  if (!face || face->units_per_em() == 0 || face->number_of_glyphs() == 0) {
    return fail(ManipError(ManipError::Other, "not a TrueType font"));
  }
  if (face->table("glyf").empty() || face->table("loca").empty()) {
    return fail(ManipError(ManipError::Other, "the font has no glyf outlines"));
  }
  // The pointer leads to the face but shares ownership of the whole Owner, so the bytes live as
  // long as any copy.
  return UnicodeFont({owner, &*face});
}

}  // namespace pdf_manip::unicode_font
