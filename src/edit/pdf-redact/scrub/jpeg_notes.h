#pragma once

#include <optional>

#include "edit/pdf-redact/model.h"

namespace pdf_redact {

// A JPEG file without what cameras and programs noted in it about the picture: comments, EXIF, XMP
// and the like, and whatever follows its end. Nothing if there are none, or if it is no such file.
std::optional<ByteVector> without_notes(Bytes jpeg);

// Does that to a stream of the document, if it is such a file. The picture stays the same.
void drop_jpeg_notes(Document& document, const Lookup& stream);

}  // namespace pdf_redact
