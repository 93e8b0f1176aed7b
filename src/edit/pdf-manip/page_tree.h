#pragma once

#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "edit/pdf-manip/error.h"
#include "edit/pdf-manip/model.h"

namespace pdf_manip {

// The page with this number, counted from 1. It walks the page tree: for many pages, take
// Document::page_ids once.
Result<ObjectId> page_id(const Document& document, uint32_t page_number);

// Whether a viewer would have anything to show of a page like this.
bool has_page_content(const Lookup& node);

// The pages of a document and the nodes above them, by /Kids. That is the way viewers go, since
// /Parent may be missing or wrong. It stays true until a page or a node is added, moved or removed,
// whatever else is changed, so calls on single pages need not walk the whole tree each time.
class PageTree {
 public:
  explicit PageTree(const Document& document);

  // As Document::page_ids gives them.
  std::span<const ObjectId> pages() const { return pages_; }
  std::optional<ObjectId> parent_of(ObjectId node) const;
  // Whether viewers show content of nodes that are none of those pages: leaves that are direct or
  // of another type.
  bool has_other_content() const { return has_other_content_; }

 private:
  std::vector<ObjectId> pages_;
  std::unordered_map<ObjectId, ObjectId> parents_;
  bool has_other_content_ = false;
};

}  // namespace pdf_manip
