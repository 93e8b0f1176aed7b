// C++ types as Python classes. A type becomes one by describing itself:
//
//   struct PyPoint {
//     static void describe(py::Class<PyPoint>& c) {
//       c.name("Point", "A position.");
//       c.getter<&PyPoint::x>("x", "From the left.");
//       c.method<"moved($self, dx=0.0)", &PyPoint::moved>("The point, further right.");
//     }
//     ...
//   };
//
// `to_python` then moves such a value into a new instance. A member is anything that std::invoke
// can call with the value. The classes are immutable and cannot be subclassed.
//
// A type that reads an open file has a `size_t file_size() const`, which limits the work of every
// call on it.
#pragma once

#include "api/tavorine/binding/object.h"

#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "api/tavorine/binding/function.h"
#include "base/support/work.h"

namespace tavorine::py {

template <typename T>
class Class;

template <typename T>
concept Described = requires(Class<T>& c) { T::describe(c); };

namespace detail {

template <typename T>
struct Instance {
  PyObject header;
  T value;
};

template <typename T>
T& value_of(PyObject* instance) {
  return reinterpret_cast<Instance<T>*>(instance)->value;
}

// What a description comes to, whatever the C++ type.
class ClassDefinition {
 public:
  void name(std::string_view name, std::string_view doc, std::string_view module = "builtins");

  // `__enter__` and `__exit__`, which close nothing.
  void context_manager();

 protected:
  template <typename Function>
  void slot(int id, Function* function) {
    slots_.push_back({id, reinterpret_cast<void*>(function)});
  }
  PyObject* create_type(size_t instance_size) &&;

  std::string qualified_name_;
  std::string doc_;
  std::string_view constructor_signature_;
  std::vector<PyGetSetDef> getters_;
  std::vector<PyMethodDef> methods_;
  std::vector<PyType_Slot> slots_;
};

template <typename T>
auto limit_work_on(const T& self) {
  if constexpr (requires { self.file_size(); }) {
    return support::WorkLimit::for_call(self.file_size());
  } else {
    return std::monostate();
  }
}

Object allocate_instance(PyObject* type);
void free_instance(PyObject* instance);

}  // namespace detail

template <typename T>
class Class : public detail::ClassDefinition {
 public:
  // Made on first use, and kept for the life of the process.
  static PyObject* type() {
    static PyObject* type = nullptr;
    if (type == nullptr) {
      Class definition;
      T::describe(definition);
      definition.slot(
          Py_tp_dealloc, +[](PyObject* self) {
            std::destroy_at(&detail::value_of<T>(self));
            detail::free_instance(self);
          });
      type = std::move(definition).create_type(sizeof(detail::Instance<T>));
    }
    return type;
  }

  // What an internal fault in this class raises, in place of TavorineError.
  void faults_raise(PyObject* exception) { fault_type_ = exception; }

  // Without a constructor, calling the class raises TypeError.
  template <SignatureText kText, auto kFunction>
  void constructor() {
    constructor_signature_ = kText.view();
    slot(
        Py_tp_new, +[](PyTypeObject*, PyObject* positional, PyObject* keywords) {
          return call_static<kText, kFunction>(nullptr, positional, keywords);
        });
  }

  template <auto kMember>
  void getter(const char* name, const char* doc = "") {
    const auto get = [](PyObject* self, void*) { return call_plain<kMember>(self); };
    getters_.push_back({name, get, nullptr, doc, nullptr});
  }

  template <SignatureText kText, auto kMember>
  void method(std::string_view doc) {
    methods_.push_back(detail::method_definition(kText.view(), doc, call_member<kText, kMember>));
  }

  template <SignatureText kText, auto kFunction>
  void static_method(std::string_view doc) {
    methods_.push_back(
        detail::method_definition(kText.view(), doc, call_static<kText, kFunction>, METH_STATIC));
  }

  template <auto kMember>
  void repr() {
    slot(Py_tp_repr, call_plain<kMember>);
  }

  template <auto kMember>
  void str() {
    slot(Py_tp_str, call_plain<kMember>);
  }

  // `len(x)` and `x[index]`. The member sees a negative index as it was written.
  template <auto kLength, auto kItem>
  void indexing() {
    const auto length = +[](PyObject* self) {
      return call(self, [](T& value) { return Py_ssize_t(std::invoke(kLength, value)); });
    };
    slot(Py_mp_length, length);
    slot(Py_sq_length, length);
    slot(
        Py_mp_subscript, +[](PyObject* self, PyObject* index) {
          return call(self, [&](T& value) {
            return detail::invoke_for_python(kItem, value,
                                             detail::convert_argument<int64_t>(index, "index"));
          });
        });
  }

  template <auto kMember>
  void iterable() {
    slot(Py_tp_iter, call_plain<kMember>);
  }

  // The member returns the next item, or an empty optional at the end.
  template <auto kNext>
  void iterator() {
    slot(Py_tp_iter, PyObject_SelfIter);
    slot(
        Py_tp_iternext, +[](PyObject* self) {
          return call(self, [](T& value) {
            auto item = std::invoke(kNext, value);
            return item ? to_python(*std::move(item)).release() : nullptr;
          });
        });
  }

 private:
  static auto call(PyObject* self, auto&& body) {
    const auto limited = [&] {
      T& value = detail::value_of<T>(self);
      [[maybe_unused]] const auto limit = detail::limit_work_on(value);
      return body(value);
    };
    return guard(limited, fault_type_);
  }

  template <auto kMember>
  static PyObject* call_plain(PyObject* self) {
    return call(self, [](T& value) { return detail::invoke_for_python(kMember, value); });
  }

  template <SignatureText kText, auto kMember>
  static PyObject* call_member(PyObject* self, PyObject* positional, PyObject* keywords) {
    using Parameters = decltype(detail::parameters_after_self(kMember));
    return call(self, [&](T& value) {
      return detail::bind_and_invoke<kText, Parameters>(kMember, positional, keywords, value);
    });
  }

  template <SignatureText kText, auto kFunction>
  static PyObject* call_static(PyObject*, PyObject* positional, PyObject* keywords) {
    return detail::call_function<kText, kFunction>(positional, keywords, fault_type_);
  }

  static inline PyObject* fault_type_ = nullptr;
};

template <Described T>
struct Converter<T> {
  // An instance is destroyed as a T from the moment it exists.
  static_assert(std::is_nothrow_move_constructible_v<T>);

  static Object to(T value) {
    Object instance = detail::allocate_instance(Class<T>::type());
    std::construct_at(&detail::value_of<T>(instance.get()), std::move(value));
    return instance;
  }
};

template <Described... Ts>
void add_classes(const Object& module) {
  (check(PyModule_AddType(module.get(), reinterpret_cast<PyTypeObject*>(Class<Ts>::type()))), ...);
}

// Each value as a Wrapper, for a list of instances.
template <Described Wrapper, typename T>
std::vector<Wrapper> wrap_each(std::vector<T> values) {
  std::vector<Wrapper> wrappers;
  wrappers.reserve(values.size());
  for (T& value : values) wrappers.push_back(Wrapper{std::move(value)});
  return wrappers;
}

}  // namespace tavorine::py
