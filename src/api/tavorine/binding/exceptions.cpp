/*
 * Creates the module's Python exception types on demand and carries failures from C++ into the
 * interpreter's error indicator. exception_type keeps one type per Exception value in a static
 * table, so a type raised from C++ is the same object that add_exceptions exports. raise sets the
 * indicator and throws ErrorSet; guard catches that and calls set_error_from_current_exception,
 * which leaves the indicator alone for ErrorSet and translates other C++ exceptions.
 */
#include "api/tavorine/binding/exceptions.h"

#include <array>
#include <exception>
#include <new>
#include <string>

#include "api/tavorine/binding/convert.h"
#include "base/support/enum_table.h"
#include "base/support/thread_data.h"
#include "base/support/work.h"

namespace tavorine::py {
namespace {

struct Description {
  const char* name;
  const char* doc;
};

constexpr support::EnumTable<Exception, Description> kDescriptions = {
    {{Exception::Base, {"TavorineError", "Base exception for all Tavorine errors."}},
     {Exception::Parse,
      {"TavorineParseError",
       "Raised when a PDF cannot be parsed (corrupt, truncated, or not a PDF)."}},
     {Exception::Validation,
      {"TavorineValidationError", "Raised when a document fails schema or compliance validation."}},
     {Exception::Render,
      {"TavorineRenderError", "Raised when page rendering or XFA flattening fails."}},
     {Exception::Encrypted,
      {"TavorineEncryptedError", "Raised when an operation is blocked by PDF encryption."}},
     {Exception::PageRange,
      {"TavorinePageRangeError", "Raised when a page index is out of range."}},
     {Exception::Io, {"TavorineIoError", "Raised on file-system I/O errors."}},
     {Exception::Geometry,
      {"TavorineGeometryError", "Raised when a page has an invalid or unsupported geometry."}},
     {Exception::Limit,
      {"TavorineLimitError",
       "Raised when a processing limit (page count, file size, etc.) is exceeded."}}}};

void set_error(PyObject* type, std::string_view message) {
  PyErr_SetObject(type, to_python(message).get());
}

}  // namespace

PyObject* exception_type(Exception exception) {
  // A slot stays null until its type is first asked for, and also if creating the type throws, so
  // a later call tries again. Asking for Parse first creates Base through the recursive call,
  // which goes no deeper because Base derives from PyExc_Exception.
  static std::array<PyObject*, kDescriptions.kSize> types;
  PyObject*& type = types[static_cast<size_t>(exception)];
  if (type == nullptr) {
    PyObject* base =
        exception == Exception::Base ? PyExc_Exception : exception_type(Exception::Base);
    const auto& [name, doc] = kDescriptions[exception];
    const std::string qualified = std::string("tavorine.") + name;
    // The slot keeps this reference for good, so callers can use the returned pointer without
    // owning it.
    type =
        Object::steal(PyErr_NewExceptionWithDoc(qualified.c_str(), doc, base, nullptr)).release();
  }
  return type;
}

void add_exceptions(const Object& module) {
  for (size_t i = 0; i < kDescriptions.kSize; ++i) {
    // The cast needs enumerators that run from 0 without gaps. PyModule_AddObjectRef takes a
    // reference of its own, so the table keeps its one.
    const auto exception = static_cast<Exception>(i);
    check(PyModule_AddObjectRef(module.get(), kDescriptions[exception].name,
                                exception_type(exception)));
  }
}

void raise(PyObject* type, std::string_view message, Notes notes) {
  const Object error =
      Object::steal(PyObject_CallFunctionObjArgs(type, to_python(message).get(), nullptr));
  // Python 3.10 has no `add_note`, and prints none.
  if (!notes.empty()) {
    check(PyObject_SetAttrString(error.get(), "__notes__", to_python(std::move(notes)).get()));
  }
  PyErr_SetObject(type, error.get());
  throw ErrorSet();
}

bool prepare_thread() noexcept {
  if (support::prepare_thread()) return true;
  PyErr_NoMemory();
  return false;
}

void set_error_from_current_exception(PyObject* fault_type) noexcept {
  const auto report = [fault_type](Exception kind, std::string_view prefix, std::string_view text) {
    try {
      // Creating the type or the text can itself throw, and an exception that left this noexcept
      // function would end the process.
      set_error(fault_type != nullptr ? fault_type : exception_type(kind),
                std::string(prefix).append(text));
    } catch (...) {
      PyErr_NoMemory();
    }
  };
  try {
    // Rethrows the exception in flight to sort it by type, so this must run inside a catch block;
    // with none in flight it would terminate the process.
    throw;
  } catch (const ErrorSet&) {
    // The indicator tells what happened.
  } catch (const std::bad_alloc&) {
    // std::bad_alloc derives from std::exception, so its handler has to come before that one.
    PyErr_NoMemory();
  } catch (const support::WorkLimitExceeded& excess) {
    report(Exception::Limit, "", excess.what());
  } catch (const std::exception& fault) {
    report(Exception::Base, "internal fault: ", fault.what());
  } catch (...) {
    report(Exception::Base, "internal fault", "");
  }
}

}  // namespace tavorine::py
