#pragma once

#include <string>

#include "api/pdf-engine/text/extraction_device.h"

namespace pdf_engine::text {

// What stands between the letters of a page wherever that has a digit, with U+0000 after each. In
// plain letters. What may be a blank or nothing is there in both ways. The page is to be read with
// Detail::Seams.
std::string shown_numbers(const PageContent& page);

}  // namespace pdf_engine::text
