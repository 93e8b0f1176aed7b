// Text about the content, which is apt to repeat it.
#pragma once

#include <set>

#include "edit/pdf-redact/plan/removal.h"

namespace pdf_redact {

// Drops an object's own metadata and the private data of applications. Drawing programs keep a
// whole editable copy of a page, a form or a picture there.
void drop_private_data(Dictionary& dict);

// Drops /Info and what pages and parts have of thumbnails, metadata and private data, and replaces
// the XMP packet by one that only names the producer.
void scrub_document_metadata(Document& document);

// Sets their descriptions to null. Removing them would move other entries, and so end lookups.
void scrub_property_lists(Document& document, const std::set<const Dictionary*>& lists);

// The structure elements that own these items, and their ancestors, lose their descriptions.
void scrub_structure(Document& document, const std::set<ContentItem>& items);

// Drops the texts of an annotation and its pop-up, and whatever the standard does not define. With
// `has_match`, a widget's field loses its value too.
void scrub_annotation(Document& document, Lookup annotation, bool has_match);

}  // namespace pdf_redact
