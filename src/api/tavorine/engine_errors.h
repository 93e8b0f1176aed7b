#pragma once

#include "api/pdf-engine/error.h"
#include "api/tavorine/binding/exceptions.h"

namespace tavorine {

// Raises the module's exception for an engine error.
[[noreturn]] void engine_err_to_py(const pdf_engine::EngineError& error, py::Notes notes = {});

template <typename T>
T or_raise(pdf_engine::Result<T> result) {
  if (!result) engine_err_to_py(result.error());
  return *std::move(result);
}

}  // namespace tavorine
