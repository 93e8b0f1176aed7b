#pragma once

#include <memory>

#include "base/geometry/affine.h"
#include "draw/pdf-interpret/cache.h"
#include "model/pdf-syntax/object/dict.h"

namespace pdf_syntax {
class Resources;
}

namespace pdf_interpret {

class Context;
class Device;
class PageRun;

// A form XObject (ISO 32000-1, 8.10) with its content decoded. Borrows from the document.
struct FormXObject {
  // From the document's cache if it is there. Null without a /BBox or decodable content.
  static std::shared_ptr<const FormXObject> load(const pdf_syntax::Stream& stream,
                                                 const PageRun& run);

  size_t memory_size() const { return decoded.capacity(); }

  support::ByteVector decoded;
  pdf_syntax::Dict dict;
  geometry::Affine matrix;
  geometry::Rect bbox;  // with its corners as written
  bool is_transparency_group = false;
  bool is_isolated = false;
  CacheKey key;
};

// Names that the form's own resources lack are looked up in `parent_resources`. A form that is
// being drawn in this context already is skipped.
void draw_form_xobject(const pdf_syntax::Resources& parent_resources, const FormXObject& form,
                       Context& context, Device& device);

}  // namespace pdf_interpret
