#include "api/tavorine/binding/exceptions.h"

#include <array>
#include <exception>
#include <new>
#include <string>

#include "api/tavorine/binding/convert.h"
#include "base/support/work.h"

namespace tavorine::py {
namespace {

struct Description {
  const char* name;
  const char* doc;
};

// In the order of `Exception`.
constexpr auto kDescriptions = std::to_array<Description>({
    {"TavorineError", "Base exception for all Tavorine errors."},
    {"TavorineParseError",
     "Raised when a PDF cannot be parsed (corrupt, truncated, or not a PDF)."},
    {"TavorineValidationError", "Raised when a document fails schema or compliance validation."},
    {"TavorineRenderError", "Raised when page rendering or XFA flattening fails."},
    {"TavorineEncryptedError", "Raised when an operation is blocked by PDF encryption."},
    {"TavorinePageRangeError", "Raised when a page index is out of range."},
    {"TavorineIoError", "Raised on file-system I/O errors."},
    {"TavorineGeometryError", "Raised when a page has an invalid or unsupported geometry."},
    {"TavorineLimitError",
     "Raised when a processing limit (page count, file size, etc.) is exceeded."},
});

void set_error(PyObject* type, std::string_view message) {
  PyErr_SetObject(type, to_python(message).get());
}

}  // namespace

PyObject* exception_type(Exception exception) {
  static std::array<PyObject*, kDescriptions.size()> types;
  const auto index = static_cast<size_t>(exception);
  if (types[index] == nullptr) {
    PyObject* base =
        exception == Exception::Base ? PyExc_Exception : exception_type(Exception::Base);
    const auto& [name, doc] = kDescriptions[index];
    const std::string qualified = std::string("tavorine.") + name;
    types[index] =
        Object::steal(PyErr_NewExceptionWithDoc(qualified.c_str(), doc, base, nullptr)).release();
  }
  return types[index];
}

void add_exceptions(const Object& module) {
  for (size_t i = 0; i < kDescriptions.size(); ++i) {
    PyObject* type = exception_type(static_cast<Exception>(i));
    check(PyModule_AddObjectRef(module.get(), kDescriptions[i].name, type));
  }
}

void raise(PyObject* type, std::string_view message) {
  set_error(type, message);
  throw ErrorSet();
}

void set_error_from_current_exception(PyObject* fault_type) noexcept {
  const auto report = [fault_type](Exception kind, std::string_view prefix, std::string_view text) {
    try {
      set_error(fault_type != nullptr ? fault_type : exception_type(kind),
                std::string(prefix).append(text));
    } catch (...) {
      PyErr_NoMemory();
    }
  };
  try {
    throw;
  } catch (const ErrorSet&) {
    // The indicator tells what happened.
  } catch (const std::bad_alloc&) {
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
