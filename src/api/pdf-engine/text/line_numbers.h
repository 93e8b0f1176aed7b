// The numbers that court papers have printed along their left edge, whatever is written beside
// them.
#pragma once

#include "api/pdf-engine/text/fragment.h"

namespace pdf_engine::text {

// Moves them before all other text of a page, which is sorted and not empty. Returns how many there
// are.
size_t put_line_numbers_first(std::span<Fragment> page);

}  // namespace pdf_engine::text
