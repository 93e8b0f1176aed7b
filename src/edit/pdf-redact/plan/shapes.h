#pragma once

#include "edit/pdf-redact/plan/removal.h"

namespace pdf_redact {

// Removes what is drawn as lines or outlines and lies wholly under one of the painted `boxes`, with
// its middle in one of the redacted `places`: the letters of some drawings and scans. Each subpath
// goes by itself, as a path can hold a whole line. What reaches out of its box stays, be it a rule,
// a frame or a wire, and so does what clips.
void remove_shapes(const Scan& scan, const AreaIndex& places, const AreaIndex& boxes,
                   EditorOf editor_of, Losses& losses);

}  // namespace pdf_redact
