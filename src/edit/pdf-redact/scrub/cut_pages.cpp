/*
 * Finds dictionaries that look like pages but are not in the page tree, and strips them along with
 * their annotations and fields. Whatever the remaining pages show is marked first in a shared set,
 * so a field used by both kinds of page is left alone. The cut pages stay as objects with nothing
 * but a Type, and their ids are returned.
 */
#include "edit/pdf-redact/scrub/cut_pages.h"

#include "edit/pdf-redact/scrub/annotations.h"

namespace pdf_redact {
namespace {

// A Type decides by itself. Without one, a Subtype rules a page out, and otherwise the content
// entries decide.
bool looks_like_page(const Lookup& dict) {
  if (const auto type = dict["Type"].name()) return type == "Page" || type == "Template";
  return !dict["Subtype"] && pdf_manip::has_page_content(dict);
}

// A damaged file can name a page or the catalog for the parent of a field.
bool is_annotation_or_field(const Lookup& dict) {
  return dict.dict() && dict["Type"].name().value_or("Annot") == "Annot" && !looks_like_page(dict);
}

// Keeps the field tree whole.
Dictionary bare_field(const Dictionary& field) {
  constexpr std::string_view kKeys[] = {"FT",   "Ff",      "Kids", "Parent",
                                        "Rect", "Subtype", "T",    "Type"};
  Dictionary bare;
  for (const std::string_view key : kKeys) {
    if (const Object* value = field.find(key)) bare.set(key, *value);
  }
  return bare;
}

}  // namespace

std::unordered_set<ObjectId> empty_cut_pages(Document& document, const pdf_manip::PageTree& tree) {
  std::unordered_set<ObjectId> cut;
  for (const auto& [id, object] : document.objects()) {
    if (object.is<Dictionary>() && !tree.parent_of(id) && looks_like_page(document.lookup(id))) {
      cut.insert(id);
    }
  }
  if (cut.empty()) return cut;

  std::unordered_set<const Dictionary*> done;
  const auto is_new = [&](const Lookup& node) {
    return is_annotation_or_field(node) && done.insert(node.dict()).second;
  };
  // With the fields above them.
  const auto for_each_new = [&](ObjectId page, auto visit) {
    for (Lookup node : document.lookup(page)["Annots"].elements()) {
      for (; is_new(node); node = node["Parent"]) visit(node);
    }
  };
  // Visits nothing, but marks the nodes as done. It has to run before the loop that strips.
  for (const ObjectId page : tree.pages()) for_each_new(page, [](const Lookup&) {});
  for (const ObjectId page : cut) {
    for_each_new(page, [&](const Lookup& node) {
      // Needs the field's value to recognise a signature, so it comes before the value is
      // stripped.
      drop_certificates(document, node);
      Dictionary& dict = document.to_change(node);
      // Parent survives in the bare copy, and the loop follows it to the field above.
      dict = bare_field(dict);
    });
    *document.get_dictionary_mut(page).value() = Dictionary{{"Type", "Page"}};
  }
  return cut;
}

}  // namespace pdf_redact
