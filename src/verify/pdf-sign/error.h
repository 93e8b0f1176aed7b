#pragma once

#include <string>

#include "base/support/result.h"

namespace tavorine_sign {

// The error is a reason, for the user to read.
template <typename T = void>
using Result = support::Result<T, std::string>;
using support::fail;

}  // namespace tavorine_sign
