// The encrypted part of a Type 1 program.
#pragma once

#include "fonts/pdf-font/font/type1/parameters.h"
#include "fonts/pdf-font/font/type1/stream.h"

namespace pdf_font::font::type1 {

// Adds what the section defines to `parameters`. `text` is everything after an eexec token. False
// if the font cannot be used.
bool read_private_section(std::string_view text, Parameters& parameters);

// Reads the value of /WeightVector, which may stand in either part of the program.
void read_weight_vector(Stream& stream, Parameters& parameters);

}  // namespace pdf_font::font::type1
