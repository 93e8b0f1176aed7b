/*
 * Converts between Python objects and C++ values, checking the type before any content is read. A
 * wrong type raises TypeError and a wrong length ValueError, while errors that the interpreter has
 * already set are passed on by throwing `ErrorSet`. Text and bytes are read as views into the
 * Python object, so these hold only while that object lives; paths and byte vectors are copied.
 */
#include "api/tavorine/binding/convert.h"

#include <fmt/core.h>

#include "api/tavorine/binding/exceptions.h"

namespace tavorine::py {
namespace {

void expect(bool holds, PyObject* object, std::string_view type) {
  if (holds) return;
  const Object actual = Object::steal(PyObject_Type(object)).attribute("__name__");
  raise(PyExc_TypeError, fmt::format("'{}' object cannot be converted to '{}'",
                                     from_python<std::string_view>(actual.get()), type));
}

// `PyNumber_Index` takes integers and objects with `__index__`, but refuses floats and strings
// instead of rounding or parsing them.
template <typename T>
T read_integer(PyObject* object, T (*read)(PyObject*)) {
  const T value = read(Object::steal(PyNumber_Index(object)).get());
  // -1 is both the error mark and a possible value, for unsigned reads 18446744073709551615, so
  // only a pending exception tells a failure from a number.
  if (value == static_cast<T>(-1) && PyErr_Occurred() != nullptr) throw ErrorSet();
  return value;
}

void expect_length(std::string_view kind, size_t expected, size_t actual) {
  if (actual == expected) return;
  raise(PyExc_ValueError,
        fmt::format("expected a {} of length {} (got {})", kind, expected, actual));
}

}  // namespace

void for_each_item(PyObject* sequence, support::FunctionRef<void(PyObject*)> visit) {
  // A str is a sequence too, and would otherwise be taken apart into its characters.
  expect(PySequence_Check(sequence) && !PyUnicode_Check(sequence), sequence, "list");
  const Object items = Object::steal(PyObject_GetIter(sequence));
  while (PyObject* item = PyIter_Next(items.get())) visit(Object::steal(item).get());
  // `PyIter_Next` returns null at the end and on failure alike. Without this check, an iterator
  // that raises halfway would pass for a shorter list.
  if (PyErr_Occurred() != nullptr) throw ErrorSet();
}

int64_t detail::to_signed(PyObject* object) { return read_integer(object, PyLong_AsLongLong); }

uint64_t detail::to_unsigned(PyObject* object) {
  return read_integer(object, PyLong_AsUnsignedLongLong);
}

void detail::raise_out_of_range() { raise(PyExc_OverflowError, "integer out of range"); }

void detail::expect_sequence(PyObject* object, size_t length) {
  expect(PySequence_Check(object), object, "sequence");
  // The size comes from the object's own `__len__`, which may raise, hence the `check`. A tuple's
  // size cannot fail once its type is known.
  expect_length("sequence", length, check(PySequence_Size(object)));
}

void detail::expect_tuple(PyObject* object, size_t length) {
  expect(PyTuple_Check(object), object, "tuple");
  expect_length("tuple", length, PyTuple_Size(object));
}

bool Converter<bool>::from(PyObject* object) {
  // Only True and False pass, not 0, 1 or None. Both are singletons, so comparing pointers is
  // enough.
  expect(PyBool_Check(object), object, "bool");
  return object == Py_True;
}

Object Converter<std::string_view>::to(std::string_view text) {
  // Malformed UTF-8 becomes replacement characters instead of raising an exception.
  return Object::steal(PyUnicode_DecodeUTF8(text.data(), std::ssize(text), "replace"));
}

std::string_view Converter<std::string_view>::from(PyObject* object) {
  expect(PyUnicode_Check(object), object, "str");
  Py_ssize_t size = 0;
  const char* text = PyUnicode_AsUTF8AndSize(object, &size);
  // A str with a lone surrogate has no UTF-8 form and ends up here. Otherwise the text is cached
  // in the str, which owns what the view points to.
  if (text == nullptr) throw ErrorSet();
  return {text, static_cast<size_t>(size)};
}

Object Converter<Path>::to(const Path& path) {
  return Object::steal(PyUnicode_DecodeFSDefaultAndSize(path.bytes.data(), std::ssize(path.bytes)));
}

Path Converter<Path>::from(PyObject* object) {
  expect(PyUnicode_Check(object), object, "str");
  const Object encoded = Object::steal(PyUnicode_EncodeFSDefault(object));
  // The copy is needed because `encoded` is released on return, and its bytes with it.
  return {std::string(support::as_text(from_python<support::Bytes>(encoded.get())))};
}

Object Converter<support::Bytes>::to(support::Bytes bytes) {
  return Object::steal(
      PyBytes_FromStringAndSize(support::as_text(bytes).data(), std::ssize(bytes)));
}

support::Bytes Converter<support::Bytes>::from(PyObject* object) {
  expect(PyBytes_Check(object), object, "bytes");
  return support::as_bytes({PyBytes_AsString(object), static_cast<size_t>(PyBytes_Size(object))});
}

support::ByteVector Converter<support::ByteVector>::from(PyObject* object) {
  // Exact bytes and bytearrays are copied in one go. Everything else, subclasses included, is
  // iterated below, with each item converted to a `uint8_t`: [1, 2] gives two bytes, and a str is
  // refused.
  if (PyBytes_CheckExact(object)) return support::to_vector(from_python<support::Bytes>(object));
  if (PyByteArray_CheckExact(object)) {
    const char* start = PyByteArray_AsString(object);
    return {start, start + PyByteArray_Size(object)};
  }
  support::ByteVector bytes;
  for_each_item(object, [&](PyObject* item) { bytes.push_back(from_python<uint8_t>(item)); });
  return bytes;
}

}  // namespace tavorine::py
