#pragma once

#include <string_view>

#include "base/support/functional.h"
#include "edit/pdf-manip/model.h"

namespace pdf_manip::pages {

// Visits the keys and values of a name tree, for which `pairs` is "Names", or of a number tree, for
// which it is "Nums" (ISO 32000-2, 7.9.6 and 7.9.7).
void for_each_pair(const Lookup& root, std::string_view pairs,
                   support::FunctionRef<void(const Lookup& key, const Object& value)> visit);

}  // namespace pdf_manip::pages
