#pragma once

#include "edit/pdf-forms/locate.h"
#include "model/morsane/object.h"

namespace tavorine_forms {

// Gives a check box or radio button an appearance for its state `on`, unless it has one: what it
// looks like when it is off, with a mark on it. Nothing changes if the widget has no size.
void ensure_check_mark(Document& document, const Located& field, ObjectId widget,
                       const tavorine_morsane::Name& on);

}  // namespace tavorine_forms
