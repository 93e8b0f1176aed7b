#include "edit/pdf-redact/scrub/annotations.h"

#include "edit/pdf-forms/tree.h"
#include "edit/pdf-redact/plan/annotation_texts.h"
#include "edit/pdf-redact/scrub/private_data.h"

namespace pdf_redact {

void scrub_author(Document& document, const Lookup& annotation) {
  for (const Lookup& dict : {popup_of(annotation), annotation}) drop(document, dict, {"T"});
}

void scrub_annotation(Document& document, const Lookup& annotation, bool has_match) {
  for (const Lookup& dict : {popup_of(annotation), annotation}) {
    drop_private_data(document, dict, Keeper::Annotation);
    drop(document, dict, {"Contents", "RC", "Subj"});
  }
  // A widget's /T is the name of its field.
  if (annotation["Subtype"].name() != "Widget") return scrub_author(document, annotation);
  if (!has_match) return;
  // Viewers make a new appearance from the captions, the icons or the value.
  drop(document, annotation["MK"], {"CA", "RC", "AC", "I", "RI", "IX"});
  scrub_value(document, annotation);
}

void scrub_address(Document& document, const Lookup& annotation) {
  if (!addresses_behind(annotation["A"]).empty()) drop(document, annotation, {"A"});
  const Lookup events = annotation["AA"];
  if (!events.dict()) return;
  // Another annotation may share the dictionary, so this one gets its own.
  Dictionary left = *events.dict();
  for (const auto& event : *events.dict()) {
    if (!addresses_behind(events[event.key]).empty()) left.remove(event.key);
  }
  if (left.size() < events.dict()->size()) document.to_change(annotation).set("AA", left);
}

void drop_certificates(Document& document, const Lookup& field) {
  const Lookup catalog = document.lookup_catalog();
  if (field.inherited("FT").name() != "Sig" || !field.inherited("V") || !catalog["DSS"]) return;
  // Not removed, which would move other entries: a hostile file can have the field among them.
  document.to_change(catalog).set("DSS", Null());
}

void scrub_value(Document& document, Lookup field) {
  drop_certificates(document, field);
  // It may be given by its place among the options. A list box shows them all.
  const bool is_list = is_list_box(field);
  for (int depth = 0; field && depth < tavorine_forms::kMaxFieldDepth;
       ++depth, field = field["Parent"]) {
    drop_private_data(document, field, Keeper::Annotation);
    // What a signature is to be like can name the signer.
    drop(document, field, {"V", "DV", "RV", "I", "SV"});
    if (is_list) drop(document, field, {"Opt"});
  }
}

}  // namespace pdf_redact
