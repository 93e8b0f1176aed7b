#pragma once

#include "edit/pdf-redact/model.h"

namespace pdf_redact {

// Some producers draw the text of a merged cell once for each row, and clip each copy to that row,
// or all but one away. Has each letter count as seen wherever a copy of it is, so that no copy
// stays when another is redacted.
void unite_clips_of_copies(Scan& scan);

}  // namespace pdf_redact
