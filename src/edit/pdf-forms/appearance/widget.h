#pragma once

#include "edit/pdf-forms/locate.h"

namespace tavorine_forms {

// Gives the field's widgets a new /AP that shows `text` in a standard font. Returns the widgets
// that it left untouched: those without a usable /Rect, or all if the text is not within WinAnsi.
std::vector<ObjectId> generate_text_widget_appearances(Document& document, const Located& field,
                                                       std::string_view text);

}  // namespace tavorine_forms
