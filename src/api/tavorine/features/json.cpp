#include "api/tavorine/features/json.h"

#include <nlohmann/json.hpp>

#include "api/tavorine/binding/convert.h"

namespace tavorine {

py::Object json_to_py(const nlohmann::json& value) {
  if (value.is_boolean()) return py::to_python(value.get<bool>());
  if (value.is_string()) return py::to_python(value.get_ref<const std::string&>());
  if (value.is_number()) {
    const bool is_huge = value.is_number_unsigned() && value.get<uint64_t>() > INT64_MAX;
    return value.is_number_float() || is_huge ? py::to_python(value.get<double>())
                                              : py::to_python(value.get<int64_t>());
  }
  if (value.is_array()) {
    std::vector<py::Object> items;
    for (const nlohmann::json& item : value) items.push_back(json_to_py(item));
    return py::to_python(std::move(items));
  }
  if (!value.is_object()) return py::Object::none();
  py::Object dict = py::Object::steal(PyDict_New());
  for (auto entry = value.begin(); entry != value.end(); ++entry) {
    py::check(PyDict_SetItemString(dict.get(), entry.key().c_str(), json_to_py(*entry).get()));
  }
  return dict;
}

}  // namespace tavorine
