/*
 * Declares the function that adds merge_pdfs to the Python module.
 */
#pragma once

#include "api/tavorine/binding/object.h"

namespace tavorine {

void add_merge_pdfs(const py::Object& module);

}  // namespace tavorine
