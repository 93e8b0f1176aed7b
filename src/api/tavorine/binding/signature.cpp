/*
 * Parses a text signature once into names, defaults and a count of positional parameters, then
 * matches each call's arguments against it. bind yields borrowed references in parameter order,
 * and the caller converts them afterwards; if a conversion fails, blame_argument rewrites the
 * error to name the parameter. Complaints about the call itself go through refuse as TypeError.
 */
#include "api/tavorine/binding/signature.h"

#include <fmt/core.h>

#include <algorithm>

#include "api/tavorine/binding/convert.h"
#include "api/tavorine/binding/exceptions.h"
#include "base/support/number_text.h"

namespace tavorine::py {
namespace {

// Removes the text up to and with the first separator, or all of it.
std::string_view pop_until(std::string_view& text, std::string_view separator) {
  // Without a separator, find gives npos and head is the whole text; the min then keeps
  // remove_prefix within bounds. From "dpi=150.0, *" and ", " the head is "dpi=150.0" and "*"
  // remains.
  const std::string_view head = text.substr(0, text.find(separator));
  text.remove_prefix(std::min(text.size(), head.size() + separator.size()));
  return head;
}

Object literal(std::string_view text) {
  if (text == "None") return Object::none();
  if (text == "False") return to_python(false);
  if (const auto integer = support::parse_integer<int64_t>(text)) return to_python(*integer);
  return to_python(support::parse_double(text).value());
}

}  // namespace

Signature::Signature(std::string_view text) : name_(pop_until(text, "(")) {
  // "render($self, dpi=150.0, *, width=None)" gives two parameters, dpi and width, and a
  // positional count of 1, as width follows the star. Since the list is cut at ", " and the first
  // ")", no default may contain either.
  bool keyword_only = false;
  for (std::string_view list = pop_until(text, ")"); !list.empty();) {
    std::string_view value = pop_until(list, ", ");
    const std::string_view name = pop_until(value, "=");
    if (name == "*") {
      keyword_only = true;
    } else if (name != "$self") {
      parameters_.push_back({name, value.empty() ? nullptr : literal(value).release()});
      if (!keyword_only) ++positional_count_;
    }
  }
}

void Signature::bind(PyObject* positional, PyObject* keywords, std::span<PyObject*> bound) const {
  const size_t given = PyTuple_Size(positional);
  if (given > positional_count_) {
    refuse(
        fmt::format("takes {} positional arguments but {} were given", positional_count_, given));
  }
  for (size_t i = 0; i < bound.size(); ++i) {
    // Null marks a parameter as not given yet. An explicit None is Py_None, not null, so no
    // default replaces it.
    bound[i] = i < given ? PyTuple_GetItem(positional, static_cast<Py_ssize_t>(i)) : nullptr;
  }

  PyObject* key = nullptr;
  PyObject* value = nullptr;
  for (Py_ssize_t at = 0; keywords != nullptr && PyDict_Next(keywords, &at, &key, &value);) {
    const auto name = from_python<std::string_view>(key);
    const size_t i = std::ranges::find(parameters_, name, &Parameter::name) - parameters_.begin();
    if (i == parameters_.size()) {
      refuse(fmt::format("got an unexpected keyword argument '{}'", name));
    }
    if (bound[i] != nullptr) refuse(fmt::format("got multiple values for argument '{}'", name));
    bound[i] = value;
  }

  for (size_t i = 0; i < bound.size(); ++i) {
    const Parameter& parameter = parameters_.at(i);
    // Defaults come only after the keywords; filled in earlier, they would make a keyword look
    // like a second value for its parameter.
    if (bound[i] == nullptr) bound[i] = parameter.default_value;
    if (bound[i] == nullptr) refuse(fmt::format("missing required argument '{}'", parameter.name));
  }
}

void Signature::refuse(std::string_view complaint) const {
  raise(PyExc_TypeError, fmt::format("{}() {}", name_, complaint));
}

void blame_argument(std::string_view name) {
  // Subclasses match too, so a UnicodeEncodeError is raised again as a plain ValueError. Other
  // errors, such as KeyboardInterrupt, keep their indicator and pass on through the last throw.
  for (PyObject* kind : {PyExc_TypeError, PyExc_OverflowError, PyExc_ValueError}) {
    if (!PyErr_ExceptionMatches(kind)) continue;
    PyObject* type = nullptr;
    PyObject* error = nullptr;
    PyObject* traceback = nullptr;
    PyErr_Fetch(&type, &error, &traceback);
    // The fetched value need not be an exception instance yet; normalizing makes it one, so that
    // PyObject_Str gives its message.
    PyErr_NormalizeException(&type, &error, &traceback);
    Py_XDECREF(type);
    Py_XDECREF(traceback);
    // Only the text is kept: a UnicodeEncodeError holds the argument, which may be a password.
    const Object text = Object::steal(PyObject_Str(Object::steal(error).get()));
    raise(kind, fmt::format("argument '{}': {}", name, from_python<std::string_view>(text.get())));
  }
  throw ErrorSet();
}

}  // namespace tavorine::py
