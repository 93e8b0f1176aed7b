#include "model/pdf-syntax/page/page_tree.h"

#include <unordered_map>
#include <unordered_set>

#include "base/support/log.h"
#include "model/pdf-syntax/object/debug_text.h"
#include "model/pdf-syntax/page/resource_cache.h"
#include "model/pdf-syntax/xref/xref.h"

namespace pdf_syntax {
namespace {

constexpr uint32_t kDefaultMaxDepth = 256;
constexpr size_t kMaxTreePages = 100'000;
// Many nodes can share one long array of kids that are no pages.
constexpr size_t kMaxKids = 2 * kMaxXRefEntries;

InheritedAttributes root_attributes(const XRef& xref) {
  return {.resource_cache = std::make_shared<ResourceCache>(xref)};
}

// Depth first, on a stack of its own, since the caller may allow any depth.
class PageTreeWalk {
 public:
  explicit PageTreeWalk(const XRef& xref) : xref_(xref) {
    const uint32_t limit = xref.limits().max_page_tree_depth;
    max_depth_ = limit == LoadLimits::kNone ? kDefaultMaxDepth : limit;
  }

  std::optional<std::vector<Page>> run(const Dict& root) {
    enter(root, root_attributes(xref_));
    if (path_.empty()) return std::nullopt;

    for (size_t kids = 0; !path_.empty() && kids < kMaxKids;) {
      if (path_.back().kids.at_end()) {
        path_.pop_back();
      } else if (pages_.size() == kMaxTreePages) {
        LOG_WARN("Page count exceeds {}, stopping page tree traversal", kMaxTreePages);
        break;
      } else {
        visit_next_kid();
        ++kids;
      }
    }
    return std::move(pages_);
  }

 private:
  struct Node {
    FlexArrayIter kids;
    std::shared_ptr<const InheritedAttributes> attributes;
  };

  void enter(const Dict& node, InheritedAttributes attributes) {
    if (path_.size() > max_depth_) {
      LOG_WARN("Page tree depth exceeds {}, stopping traversal", max_depth_);
      return;
    }
    if (!visited_.insert(node.raw_text().data()).second) {
      LOG_WARN("Page tree cycle detected at {}, stopping traversal",
               debug_text(node.obj_id().value_or(ObjectIdentifier())));
      return;
    }
    const auto kids = node.get<Array>("Kids");
    if (!kids) return;
    attributes.override_with(node);
    attributes.resources =
        attributes.resource_cache->level_of(node, std::move(attributes.resources));
    path_.push_back(
        {kids->flex_iter(), std::make_shared<InheritedAttributes>(std::move(attributes))});
  }

  void visit_next_kid() {
    Node& parent = path_.back();
    const auto element = parent.kids.next_raw<Dict>();
    if (!element) {
      parent.kids.skip();
      return;
    }
    const auto kid = element->is_ref() ? load_kid(*element->ref()) : *element->direct();
    if (!kid) return;
    if (kid->get<Name>("Type") == "Pages") {
      enter(*kid, *parent.attributes);
    } else {
      pages_.emplace_back(*kid, parent.attributes);
    }
  }

  // With a chain of its own, a kid can lie at any depth and still reach its Parent.
  std::optional<Dict> load_kid(ObjRef ref) {
    if (const auto known = large_kids_.find(ref); known != large_kids_.end()) return known->second;
    auto kid = xref_.get<Dict>(ref);
    if (kid && kid->raw_text().size() > Page::kLargeDictSize) large_kids_.emplace(ref, *kid);
    return kid;
  }

  const XRef& xref_;
  uint32_t max_depth_;
  std::vector<Node> path_;
  // Nodes are told apart by where their text lies, as a direct one has no identifier of its own.
  std::unordered_set<const uint8_t*> visited_;
  std::unordered_map<ObjRef, Dict> large_kids_;
  std::vector<Page> pages_;
};

// Annotations and signatures have a Contents entry too, but theirs is a string.
bool looks_like_page(const Dict& dict) {
  if (const auto type = dict.get<Name>("Type")) return *type == "Page";
  const auto contents = dict.get("Contents");
  return contents && (contents->is<Stream>() || contents->is<Array>());
}

}  // namespace

std::optional<std::vector<Page>> read_page_tree(const XRef& xref) {
  const auto root = xref.get<Dict>(xref.pages_id());
  return root ? PageTreeWalk(xref).run(*root) : std::nullopt;
}

std::vector<Page> find_pages_by_brute_force(const XRef& xref) {
  const auto nothing = std::make_shared<InheritedAttributes>(root_attributes(xref));
  std::vector<Page> pages;
  for (const auto& [id, object] : xref.objects()) {
    const auto* dict = object.get_if<Dict>();
    if (dict && looks_like_page(*dict)) pages.emplace_back(*dict, nothing);
  }
  return pages;
}

}  // namespace pdf_syntax
