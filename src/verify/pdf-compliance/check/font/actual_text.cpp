/*
 * Gathers the marked content that ActualText replaces in one walk of the structure tree, then
 * answers lookups from the resulting set of owner and MCID pairs. Each element hands its owner and
 * its replaced state down to its children.
 */
#include "verify/pdf-compliance/check/font/actual_text.h"

#include <set>

#include "verify/pdf-compliance/check/document.h"
#include "verify/pdf-compliance/check/graph.h"

namespace pdf_compliance::check {
namespace {

class ReplacedContent {
 public:
  explicit ReplacedContent(Context& ctx) {
    const auto root = struct_tree_root(ctx);
    if (!root) return;
    std::unordered_map<Identity, Element> elements;
    walk_graph(ctx, linked_dicts(ctx, *root, "K"), {.children = "K"}, [&](const GraphNode& node) {
      // Needs the parent to be visited first; the children of the root start without an owner and
      // not replaced.
      Element element = node.parent ? elements[identity(*node.parent)] : Element();
      for (const std::string_view key : {"Pg", "Stm"}) {
        // Stm comes last and so wins over Pg: content of a form is counted under the form, not the
        // page.
        if (const auto owner = ctx.get<Dict>(node.dict, key)) element.owner = identity(*owner);
      }
      element.is_replaced |= ctx.get<String>(node.dict, "ActualText").has_value();
      elements[identity(node.dict)] = element;
      if (element.is_replaced) add_content(ctx, node.dict, element.owner);
    });
  }

  bool contains(Identity owner, int64_t mcid) const { return marks_.contains({owner, mcid}); }

 private:
  // What an element hands down to its children.
  struct Element {
    Identity owner = nullptr;
    bool is_replaced = false;
  };

  void add_content(Context& ctx, const Dict& node, Identity owner) {
    for (const std::string_view key : {"K", "MCID"}) {
      if (const auto mcid = ctx.get<int64_t>(node, key)) marks_.emplace(owner, *mcid);
    }
    // With owner P and K [3 4], this adds (P, 3) and (P, 4). Child dictionaries are nodes of the
    // walk themselves.
    for (const int64_t mcid : ctx.get<Array>(node, "K").value_or(Array()).filter<int64_t>()) {
      if (marks_.emplace(owner, mcid).second) spend_memory(kNodeBytes);
    }
  }

  std::set<std::pair<Identity, int64_t>> marks_;
};

}  // namespace

bool structure_gives_actual_text(Context& ctx, Identity owner, int64_t mcid) {
  return ctx.shared<ReplacedContent>().contains(owner, mcid);
}

}  // namespace pdf_compliance::check
