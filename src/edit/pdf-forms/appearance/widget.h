#pragma once

#include <set>
#include <span>
#include <string>

#include "edit/pdf-forms/locate.h"

namespace tavorine_forms {

// Both give the field's widgets a new /AP, with the text in a standard face. They return the
// widgets that they left untouched: those without a usable /Rect, or all if the faces lack one of
// the characters.
std::vector<ObjectId> generate_text_widget_appearances(Document& document, const Located& field,
                                                       std::string_view text);
// Of a list box, with the chosen ones of its options marked.
std::vector<ObjectId> generate_list_appearances(Document& document, const Located& field,
                                                std::span<const std::string> options,
                                                std::set<size_t> chosen);

}  // namespace tavorine_forms
