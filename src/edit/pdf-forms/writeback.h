// Setting the values of form fields in the editable model. A call that fails or throws changes
// nothing. It can throw support::WorkLimitExceeded.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <variant>

#include "edit/pdf-forms/error.h"
#include "model/morsane/document.h"

namespace tavorine_forms {

class FieldIndex;

// Each fits one kind of field; any other refuses it with TypeMismatch.
namespace input {
// Cut to the field's /MaxLen. Real forms write 0 for no limit.
struct Text {
  std::string_view text;
};
// A `state` that the boxes have is chosen. If their on-states differ, it has to name the one to
// tick.
struct Checkbox {
  bool ticked;
  std::string_view state;
};
// The appearance state of the button to select. "Off" clears the group, and so does "" unless a
// button has that state.
struct Radio {
  std::string_view state;
};
// The export value or the display text of an option. If it is none, "" clears the field.
struct Choice {
  std::string_view value;
};
}  // namespace input

using FieldInput = std::variant<input::Text, input::Checkbox, input::Radio, input::Choice>;

struct WritebackOutcome {
  // Both count widgets.
  size_t appearances_generated = 0;
  size_t states_set = 0;
  // Whether /NeedAppearances was set, to have the viewer draw the value.
  bool appearances_deferred = false;

  friend bool operator==(const WritebackOutcome&, const WritebackOutcome&) = default;
};

// `name` is fully qualified, and `index` is of this document.
Result<WritebackOutcome> apply_field_value(tavorine_morsane::Document& document,
                                           std::string_view name, const FieldInput& value,
                                           FieldIndex& index);

// The same from a text, whatever the kind of field. A checkbox gets the state of that name, if it
// has one. Otherwise "", "0", "Off" and "false" clear it, and anything else ticks it.
Result<WritebackOutcome> apply_field_text(tavorine_morsane::Document& document,
                                          std::string_view name, std::string_view text,
                                          FieldIndex& index);

// The selection of a multi-select list box, by export values or display texts.
Result<WritebackOutcome> apply_choice_multi(tavorine_morsane::Document& document,
                                            std::string_view name,
                                            std::span<const std::string> values, FieldIndex& index);

}  // namespace tavorine_forms
