// Optional content (ISO 32000-1, 8.11) under the document's default configuration.
#pragma once

#include <algorithm>
#include <cstdint>
#include <unordered_set>

#include "model/pdf-syntax/object/ref.h"

namespace pdf_syntax {
class Dict;
class XRef;
}  // namespace pdf_syntax

namespace pdf_interpret {

// Which groups of a document are off. Immutable.
class OptionalContent {
 public:
  static OptionalContent from_catalog(const pdf_syntax::Dict& catalog);

  // Whether content is shown that belongs to this group or membership dictionary.
  bool is_on(pdf_syntax::ObjRef ref, const pdf_syntax::XRef& xref) const;
  // Whether the /OC of an XObject lets it be shown.
  bool shows(const pdf_syntax::Dict& x_object, const pdf_syntax::XRef& xref) const;

 private:
  bool is_membership_on(const pdf_syntax::Dict& membership) const;

  std::unordered_set<pdf_syntax::ObjRef> off_groups_;
};

// The marked-content sections that are open in one context, and whether any of them hides.
class OcgState {
 public:
  void begin_marked_content(bool is_on = true) {
    if (!is_on && is_visible()) hidden_from_ = depth_;
    ++depth_;
  }
  // Closes sections until no more than `depth` are open.
  void end_marked_content(size_t depth) {
    depth_ = std::min(depth_, depth);
    if (hidden_from_ >= depth_) hidden_from_ = kNowhere;
  }

  size_t depth() const { return depth_; }
  bool is_visible() const { return hidden_from_ == kNowhere; }

 private:
  static constexpr size_t kNowhere = SIZE_MAX;

  size_t depth_ = 0;
  size_t hidden_from_ = kNowhere;  // the number of sections around the outermost that hides
};

}  // namespace pdf_interpret
