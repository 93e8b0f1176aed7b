#pragma once

#include "verify/pdf-compliance/check/context.h"

namespace pdf_compliance::check {

struct FontVisit {
  const Dict& font;
  std::string_view name;  // its key in the resources, or "<invalid>" if that is not UTF-8
  const PageView& page;
};

// Visits the fonts of the first kMaxPages pages: those in a page's resources, then those in the
// resources of its forms, tiling patterns, appearance streams and Type 3 fonts, but no deeper. A
// font is visited wherever it is listed, so keep costly results by `identity(visit.font)`. The
// descendant of a Type 0 font is not visited on its own.
void for_each_font(Context& ctx, support::FunctionRef<void(const FontVisit& visit)> visitor);

}  // namespace pdf_compliance::check
