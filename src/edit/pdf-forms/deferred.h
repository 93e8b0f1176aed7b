// What a form leaves to its viewer: to draw the widgets that have no appearance, and if it says
// /NeedAppearances, all values anew. Some viewers lose letters and ticks over it, and on pages that
// are copied to another document nobody does it.
#pragma once

#include "edit/pdf-forms/locate.h"

namespace tavorine_forms {

// Asks the viewer for new appearances.
void leave_to_viewer(Document& document);

// Where the viewer is asked for them, draws them all and takes that back. If a value has characters
// that our faces lack, it stays with the viewer, and so does all else. `index` remembers such a
// field, so that a call on one field need not try all others each time.
void relieve_viewer(Document& document, FieldIndex& index);

// Draws what the form leaves to its viewer, before the document is merged with others. The one that
// keeps its form only relieves the viewer, which would else draw the fields of the others anew too.
// Where pages leave their form, what our faces cannot show takes the form's style along, with which
// some viewers draw it all the same.
void draw_deferred(Document& document, bool keeps_form);

}  // namespace tavorine_forms
