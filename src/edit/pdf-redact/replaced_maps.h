#pragma once

#include <unordered_map>

#include "model/morsane/object.h"

namespace pdf_redact {

// The ToUnicode maps that redaction has replaced in one document, by the stub that took their
// place. Keep this beside the document and pass it to every redaction, so that a later one can
// still read the text that an earlier one left. It is never saved.
using ReplacedMaps = std::unordered_map<tavorine_morsane::ObjectId, tavorine_morsane::Stream>;

}  // namespace pdf_redact
