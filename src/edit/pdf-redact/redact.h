#pragma once

#include <vector>

#include "edit/pdf-redact/area.h"
#include "edit/pdf-redact/error.h"
#include "edit/pdf-redact/replaced_maps.h"
#include "model/morsane/document.h"

namespace pdf_redact::redact {

// Takes what lies under rectangles out of a document, and paints them over.
//
// A glyph goes if its centre lies in an area. Images that touch an area are blanked wherever they
// are used, and annotations lose their texts. The fonts of those pages get ToUnicode maps that tell
// nothing, and their content loses its comments. The document loses its information dictionary, its
// XMP metadata and every object that nothing refers to, and all pages lose their thumbnails, their
// own metadata and the private data of applications.
class Redactor {
 public:
  explicit Redactor(std::vector<RedactArea> areas) : areas_(std::move(areas)) {}

  // Can throw support::WorkLimitExceeded. A call that fails or throws changes nothing.
  Result<RedactOutcome> apply(tavorine_morsane::Document& document,
                              ReplacedMaps& replaced_maps) const;

 private:
  std::vector<RedactArea> areas_;
};

}  // namespace pdf_redact::redact
