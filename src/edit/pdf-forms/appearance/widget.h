#pragma once

#include <optional>
#include <string_view>

#include "edit/pdf-forms/locate.h"

namespace tavorine_forms {

// These give the field's widgets a new /AP, with text in a standard face. One without a usable
// /Rect, which nobody sees, is left without any. They return how many got one, or nothing if the
// faces lack one of the characters: then no other widget is changed.

// Of a text field or a combo box. A push button has its text in the middle.
std::optional<size_t> generate_text_widget_appearances(Document& document, const Located& field,
                                                       std::string_view text);
// Of a text or choice field, by the value that it has. A list box shows all of its options, with
// the chosen ones marked.
std::optional<size_t> generate_value_appearances(Document& document, const Located& field);

}  // namespace tavorine_forms
