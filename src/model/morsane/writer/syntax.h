// The operations of writer.h for a file under construction.
#pragma once

#include "model/morsane/object.h"
#include "model/morsane/writer/output.h"

namespace tavorine_morsane::writer {

void write_dictionary(Output& out, const Dictionary& dict);
// From "12 0 obj" to the line end after "endobj".
void write_indirect_object(Output& out, ObjectId id, const Object& object);

}  // namespace tavorine_morsane::writer
