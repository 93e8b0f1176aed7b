/*
 * Turns a collected class description into a Python heap type, and allocates and frees the
 * instances of such types. The description gathers names, getters, methods and slots in vectors;
 * creating the type uses them up, closes each table with an empty entry and passes them to the
 * interpreter. Tables that the type goes on pointing to are made immortal, while the slots need to
 * last only for that one call.
 */
#include "api/tavorine/binding/class.h"

#include <fmt/core.h>

namespace tavorine::py::detail {
namespace {

// The inherited constructor would hand out an instance whose C++ value was never built.
PyObject* refuse_construction(PyTypeObject* type, PyObject*, PyObject*) {
  return guard([&]() -> PyObject* {
    const Object name = Object::borrow(reinterpret_cast<PyObject*>(type)).attribute("__name__");
    raise(PyExc_TypeError,
          fmt::format("No constructor defined for {}", from_python<std::string_view>(name.get())));
  });
}

// Returning false lets an exception from the `with` block carry on. The signature also supplies
// the parameter types for `__exit__`.
bool exit_context(const Object&, const Object&, const Object&) { return false; }

// The interpreter's tables end with an empty entry.
template <typename T>
T* immortal_table(std::vector<T> entries) {
  entries.emplace_back();
  return immortal(std::move(entries)).data();
}

}  // namespace

void ClassDefinition::name(std::string_view name, std::string_view doc, std::string_view module) {
  // Python splits this at the last dot: "builtins.Point" gives the module "builtins" and the
  // `__name__` "Point".
  qualified_name_ = fmt::format("{}.{}", module, name);
  doc_ = doc;
}

void ClassDefinition::context_manager() {
  static constexpr SignatureText kEnter = "__enter__($self)";
  static constexpr SignatureText kExit =
      "__exit__($self, _exc_type=None, _exc_val=None, _exc_tb=None)";
  const auto enter = [](PyObject* self, PyObject* positional, PyObject* keywords) {
    return guard([&] {
      // `Object::borrow` is the function invoked, with `self` as its argument, so `with x as y`
      // binds y to x itself.
      return bind_and_invoke<kEnter, std::tuple<>>(Object::borrow, positional, keywords, self);
    });
  };
  const auto exit = [](PyObject*, PyObject* positional, PyObject* keywords) {
    using Parameters = decltype(parameters(exit_context));
    return guard(
        [&] { return bind_and_invoke<kExit, Parameters>(exit_context, positional, keywords); });
  };
  methods_.push_back(method_definition(kEnter.view(), "Context manager entry.", enter));
  methods_.push_back(method_definition(kExit.view(), "Context manager exit.", exit));
}

PyObject* ClassDefinition::create_type(size_t instance_size) && {
  if (constructor_signature_.empty()) {
    slot(Py_tp_new, refuse_construction);
  } else {
    // Has to happen before the slot below takes `doc_.data()`, as a new string would leave that
    // pointer dangling. The interpreter copies the text while it creates the type.
    doc_ = docstring(constructor_signature_, doc_);
  }
  slots_.push_back({Py_tp_doc, doc_.data()});
  slots_.push_back({Py_tp_getset, immortal_table(std::move(getters_))});
  slots_.push_back({Py_tp_methods, immortal_table(std::move(methods_))});
  slots_.emplace_back();

  PyType_Spec spec{immortal(std::move(qualified_name_)).c_str(), static_cast<int>(instance_size), 0,
                   Py_TPFLAGS_DEFAULT | Py_TPFLAGS_IMMUTABLETYPE, slots_.data()};
  return Object::steal(PyType_FromSpec(&spec)).release();
}

// The memory is zeroed but holds no C++ value yet. The caller has to construct one before the
// reference can be dropped, because deallocation destroys it.
Object allocate_instance(PyObject* type) {
  return Object::steal(PyType_GenericAlloc(reinterpret_cast<PyTypeObject*>(type), 0));
}

void free_instance(PyObject* instance) {
  // Read before the memory goes. An instance of a heap type owns a reference to its type, taken on
  // allocation, which is given back last because it may be what keeps the type alive.
  PyTypeObject* type = Py_TYPE(instance);
  PyObject_Free(instance);
  Py_DECREF(reinterpret_cast<PyObject*>(type));
}

}  // namespace tavorine::py::detail
