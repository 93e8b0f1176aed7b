// The search for pages whose place in the page tree is lost.
#pragma once

#include <span>
#include <unordered_map>
#include <vector>

#include "model/pdf-syntax/object/ref.h"

namespace pdf_syntax {

class XRef;

// All objects that look like a page or a node of the page tree, each list in file order.
class LoosePages {
 public:
  explicit LoosePages(const XRef& xref);

  std::span<const ObjRef> pages() const { return pages_; }
  // The pages and nodes that name `node` as their parent.
  std::span<const ObjRef> kids_of(ObjRef node) const;
  // The highest ancestor that is still named, though it may be lost itself.
  ObjRef root_of(ObjRef page) const;

 private:
  std::vector<ObjRef> pages_;
  std::unordered_map<ObjRef, ObjRef> parents_;
  std::unordered_map<ObjRef, std::vector<ObjRef>> kids_;
};

}  // namespace pdf_syntax
