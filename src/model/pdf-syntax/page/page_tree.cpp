#include "model/pdf-syntax/page/page_tree.h"

#include <unordered_map>
#include <unordered_set>
#include <variant>

#include "base/support/log.h"
#include "model/pdf-syntax/object/debug_text.h"
#include "model/pdf-syntax/page/loose_pages.h"
#include "model/pdf-syntax/page/resource_cache.h"
#include "model/pdf-syntax/xref/xref.h"

namespace pdf_syntax {
namespace {

constexpr uint32_t kDefaultMaxDepth = 256;
constexpr size_t kMaxTreePages = 100'000;
// Many nodes can share one long array of kids that are no pages.
constexpr size_t kMaxKids = 2 * kMaxXRefEntries;

// Of a dictionary without kids.
bool can_be_page(const Dict& dict) {
  return dict.contains_key("Contents") || dict.get<Name>("Type") != "Pages";
}

// Depth first, on a stack of its own, since the caller may allow any depth.
class PageFinder {
 public:
  explicit PageFinder(const XRef& xref) : xref_(xref) {
    const uint32_t limit = xref.limits().max_page_tree_depth;
    max_depth_ = limit == LoadLimits::kNone ? kDefaultMaxDepth : limit;
    nothing_inherited_ = std::make_shared<InheritedAttributes>(
        InheritedAttributes{.resource_cache = std::make_shared<ResourceCache>(xref)});
  }

  std::optional<PageList> run() {
    const ObjectIdentifier root = xref_.pages_id();
    const auto dict = xref_.get<Dict>(root);
    const auto kids = dict ? dict->get<Array>("Kids") : std::nullopt;
    if (kids && kids->empty()) return PageList();
    if (kids) {
      enter(*dict, *kids, *nothing_inherited_);
    } else {
      enter_lost_node({root.obj_number, root.gen_number}, nothing_inherited_);
    }
    walk();
    if (list_.pages.size() == list_.unreadable.size()) {
      list_ = {};
      search();
    }
    if (list_.pages.empty()) return std::nullopt;
    return std::move(list_);
  }

 private:
  struct Node {
    // What the node lists or, if it is lost, what names it as its parent.
    std::variant<FlexArrayIter, std::span<const ObjRef>> kids;
    std::shared_ptr<const InheritedAttributes> attributes;
    ObjectIdentifier id;
  };

  void search() {
    list_.is_rebuilt = true;
    for (const ObjRef page : loose_pages().pages()) {
      // The rest of its tree comes along, in the order that is left there.
      for (const ObjRef start : {loose_pages().root_of(page), page}) {
        if (found_.contains(page)) break;
        visit(start, nothing_inherited_);
        walk();
      }
    }
  }

  void walk() {
    while (!path_.empty()) {
      if (kid_count_ == kMaxKids || list_.pages.size() == kMaxTreePages) {
        LOG_WARN("Page count exceeds {}, stopping page tree traversal", kMaxTreePages);
        path_.clear();
      } else if (!visit_next_kid()) {
        path_.pop_back();
      } else {
        ++kid_count_;
      }
    }
  }

  // False if the innermost node has no further one.
  bool visit_next_kid() {
    Node& node = path_.back();
    const auto attributes = node.attributes;  // a visit can move the node
    if (auto* found = std::get_if<std::span<const ObjRef>>(&node.kids)) {
      if (found->empty()) return false;
      const ObjRef kid = found->front();
      *found = found->subspan(1);
      visit(kid, attributes);
      return true;
    }
    auto& listed = std::get<FlexArrayIter>(node.kids);
    if (listed.at_end()) return false;
    if (const auto kid = listed.next_raw<Dict>()) {
      visit(*kid, attributes);
    } else {
      listed.skip();
    }
    return true;
  }

  // Whether it has kids tells a node from a page, whatever the Type says or lacks.
  void visit(const MaybeRef<Dict>& kid,
             const std::shared_ptr<const InheritedAttributes>& inherited) {
    const auto dict = kid.is_ref() ? load(*kid.ref()) : *kid.direct();
    const auto kids = dict ? dict->get<Array>("Kids") : std::nullopt;
    if (kids && !kids->empty()) {
      enter(*dict, *kids, *inherited);
    } else if (dict && can_be_page(*dict)) {
      list_.pages.emplace_back(*dict, inherited);
      if (loose_pages_ && kid.is_ref()) found_.insert(*kid.ref());
    } else if (!kids && kid.is_ref() && !enter_lost_node(*kid.ref(), inherited) && !dict) {
      keep_place(*kid.ref(), inherited);
    }
  }

  void enter(const Dict& node, const Array& kids, InheritedAttributes attributes) {
    if (path_.size() > max_depth_) {
      LOG_WARN("Page tree depth exceeds {}, stopping traversal", max_depth_);
      return;
    }
    if (!visited_.insert(node.raw_text().data()).second) {
      LOG_WARN("Page tree cycle detected at {}, stopping traversal",
               debug_text(node.obj_id().value_or(ObjectIdentifier())));
      return;
    }
    attributes.override_with(node);
    attributes.resources =
        attributes.resource_cache->level_of(node, std::move(attributes.resources));
    path_.push_back({kids.flex_iter(), std::make_shared<InheritedAttributes>(std::move(attributes)),
                     node.obj_id().value_or(ObjectIdentifier())});
  }

  // False if nothing names it as its parent.
  bool enter_lost_node(ObjRef node, const std::shared_ptr<const InheritedAttributes>& inherited) {
    const std::span<const ObjRef> kids = loose_pages().kids_of(node);
    if (kids.empty()) return false;
    if (path_.size() <= max_depth_ && lost_nodes_.insert(node).second) {
      list_.is_rebuilt = true;
      path_.push_back({kids, inherited, node});
    }
    return true;
  }

  // Of a page that is too damaged to be read, so that those after it keep their numbers.
  void keep_place(ObjRef page, const std::shared_ptr<const InheritedAttributes>& inherited) {
    if (path_.empty() || !xref_.names_object(page)) return;
    list_.pages.emplace_back(Dict(), inherited);
    list_.unreadable.push_back({page, path_.back().id});
  }

  // With a chain of its own, a kid can lie at any depth and still reach its Parent.
  std::optional<Dict> load(ObjRef ref) {
    if (const auto known = large_kids_.find(ref); known != large_kids_.end()) return known->second;
    auto kid = xref_.get<Dict>(ref);
    if (kid && kid->raw_text().size() > Page::kLargeDictSize) large_kids_.emplace(ref, *kid);
    return kid;
  }

  const LoosePages& loose_pages() {
    if (!loose_pages_) loose_pages_.emplace(xref_);
    return *loose_pages_;
  }

  const XRef& xref_;
  uint32_t max_depth_;
  std::shared_ptr<const InheritedAttributes> nothing_inherited_;
  std::vector<Node> path_;
  size_t kid_count_ = 0;
  // Nodes are told apart by where their text lies, as a direct one has no identifier of its own.
  std::unordered_set<const uint8_t*> visited_;
  std::unordered_set<ObjRef> lost_nodes_;
  std::unordered_map<ObjRef, Dict> large_kids_;
  std::optional<LoosePages> loose_pages_;  // made when first needed
  std::unordered_set<ObjRef> found_;       // the pages met since
  PageList list_;
};

}  // namespace

std::optional<PageList> find_pages(const XRef& xref) { return PageFinder(xref).run(); }

}  // namespace pdf_syntax
