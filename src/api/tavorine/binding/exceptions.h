// The module's exceptions, and the boundary that no C++ exception crosses.
#pragma once

#include "api/tavorine/binding/object.h"

#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

namespace tavorine::py {

// `Base` is TavorineError; the others are its subclasses Tavorine<Name>Error.
enum class Exception { Base, Parse, Validation, Render, Encrypted, PageRange, Io, Geometry, Limit };

PyObject* exception_type(Exception exception);
void add_exceptions(const Object& module);

// Lines that a traceback shows below the message, and `str()` leaves out (PEP 678).
using Notes = std::vector<std::string>;

[[noreturn]] void raise(PyObject* type, std::string_view message, Notes notes = {});
[[noreturn]] inline void raise(Exception exception, std::string_view message, Notes notes = {}) {
  raise(exception_type(exception), message, std::move(notes));
}

// Sets the error indicator from the C++ exception being handled: MemoryError for a failed
// allocation, and else `fault_type`. If that is null, too much work is TavorineLimitError and an
// internal fault TavorineError. The message of such a fault says so.
void set_error_from_current_exception(PyObject* fault_type) noexcept;

// Whether this thread can run C++ code. If not, MemoryError is set.
bool prepare_thread() noexcept;

// Runs the body of a function that the interpreter calls. If it throws, the result is null or -1,
// with a Python exception set.
template <typename Body>
auto guard(Body&& body, PyObject* fault_type = nullptr) noexcept -> decltype(body()) {
  try {
    if (prepare_thread()) return body();
  } catch (...) {
    set_error_from_current_exception(fault_type);
  }
  if constexpr (std::is_pointer_v<decltype(body())>) {
    return nullptr;
  } else {
    return -1;
  }
}

}  // namespace tavorine::py
