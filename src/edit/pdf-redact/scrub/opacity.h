#pragma once

#include <map>
#include <set>

#include "edit/pdf-redact/model.h"

namespace pdf_redact {

// Where a mask is clearest and where it is densest. One that cannot be read may hide nothing.
struct Opacity {
  uint8_t least = 0;
  uint8_t most = 0xFF;
};

// Of images that serve others as /SMask or /Mask. Each is decoded once.
std::map<ObjectId, Opacity> opacities_of(const Document& document, const std::set<ObjectId>& masks);

}  // namespace pdf_redact
