#pragma once

#include "edit/pdf-forms/locate.h"

namespace tavorine_forms {

// Gives the field's widgets a new /AP that shows `text` in a standard face. Returns the widgets
// that it left untouched: those without a usable /Rect, or all if the faces lack one of the
// characters.
std::vector<ObjectId> generate_text_widget_appearances(Document& document, const Located& field,
                                                       std::string_view text);

}  // namespace tavorine_forms
