#pragma once

#include "fonts/pdf-font/font/cff/table.h"

namespace cff_parser::cff {

// A bare CFF font program as validation reads it: what drawing tolerates in a charset or a
// charstring is a failure here.
using Table = pdf_font::font::cff::BasicTable<pdf_font::font::cff::ValidationPolicy>;

}  // namespace cff_parser::cff
