#pragma once

#include "api/tavorine/binding/object.h"

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace tavorine::py {

// The parameters of a callable, read from the text signature that help() shows, so that the two
// cannot disagree: "render($self, dpi=150.0, *, width=None)". A default is None, False or a number.
class Signature {
 public:
  // `text` must outlive the signature.
  explicit Signature(std::string_view text);

  // Fills `bound`, one borrowed reference per parameter, from a call's tuple and optional
  // dictionary. Raises TypeError if they do not fit.
  void bind(PyObject* positional, PyObject* keywords, std::span<PyObject*> bound) const;

  std::string_view parameter_name(size_t index) const { return parameters_[index].name; }

 private:
  struct Parameter {
    std::string_view name;
    PyObject* default_value;  // null if it is required; never released
  };

  [[noreturn]] void refuse(std::string_view complaint) const;

  std::string_view name_;
  std::vector<Parameter> parameters_;
  size_t positional_count_ = 0;
};

// Puts the parameter's name before the message of the conversion error that is set, and throws it.
[[noreturn]] void blame_argument(std::string_view name);

}  // namespace tavorine::py
