#pragma once

#include <span>
#include <string>

#include "base/support/functional.h"

namespace pdf_manip {

// The text of a ToUnicode CMap (ISO 32000-1, 9.10.3). Each code space, and each of the `count`
// mappings, is a pair of hexadecimal strings: "<0000> <FFFF>".
std::string to_unicode_cmap(std::span<const std::string> codespaces, size_t count,
                            support::FunctionRef<std::string(size_t index)> mapping);

}  // namespace pdf_manip
