#include "api/tavorine/binding/exceptions.h"
#include "api/tavorine/module.h"

PyMODINIT_FUNC PyInit__native() {  // NOLINT(bugprone-reserved-identifier)
  return tavorine::py::guard([] { return tavorine::create_module().release(); });
}
