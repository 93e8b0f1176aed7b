// Annotations, and the fields that they show.
#pragma once

#include "edit/pdf-redact/model.h"

namespace pdf_redact {

// Drops the texts of an annotation and its pop-up, and whatever the standard does not define. With
// `has_match`, a widget's field loses its value too.
void scrub_annotation(Document& document, const Lookup& annotation, bool has_match);

// Drops what the document keeps for the check of its signatures, if this field holds one that is
// to go: its certificate names who signed.
void drop_certificates(Document& document, const Lookup& field);

// Drops the value of a field, from wherever it is inherited.
void scrub_value(Document& document, Lookup field);

// Drops the actions that open a web or mail address, be it on a click or at another event. Links
// within the document stay, and so do scripts.
void scrub_address(Document& document, const Lookup& annotation);

// Drops who wrote the comment of an annotation, which is no widget.
void scrub_author(Document& document, const Lookup& annotation);

}  // namespace pdf_redact
