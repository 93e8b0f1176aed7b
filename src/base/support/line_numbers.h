// Texts whose lines are numbered along the edge, as those of bills and court papers are.
#pragma once

#include <string_view>
#include <vector>

namespace support {

// The numbers that interrupt sentences of the text, each with the blanks after it. Its lines end at
// LF. At least 20 lines start with such numbers, which are of one row, and each comes after a line
// of running text. In a list or a table few do. Numbers after a short line are left out, as no
// sentence goes on there.
std::vector<std::string_view> line_numbers(std::string_view text);

}  // namespace support
