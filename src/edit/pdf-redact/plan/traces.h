#pragma once

#include "edit/pdf-redact/plan/removal.h"

namespace pdf_redact {

// Where each glyph has a Td, a Tm or a block of its own, these spell the text as its advances
// would. So of the moves around `emptied` shows, which lose all their glyphs, the next kept text
// gets a single one, and a q ... Q block in which nothing is painted any more goes.
void remove_traces(const Scan& scan, const std::vector<bool>& emptied, EditorOf editor_of);

}  // namespace pdf_redact
