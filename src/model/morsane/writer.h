// Objects as PDF syntax, with a blank only where two tokens would run together. Every value can be
// written: a real that is not finite becomes 0, and a stream gets its true /Length.
//
// Whole files are written by Document::save and IncrementalDocument.
#pragma once

#include "model/morsane/object.h"

namespace tavorine_morsane::writer {

// Both append to `out`.
void write_object(ByteVector& out, const Object& object);
void write_dictionary(ByteVector& out, const Dictionary& dict);

}  // namespace tavorine_morsane::writer
