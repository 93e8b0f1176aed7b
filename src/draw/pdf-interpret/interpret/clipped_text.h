#pragma once

#include <vector>

#include "base/support/bytes.h"

namespace pdf_interpret {

// For each text object (BT to ET) of a content stream whether something is painted while its glyphs
// can be the clip. Text that is shown only as a clip (7 Tr) is seen there, such as a title filled
// with a gradient, and nowhere else.
std::vector<bool> find_texts_painted_through(support::Bytes content);

}  // namespace pdf_interpret
