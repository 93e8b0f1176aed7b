/*
 * Walks the outline tree from the catalog's Outlines entry with a stack of its own instead of
 * recursion, changing titles and address actions on the way.
 */
#include "edit/pdf-redact/scrub/bookmarks.h"

#include "base/support/work.h"
#include "edit/pdf-redact/plan/annotation_texts.h"
#include "edit/pdf-redact/scrub/private_data.h"
#include "edit/pdf-redact/visits.h"
#include "model/morsane/text_string.h"

namespace pdf_redact {

void scrub_bookmarks(Document& document, const search_redact::TextMatcher& matcher) {
  std::vector<Lookup> pending;
  Visits visits;
  const auto add = [&](const Lookup& bookmark) {
    // Asking Visits first ends loops: a bookmark whose Next leads back to an earlier one is not
    // queued again.
    if (bookmark.dict() && visits.is_new(bookmark)) pending.push_back(bookmark);
  };
  add(document.lookup_catalog()["Outlines"]);
  while (!pending.empty()) {
    const Lookup bookmark = pending.back();
    pending.pop_back();
    if (const std::string title = text_of(bookmark["Title"]); matcher.is_in(title)) {
      // Charged before the new title is built, at four times its size: 1000 bytes count as 4000.
      support::spend_memory(4 * title.size());
      document.to_change(bookmark).set("Title",
                                       tavorine_morsane::text_string(matcher.black_out(title)));
    }
    // One matching address is enough to remove the whole action.
    if (matcher.is_in_any_address(addresses_behind(bookmark["A"]))) drop(document, bookmark, {"A"});
    // A damaged chain can leave some out, which viewers find from the other end.
    for (const std::string_view key : {"First", "Last", "Next", "Prev"}) add(bookmark[key]);
  }
}

}  // namespace pdf_redact
