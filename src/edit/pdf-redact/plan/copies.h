#pragma once

#include "edit/pdf-redact/plan/removal.h"

namespace pdf_redact {

// Some producers draw the text of a merged cell once for each row, and clip each copy to that row,
// or all but one away. Has each letter count as seen wherever a copy of it is, so that no copy
// stays when another is redacted.
void unite_clips_of_copies(Scan& scan);

// After that, the end of a text that is too long for the cell shows in no copy, and no box tells
// where it is. Chooses it in all of them if it is chosen in one.
void choose_hidden_copies(const Scan& scan, Choice& chosen);

}  // namespace pdf_redact
