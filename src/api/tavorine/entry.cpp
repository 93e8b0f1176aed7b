/*
 * Entry point that the Python interpreter calls on import: it adjusts memory handling first, then
 * creates the module inside a guard and releases ownership of it to the interpreter.
 */
#include "api/tavorine/binding/exceptions.h"
#include "api/tavorine/module.h"
#include "base/support/huge_pages.h"

PyMODINIT_FUNC PyInit__native() {  // NOLINT(bugprone-reserved-identifier)
  support::keep_freed_blocks();
  return tavorine::py::guard([] { return tavorine::create_module().release(); });
}
