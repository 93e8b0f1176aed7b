#pragma once

#include <unordered_map>
#include <unordered_set>

#include "edit/pdf-redact/matcher.h"
#include "edit/pdf-redact/plan/area_index.h"
#include "edit/pdf-redact/plan/plan.h"

namespace pdf_redact {

// Cleans the content streams that pages name but do not show as their own: unused forms, patterns,
// soft masks and the other states of annotations. They have no place, so their changes hold
// wherever those pages name them. Borrows its arguments, and adds to the plan.
class UnshownStreams {
 public:
  // Without a `matcher` text stays.
  UnshownStreams(const Document& document, const search_redact::TextMatcher* matcher,
                 tavorine_extract::text::Extractor& extractor, Plan& plan)
      : document_(document), matcher_(matcher), extractor_(extractor), plan_(plan) {}

  void note_shown(const Scan& scan);
  // Each of its states is to lose all text, unless something else uses it too. One that holds a
  // match loses just that, unless `with_matches` is set.
  void empty_appearances(const Lookup& annotation, bool with_matches);
  // Removes the matches from all that the plan's graph has by now.
  Result<> remove_matches();

  bool had_match(ObjectId stream) const { return with_match_.contains(stream); }
  bool had_any_match() const { return !with_match_.empty(); }

 private:
  const Document& document_;
  const search_redact::TextMatcher* matcher_;
  tavorine_extract::text::Extractor& extractor_;
  Plan& plan_;

  std::unordered_set<ObjectId> shown_;
  std::unordered_map<ObjectId, bool> to_empty_;  // and whether even with a match
  std::unordered_set<ObjectId> with_match_;
  std::unordered_map<ObjectId, ContentEditor> editors_;
};

}  // namespace pdf_redact
