// References to Python objects. Everything in this folder needs the interpreter lock.
#pragma once

#define PY_SSIZE_T_CLEAN
#include <Python.h>

#include <utility>

namespace tavorine::py {

// Thrown while the interpreter's error indicator is set. `guard` ends its flight.
struct ErrorSet {};

// Passes on the result of an interpreter function that fails with a negative number.
template <typename T>
T check(T status) {
  if (status < 0) throw ErrorSet();
  return status;
}

// An owning reference.
class Object {
 public:
  // Takes the new reference that an interpreter function returned, or throws its failure.
  static Object steal(PyObject* object) {
    if (object == nullptr) throw ErrorSet();
    return Object(object);
  }
  static Object borrow(PyObject* object) { return steal(Py_XNewRef(object)); }
  static Object none() { return borrow(Py_None); }
  static Object import(const char* module) { return steal(PyImport_ImportModule(module)); }

  Object() = default;
  Object(const Object& other) : object_(Py_XNewRef(other.object_)) {}
  Object(Object&& other) noexcept : object_(other.release()) {}
  Object& operator=(Object other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }
  ~Object() { Py_XDECREF(object_); }

  PyObject* get() const { return object_; }
  PyObject* release() { return std::exchange(object_, nullptr); }

  Object attribute(const char* name) const { return steal(PyObject_GetAttrString(object_, name)); }

 private:
  explicit Object(PyObject* object) : object_(object) {}

  PyObject* object_ = nullptr;
};

}  // namespace tavorine::py
