/*
 * Builds the errors of form filling: each factory pairs a kind, for code to branch on, with a
 * finished message that names the field or the detail.
 */
#include "edit/pdf-forms/error.h"

#include <fmt/core.h>

#include <utility>

namespace tavorine_forms {

WritebackError WritebackError::not_found(std::string_view field) {
  return {NotFound, fmt::format("form field '{}' not found", field)};
}

WritebackError WritebackError::read_only(std::string_view field) {
  return {ReadOnly, fmt::format("form field '{}' is read-only", field)};
}

WritebackError WritebackError::type_mismatch(std::string_view field, std::string_view field_kind,
                                             std::string_view value_kind) {
  // For a field "Sig" with the kinds "button" and "text": form field 'Sig' is a button field;
  // cannot apply a text value.
  return {TypeMismatch, fmt::format("form field '{}' is a {} field; cannot apply a {} value", field,
                                    field_kind, value_kind)};
}

WritebackError WritebackError::invalid_option(std::string_view field, std::string_view value,
                                              std::vector<std::string> options) {
  // The message leaves out the choices, so a caller that wants to offer them has to read
  // `options`, which is filled after construction.
  WritebackError error(
      InvalidOption, fmt::format("value '{}' is not a valid option for field '{}'", value, field));
  error.options = std::move(options);
  return error;
}

WritebackError WritebackError::malformed(std::string_view detail) {
  return {Malformed, fmt::format("malformed form structure: {}", detail)};
}

}  // namespace tavorine_forms
