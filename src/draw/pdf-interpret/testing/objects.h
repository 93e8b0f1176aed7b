#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "draw/pdf-interpret/cache.h"
#include "draw/pdf-interpret/color/color_space.h"
#include "draw/pdf-interpret/pattern/pattern.h"
#include "model/pdf-syntax/object/object.h"
#include "model/pdf-syntax/pdf.h"

namespace pdf_interpret {

// The given objects, numbered from 3, in a document with a cache of its own.
class TestObjects {
 public:
  explicit TestObjects(const std::vector<std::string>& objects);

  const pdf_syntax::XRef& xref() const { return pdf_.xref(); }
  pdf_syntax::Object get(int number = 3) const;
  std::optional<ColorSpace> color_space(int number = 3);
  // Throws if the object is no shading.
  ShadingPattern shading_pattern(const geometry::Affine& matrix = {}, int number = 3);

 private:
  pdf_syntax::Pdf pdf_;
  Cache cache_;
};

// The RGB bytes of a square page of `size` points and pixels, as each of two independent renderers
// draws it. `objects` are numbered from 3.
std::vector<std::string> render_with_other_tools(const std::vector<std::string>& objects,
                                                 std::string_view resources,
                                                 std::string_view content, int size);

}  // namespace pdf_interpret
