// Text about the content, which is apt to repeat it.
#pragma once

#include <set>
#include <unordered_set>

#include "edit/pdf-redact/plan/removal.h"

namespace pdf_redact {

// Drops /Info and what applications stored, with the thumbnails of pages, and replaces each XMP
// packet by one that only names the producer.
void scrub_document_metadata(Document& document);

// Sets those of a property list or a structure element to null. Removing them would move other
// entries, and so end lookups.
void erase_descriptions(Document& document, const Lookup& from);

// The structure elements that own these items, or any of those pages, and their ancestors lose
// their descriptions.
void scrub_structure(Document& document, const std::set<ContentItem>& items,
                     const std::unordered_set<ObjectId>& cut_pages);

// Drops the texts of an annotation and its pop-up, and whatever the standard does not define. With
// `has_match`, a widget's field loses its value too.
void scrub_annotation(Document& document, const Lookup& annotation, bool has_match);

// Drops what the document keeps for the check of its signatures, if this field holds one that is
// to go: its certificate names who signed.
void drop_certificates(Document& document, const Lookup& field);

// Drops the value of a field, from wherever it is inherited.
void scrub_value(Document& document, Lookup field);

// Drops who wrote the comment of an annotation, which is no widget.
void scrub_author(Document& document, const Lookup& annotation);

}  // namespace pdf_redact
