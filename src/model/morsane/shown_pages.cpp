#include "model/morsane/shown_pages.h"

#include <algorithm>

namespace tavorine_morsane {
namespace {

ObjectId model_id(pdf_syntax::ObjectIdentifier id) {
  return {static_cast<uint32_t>(id.obj_number), static_cast<uint16_t>(id.gen_number)};
}

// Whether the model has an object for a page that readers list but cannot read. For `4 0 R` that
// can be another reference, which the model follows to the page. It can also be one that calls
// itself `4 1 obj`. Then the tree does not lead to it, and nothing else can have the number 4: the
// page is lost.
bool is_in_model(const Document& document, ObjectId page) {
  const auto stored = document.objects().lower_bound({.number = page.number});
  const bool has_number = stored != document.objects().end() && stored->first.number == page.number;
  return has_number && (stored->first != page || document.get_dictionary(page));
}

// Where the tree names something else, such as the content of another page, that has to stay.
void add_empty_page(Document& document, ObjectId page, ObjectId parent) {
  Dictionary empty{{"Type", "Page"}, {"Parent", parent}};
  const bool is_free = page.number != 0 && !document.objects().contains(page);
  if (is_free) return document.set_object(page, std::move(empty));
  const auto node = document.get_dictionary_mut(parent);
  Array* kids = node ? document.find_mut<Array>(**node, "Kids") : nullptr;
  if (!kids) return;
  const auto kid = std::ranges::find(*kids, Object(page));
  if (kid != kids->end()) *kid = document.add_object(std::move(empty));
}

}  // namespace

Result<> match_pages(Document& document, const pdf_syntax::Pdf* shown) {
  if (!shown) {
    return document.page_ids().empty() ? fail(Error(Error::PagesLost, "none", "its")) : Result<>();
  }
  for (const auto& [id, parent] : shown->unreadable_pages()) {
    const ObjectId page = model_id(id);
    if (!is_in_model(document, page)) add_empty_page(document, page, model_id(parent));
  }
  const std::vector<ObjectId> ids = document.page_ids();
  const size_t count = shown->pages().size();
  size_t reached = ids.size();
  if (reached == count) {
    const auto is_same = [&](ObjectId id, const pdf_syntax::Page& page) {
      return !page.obj_id() || document.lookup(id).id() == model_id(*page.obj_id());
    };
    reached = std::ranges::mismatch(ids, shown->pages(), is_same).in1 - ids.begin();
  }
  if (reached == count) return {};
  return fail(Error(Error::PagesLost, reached, count));
}

}  // namespace tavorine_morsane
