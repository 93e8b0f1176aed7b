// Values from and to Python: `to_python(value)` and `from_python<T>(object)`.
#pragma once

#include "api/tavorine/binding/object.h"

#include <array>
#include <concepts>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

#include "base/support/bytes.h"
#include "base/support/functional.h"

namespace tavorine::py {

// Specialised for each type that crosses the boundary, with `to`, `from` or both.
template <typename T>
struct Converter;

template <typename T>
Object to_python(T&& value) {
  return Converter<std::decay_t<T>>::to(std::forward<T>(value));
}

// A view in the result borrows from `object`.
template <typename T>
T from_python(PyObject* object) {
  return Converter<T>::from(object);
}

// `receiver.method(arguments...)`
template <typename... Arguments>
Object call_method(const Object& receiver, const char* method, Arguments&&... arguments) {
  return Object::steal(PyObject_CallFunctionObjArgs(
      receiver.attribute(method).get(), to_python(std::forward<Arguments>(arguments)).get()...,
      nullptr));
}

// Calls `visit` with each item of a sequence other than a str, however long it claims to be.
void for_each_item(PyObject* sequence, support::FunctionRef<void(PyObject*)> visit);

namespace detail {
int64_t to_signed(PyObject* object);
uint64_t to_unsigned(PyObject* object);
[[noreturn]] void raise_out_of_range();
void expect_sequence(PyObject* object, size_t length);
void expect_tuple(PyObject* object, size_t length);
}  // namespace detail

template <>
struct Converter<Object> {
  static Object to(Object object) { return object; }
  static Object from(PyObject* object) { return Object::borrow(object); }
};

template <>
struct Converter<bool> {
  static Object to(bool value) { return Object::borrow(value ? Py_True : Py_False); }
  static bool from(PyObject* object);
};

template <std::integral T>
struct Converter<T> {
  static Object to(T value) {
    return Object::steal(std::is_signed_v<T> ? PyLong_FromLongLong(value)
                                             : PyLong_FromUnsignedLongLong(value));
  }
  static T from(PyObject* object) {
    const auto narrow = [](auto wide) {
      if (!std::in_range<T>(wide)) detail::raise_out_of_range();
      return static_cast<T>(wide);
    };
    return std::is_signed_v<T> ? narrow(detail::to_signed(object))
                               : narrow(detail::to_unsigned(object));
  }
};

template <std::floating_point T>
struct Converter<T> {
  static Object to(T value) { return Object::steal(PyFloat_FromDouble(value)); }
  static T from(PyObject* object) {
    const double value = PyFloat_AsDouble(object);
    if (value == -1 && PyErr_Occurred() != nullptr) throw ErrorSet();
    return static_cast<T>(value);
  }
};

// Text from a file need not be valid UTF-8; what is not becomes U+FFFD.
template <>
struct Converter<std::string_view> {
  static Object to(std::string_view text);
  static std::string_view from(PyObject* object);
};

template <>
struct Converter<const char*> : Converter<std::string_view> {};

template <>
struct Converter<std::string> : Converter<std::string_view> {
  static std::string from(PyObject* object) {
    return std::string(from_python<std::string_view>(object));
  }
};

// A str, as the bytes by which the system knows the file (`os.fsencode`), whatever their encoding.
struct Path {
  std::string bytes;

  operator std::string_view() const { return bytes; }
};

template <>
struct Converter<Path> {
  static Object to(const Path& path);
  static Path from(PyObject* object);
};

template <>
struct Converter<support::Bytes> {
  static Object to(support::Bytes bytes);
  static support::Bytes from(PyObject* object);
};

// From bytes, a bytearray or any sequence of integers from 0 to 255.
template <>
struct Converter<support::ByteVector> : Converter<support::Bytes> {
  static support::ByteVector from(PyObject* object);
};

template <typename T>
struct Converter<std::optional<T>> {
  static Object to(std::optional<T> value) {
    return value ? to_python(*std::move(value)) : Object::none();
  }
  static std::optional<T> from(PyObject* object) {
    if (object == Py_None) return std::nullopt;
    return from_python<T>(object);
  }
};

// To a list, from a sequence. T must own its value.
template <typename T>
struct Converter<std::vector<T>> {
  static Object to(std::vector<T> values) {
    Object list = Object::steal(PyList_New(0));
    for (T& value : values) check(PyList_Append(list.get(), to_python(std::move(value)).get()));
    return list;
  }
  static std::vector<T> from(PyObject* object) {
    std::vector<T> values;
    for_each_item(object, [&](PyObject* item) { values.push_back(from_python<T>(item)); });
    return values;
  }
};

// From a sequence of that length.
template <typename T, size_t N>
struct Converter<std::array<T, N>> {
  static std::array<T, N> from(PyObject* object) {
    detail::expect_sequence(object, N);
    std::array<T, N> values;
    for (Py_ssize_t i = 0; T & value : values) {
      value = from_python<T>(Object::steal(PySequence_GetItem(object, i++)).get());
    }
    return values;
  }
};

// To and from a tuple, and nothing else.
template <typename... Ts>
struct Converter<std::tuple<Ts...>> {
  static Object to(const std::tuple<Ts...>& values) {
    const auto pack = [](const Ts&... items) {
      return Object::steal(PyTuple_Pack(sizeof...(Ts), to_python(items).get()...));
    };
    return std::apply(pack, values);
  }
  static std::tuple<Ts...> from(PyObject* object) {
    detail::expect_tuple(object, sizeof...(Ts));
    auto next = [object, i = Py_ssize_t{0}]() mutable { return PyTuple_GetItem(object, i++); };
    return {from_python<Ts>(next())...};  // braces evaluate from left to right
  }
};

}  // namespace tavorine::py
