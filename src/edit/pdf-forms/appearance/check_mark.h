#pragma once

#include "edit/pdf-forms/locate.h"
#include "model/morsane/object.h"

namespace tavorine_forms {

// Writes the appearances of a check box or radio button into the widget itself, if its /AP /N only
// refers to them: some viewers take any such reference for one to a single appearance.
void ensure_own_states(Document& document, ObjectId widget);

// Gives a check box or radio button an appearance for its state `on`, unless it has one that can be
// seen: what it looks like when it is off, with a mark on it. Nothing changes if the widget has no
// size.
void ensure_check_mark(Document& document, const Located& field, ObjectId widget,
                       const tavorine_morsane::Name& on);

}  // namespace tavorine_forms
