#pragma once

#include <initializer_list>

#include "edit/pdf-redact/model.h"

namespace pdf_redact {

// Removes these entries of a dictionary, if it is one.
void drop(Document& document, const Lookup& from, std::initializer_list<std::string_view> keys);

// What can have entries that an application stored for itself.
enum class Keeper : uint8_t {
  Annotation,
  Catalog,
  DocumentPart,
  Page,
  Resources,
  Stream,
  StructureElement,
  Trailer,
};

// Drops those entries, an object's own metadata among them, except for the catalog's. They are apt
// to repeat the content: drawing programs keep a whole editable copy of a page, a form or a
// picture.
void drop_private_data(Document& document, const Lookup& from, Keeper kind);

// Whether it can be one. A damaged file may name any object in the place of another.
bool is_annotation_or_field(const Lookup& object);

}  // namespace pdf_redact
