#pragma once

#include "api/tavorine/binding/object.h"

#include <nlohmann/json_fwd.hpp>

namespace tavorine {

// Objects become dictionaries with their keys in byte order, and arrays lists.
py::Object json_to_py(const nlohmann::json& value);

}  // namespace tavorine
