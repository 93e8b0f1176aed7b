#pragma once

#include "api/tavorine/binding/object.h"

namespace tavorine {

// The module object with its exceptions, classes and functions.
py::Object create_module();

}  // namespace tavorine
