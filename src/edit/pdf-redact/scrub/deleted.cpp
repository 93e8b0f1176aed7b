/*
 * Empties page-like dictionaries outside the page tree, and comments that the remaining pages do
 * not show. One pass over the objects collects candidates, a second marks what the remaining pages
 * show, and then whatever is still unmarked is emptied. All passes share one Visits, so their
 * order decides what survives.
 */
#include "edit/pdf-redact/scrub/deleted.h"

#include "edit/pdf-redact/plan/annotation_texts.h"
#include "edit/pdf-redact/scrub/annotations.h"
#include "edit/pdf-redact/scrub/private_data.h"
#include "edit/pdf-redact/visits.h"

namespace pdf_redact {
namespace {

bool looks_like_page(const Lookup& dict) {
  if (const auto type = dict["Type"].name()) return type == "Page" || type == "Template";
  return !dict["Subtype"] && pdf_manip::has_page_content(dict);
}

// Keeps the field tree whole.
void empty_node(Document& document, const Lookup& node) {
  constexpr std::string_view kKeys[] = {"FT",   "Ff",      "Kids", "Parent",
                                        "Rect", "Subtype", "T",    "Type"};
  // Looks at the field's type and value, which the bare copy lacks, so it goes first.
  drop_certificates(document, node);
  Dictionary bare;
  for (const std::string_view key : kKeys) {
    if (const Object* value = node.dict()->find(key)) bare.set(key, *value);
  }
  // A comment's /T does not name a field, but the author.
  if (is_comment(node)) bare.remove("T");
  // The node changes only once the copy is complete, since the entries are read from its own
  // dictionary.
  document.to_change(node) = std::move(bare);
}

}  // namespace

std::unordered_set<ObjectId> empty_deleted(Document& document, const pdf_manip::PageTree& tree) {
  std::unordered_set<ObjectId> cut_pages;
  std::vector<ObjectId> comments;
  // Viewers open a file whatever these two call themselves.
  const auto catalog = document.lookup_catalog().id();
  const auto root = document.lookup_catalog()["Pages"].id();
  for (const auto& [id, object] : document.objects()) {
    if (!object.is<Dictionary>() || id == catalog || id == root) continue;
    const Lookup dict = document.lookup(id);
    // Comments that a page does list are collected too. The marks sort them out later.
    if (is_comment(dict)) comments.push_back(id);
    if (!tree.parent_of(id) && looks_like_page(dict)) cut_pages.insert(id);
  }
  if (cut_pages.empty() && comments.empty()) return cut_pages;

  Visits visits;
  // With the fields above them.
  const auto for_each_new = [&](Lookup node, auto visit) {
    // Climbs from a widget through its parent fields, but stops after a comment. A node seen
    // before also ends the climb, as do pages, so a damaged chain that loops back is no trouble.
    for (; is_annotation_or_field(node) && !looks_like_page(node) && visits.is_new(node);
         node = is_comment(node) ? Lookup() : node["Parent"]) {
      visit(node);
    }
  };
  for (const ObjectId page : tree.pages()) {
    for (const Lookup& annotation : visits.new_elements(document.lookup(page)["Annots"])) {
      // A pop-up stays with its comment, whether or not the page lists it too.
      if (is_popup_of_parent(annotation)) continue;
      // The pop-up is marked with its comment even if the page's Annots leaves it out.
      for (const Lookup& shown : {annotation, popup_of(annotation)}) {
        // The empty visitor only marks these nodes, which keeps empty_new away from them.
        for_each_new(shown, [](const Lookup&) {});
      }
    }
  }

  const auto empty_new = [&](const Lookup& deleted) {
    for_each_new(deleted, [&](const Lookup& node) { empty_node(document, node); });
  };
  // The annotations are reached through the page's Annots, so the page itself is emptied after
  // them.
  for (const ObjectId page : cut_pages) {
    for (const Lookup& annotation : visits.new_elements(document.lookup(page)["Annots"])) {
      empty_new(annotation);
    }
    *document.get_dictionary_mut(page).value() = Dictionary{{"Type", "Page"}};
  }
  // Comments on remaining pages, or emptied with a cut page, are already marked and are passed
  // over.
  for (const ObjectId comment : comments) empty_new(document.lookup(comment));
  return cut_pages;
}

}  // namespace pdf_redact
