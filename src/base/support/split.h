#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace support {

// The pieces between any of the characters in `separators`, empty ones included, so there is always
// one. The last of `most` pieces takes all the rest.
inline std::vector<std::string_view> split(std::string_view text, std::string_view separators,
                                           size_t most = SIZE_MAX) {
  std::vector<std::string_view> pieces;
  while (pieces.size() + 1 < most) {
    const size_t end = text.find_first_of(separators);
    if (end == std::string_view::npos) break;
    pieces.push_back(text.substr(0, end));
    text.remove_prefix(end + 1);
  }
  pieces.push_back(text);
  return pieces;
}

// The same for lines, which end at LF, CR or CR LF.
inline std::vector<std::string_view> split_lines(std::string_view text) {
  std::vector<std::string_view> lines;
  for (size_t end; (end = text.find_first_of("\r\n")) != std::string_view::npos;) {
    lines.push_back(text.substr(0, end));
    text.remove_prefix(end + (text.substr(end).starts_with("\r\n") ? 2 : 1));
  }
  lines.push_back(text);
  return lines;
}

}  // namespace support
