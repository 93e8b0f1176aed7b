// What the structure tree and property lists say of the content, which is apt to repeat it.
#pragma once

#include <set>
#include <unordered_set>

#include "edit/pdf-redact/plan/removal.h"

namespace pdf_redact {

// Sets those of a property list or a structure element to null. Removing them would move other
// entries, and so end lookups.
void erase_descriptions(Document& document, const Lookup& from);

// The structure elements that own these items, or any of those pages, and their ancestors lose
// their descriptions, those among their attributes included. All others lose those that hold a
// match.
void scrub_structure(Document& document, const std::set<ContentItem>& items,
                     const std::unordered_set<ObjectId>& cut_pages,
                     const std::set<search_redact::TextMatcher>& matchers);

}  // namespace pdf_redact
