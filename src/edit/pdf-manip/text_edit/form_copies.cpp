#include "edit/pdf-manip/text_edit/form_copies.h"

#include "edit/pdf-manip/object_graph.h"
#include "edit/pdf-manip/scan/drawn_streams.h"

namespace pdf_manip::text_edit {

void remove_replaced_forms(Document& document, const FormCopies& copies,
                           const std::shared_ptr<const PageTree>& pages) {
  document.remove_unreachable_objects();
  std::unordered_map<ObjectId, ObjectId> named;
  for (auto [form, copy] : copies) {
    if (!document.objects().contains(form)) continue;
    // Later edits may have replaced the copy too.
    for (auto next = copies.find(copy); next != copies.end(); next = copies.find(copy)) {
      copy = next->second;
    }
    named.emplace(form, copy);
  }
  // What is no proper page cannot be read here, but viewers can show it.
  if (named.empty() || pages->has_other_content()) return;

  const auto drawn = text_run::drawn_streams(document, pages);
  std::erase_if(named, [&](const auto& entry) { return drawn.contains(entry.first); });
  if (named.empty()) return;
  replace_references(document, named);
  document.remove_unreachable_objects();
}

}  // namespace pdf_manip::text_edit
