/*
 * Scans the objects of the file once and records which look like pages and which parent each page
 * or tree node names. The links are kept in both directions, so a caller can climb from a page to
 * its topmost ancestor and then descend through the kids.
 */
#include "model/pdf-syntax/page/loose_pages.h"

#include "model/pdf-syntax/object/object.h"
#include "model/pdf-syntax/xref/xref.h"

namespace pdf_syntax {
namespace {

// Annotations and signatures have a Contents entry too, but theirs is a string.
bool looks_like_page(const Dict& dict) {
  // A Type that is a name decides alone; Contents is consulted only without one.
  if (const auto type = dict.get<Name>("Type")) return *type == "Page";
  const auto contents = dict.get("Contents");
  return contents && (contents->is<Stream>() || contents->is<Array>());
}

}  // namespace

LoosePages::LoosePages(const XRef& xref) {
  for (const auto& [id, object] : xref.objects()) {
    const auto* dict = object.get_if<Dict>();
    if (!dict) continue;
    const bool is_page = looks_like_page(*dict);
    // A dictionary with no Type differs from "Pages" too and is passed over here.
    if (!is_page && dict->get<Name>("Type") != "Pages") continue;

    const ObjRef ref{id.obj_number, id.gen_number};
    if (is_page) pages_.push_back(ref);
    if (const auto parent = dict->get_ref("Parent")) {
      parents_.emplace(ref, *parent);
      kids_[*parent].push_back(ref);
    }
  }
}

std::span<const ObjRef> LoosePages::kids_of(ObjRef node) const {
  const auto found = kids_.find(node);
  return found == kids_.end() ? std::span<const ObjRef>() : found->second;
}

ObjRef LoosePages::root_of(ObjRef page) const {
  // In a loop the climb ends after 256 steps at whichever member it has reached.
  constexpr int kMaxDepth = 256;  // parents can form a loop
  for (int depth = 0; depth < kMaxDepth; ++depth) {
    const auto parent = parents_.find(page);
    if (parent == parents_.end()) break;
    page = parent->second;
  }
  return page;
}

}  // namespace pdf_syntax
