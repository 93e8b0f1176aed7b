/*
 * Tells which objects the cross-reference table lists but the model lacks, and searches the
 * resources of a page or form for them. are_named_by climbs from the owner through its parents. In
 * each dictionary of resources it follows fonts and some categories through all their references,
 * and looks at the entries of the others only. The four sets outlive a call, so shared
 * dictionaries and objects are searched once.
 */
#include "edit/pdf-extract/lost_resources.h"

#include <algorithm>

#include "edit/pdf-manip/object_graph.h"
#include "edit/pdf-manip/scan/content_categories.h"

namespace tavorine_extract {

using pdf_manip::Document;
using pdf_manip::Lookup;
using pdf_manip::Object;
using pdf_manip::ObjectId;
using pdf_manip::text_run::ContentCategory;
using pdf_manip::text_run::kContentCategories;

bool is_lost(const Document& document, ObjectId id) {
  using namespace tavorine_morsane::xref_entry;
  // A number that the table does not list was never in the file, so a dangling reference is no
  // loss.
  const auto* entry = document.reference_table.find(id.number);
  if (!entry || document.objects().contains(id)) return false;
  const auto* in_use = std::get_if<InUse>(entry);
  // Neither a free entry nor one in use at offset 0 counts as lost.
  return in_use ? in_use->offset != 0 : std::holds_alternative<InObjectStream>(*entry);
}

bool is_lost(const Document& document, const Object* value) {
  const auto* id = value ? value->get_if<ObjectId>() : nullptr;
  return id && is_lost(document, *id);
}

// Pages can use the resources of the nodes above them.
bool LostResources::are_named_by(Lookup owner) {
  // The insertion ends the climb at a node seen before, which also stops a cycle of parents.
  for (; owner.dict() && owners_.insert(owner.dict()).second; owner = owner["Parent"]) {
    if (is_lost(document_, owner.dict()->find("Resources"))) return true;
    const Lookup found = owner["Resources"];
    // Thousands of forms can share one dictionary of resources, or of one category.
    if (!found.dict() || !resources_.insert(found.dict()).second) continue;
    if (is_part_lost(found.dict()->find("Font"))) return true;
    for (const ContentCategory& category : kContentCategories) {
      // Streams are asked for what they name when they are read. A graphics state can also choose
      // a font.
      const Object* entries = found.dict()->find(category.name);
      if (category.is_direct() ? is_entry_lost(entries) : is_part_lost(entries)) return true;
    }
  }
  return false;
}

bool LostResources::is_entry_lost(const Object* entries) {
  if (is_lost(document_, entries)) return true;
  const auto* dict = entries ? document_.lookup(*entries).dict() : nullptr;
  return dict && categories_.insert(dict).second &&
         std::ranges::any_of(*dict,
                             [&](const auto& entry) { return is_lost(document_, &entry.value); });
}

// Keeps its own list of pending objects instead of recursing, so a long chain of references cannot
// exhaust the stack.
bool LostResources::is_part_lost(const Object* root) {
  bool is_any_lost = false;
  std::vector<const Object*> pending;
  if (root) pending.push_back(root);
  while (!pending.empty() && !is_any_lost) {
    const Object& part = *pending.back();
    pending.pop_back();
    pdf_manip::for_each_value(part, [&](const Object& value) {
      const auto* id = value.get_if<ObjectId>();
      // Each id is followed once, or objects that refer to each other would keep the loop going
      // for ever.
      if (!id || !parts_.insert(*id).second) return;
      const auto target = document_.objects().find(*id);
      if (target != document_.objects().end()) pending.push_back(&target->second);
      is_any_lost |= is_lost(document_, *id);
    });
  }
  return is_any_lost;
}

}  // namespace tavorine_extract
