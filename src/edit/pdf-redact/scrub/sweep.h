#pragma once

#include <set>
#include <unordered_set>

#include "edit/pdf-redact/plan/removal.h"

namespace pdf_redact {

// What redactions leave to do in the document as a whole. That takes as long for one as for a
// thousand, so it can wait, but only until anything else reads, changes or saves the document.
struct Remainder {
  // Takes over what `other` holds. Cannot fail if `superseded` has room for it.
  void merge(Remainder& other) {
    is_empty &= other.is_empty;
    superseded.merge(other.superseded);
    items.merge(other.items);
    matchers.merge(other.matchers);
    has_finds |= other.has_finds;
  }

  // Whether to sweep before the next redaction. To look for too many terms at once would take more
  // work than one call may do.
  bool is_full() const { return matchers.size() >= 64; }

  bool is_empty = true;
  // Content streams that may hold removed text and that nothing may draw any more.
  std::unordered_set<ObjectId> superseded;
  // What removed text may have descriptions of in the structure.
  std::set<ContentItem> items;
  // Of the calls that removed text. What they match goes from all other descriptions too.
  std::set<search_redact::TextMatcher> matchers;
  bool has_finds = false;  // as in a Plan
};

// Does all that is left, and removes every object that the trailer does not lead to. A call that
// throws changes nothing, and can be made again.
void sweep(Document& document, Remainder& left);

}  // namespace pdf_redact
