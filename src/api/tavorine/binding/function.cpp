/*
 * Builds the method definitions and docstrings behind C++ functions exposed to Python, and adds
 * the finished functions to a module.
 */
#include "api/tavorine/binding/function.h"

#include <fmt/core.h>

namespace tavorine::py::detail {

std::string docstring(std::string_view signature, std::string_view doc) {
  return fmt::format("{}\n--\n\n{}", signature, doc);
}

PyMethodDef method_definition(std::string_view signature, std::string_view doc,
                              PyCFunctionWithKeywords call, int flags) {
  // For "validate_pdfa(path)" the parenthesis is at 13, so the name is "validate_pdfa".
  // METH_KEYWORDS makes the interpreter call the pointer with three arguments, which matches its
  // type before the casts.
  return {immortal(std::string(signature.substr(0, signature.find('(')))).c_str(),
          reinterpret_cast<PyCFunction>(reinterpret_cast<void (*)()>(call)),
          METH_VARARGS | METH_KEYWORDS | flags, immortal(docstring(signature, doc)).c_str()};
}

void add_function(const Object& module, const PyMethodDef& definition) {
  // The function object keeps a pointer to its definition, so it gets a copy that outlives the
  // caller's.
  const Object function = Object::steal(
      PyCFunction_NewEx(&immortal(definition), module.get(), module.attribute("__name__").get()));
  check(PyModule_AddObjectRef(module.get(), definition.ml_name, function.get()));
}

}  // namespace tavorine::py::detail
