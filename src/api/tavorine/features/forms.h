#pragma once

#include "api/tavorine/classes/document.h"

namespace tavorine {

// Python's `FormField`.
struct PyFormField {
  static void describe(py::Class<PyFormField>& c);

  std::string name;
  std::string_view field_type;
  std::optional<std::string> value;
  std::optional<size_t> page;
};

// `get_form_fields`, `set_form_field`, `set_multi_select` and `set_form_field_multi`
void add_form_methods(py::Class<PyDocument>& c);

}  // namespace tavorine
