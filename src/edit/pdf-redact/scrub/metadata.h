#pragma once

#include "edit/pdf-redact/model.h"

namespace pdf_redact {

// Drops /Info and what applications stored, with the thumbnails of pages, the metadata of document
// parts, the notes within JPEG pictures, the XFA data of a static form and what is known of
// captured web pages, and replaces each XMP packet by one that only names the producer.
void scrub_document_metadata(Document& document);

}  // namespace pdf_redact
