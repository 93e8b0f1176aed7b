/*
 * Converts a JSON value to the matching Python object by visiting its variant, calling itself for
 * the items of arrays and objects. The recursion goes as deep as the value is nested.
 */
#include "api/tavorine/features/json.h"

#include "api/tavorine/binding/convert.h"
#include "base/support/functional.h"

namespace tavorine {

using pdf_manip::text_edit::Json;

py::Object json_to_py(const Json& json) {
  const support::Overloaded convert{
      [](std::monostate) { return py::Object::none(); },
      [](uint64_t number) {
        // Integers above the signed 64-bit range become floats: 9223372036854775807 stays an int,
        // and 9223372036854775808 turns into 9.223372036854775808e18.
        return std::in_range<int64_t>(number) ? py::to_python(number)
                                              : py::to_python(static_cast<double>(number));
      },
      [](const Json::Array& array) {
        py::Object list = py::Object::steal(PyList_New(0));
        // The list takes its own reference to the item, so the temporary may drop its own
        // afterwards.
        for (const Json& item : array) py::check(PyList_Append(list.get(), json_to_py(item).get()));
        return list;
      },
      [](const Json::Object& object) {
        py::Object dict = py::Object::steal(PyDict_New());
        for (const auto& [key, value] : object) {
          py::check(PyDict_SetItemString(dict.get(), key, json_to_py(value).get()));
        }
        return dict;
      },
      [](const auto& scalar) { return py::to_python(scalar); }};
  return std::visit(convert, json.value());
}

}  // namespace tavorine
