/*
 * Finds the dictionaries behind a key and walks the graph they form, depth first. A stack of
 * pending nodes replaces recursion, and each popped node goes to the visitor before its links are
 * pushed. One visited set holds both dictionaries and link arrays, so cycles end and a shared
 * array is read once.
 */
#include "verify/pdf-compliance/check/graph.h"

namespace pdf_compliance::check {
namespace {

std::vector<Dict> dicts_in(Context& ctx, const Object& link) {
  std::vector<Dict> dicts;
  if (const Array* list = link.get_if<Array>()) {
    for (const MaybeRef<Object>& element : list->raw_iter()) {
      spend_memory(4 * sizeof(Dict));  // in the list, and then among the pending nodes
      if (auto dict = read_as<Dict>(ctx.resolve(element))) dicts.push_back(*std::move(dict));
    }
  } else if (auto dict = read_as<Dict>(link)) {
    dicts.push_back(*std::move(dict));
  }
  return dicts;
}

struct PendingNode {
  Dict dict;
  std::optional<Dict> parent;
  size_t depth;
};

}  // namespace

std::vector<Dict> linked_dicts(Context& ctx, const Dict& holder, std::string_view key) {
  return dicts_in(ctx, ctx.get(holder, key).value_or(Object()));
}

void walk_graph(Context& ctx, std::span<const Dict> roots, const GraphShape& shape,
                support::FunctionRef<void(const GraphNode& node)> visitor) {
  VisitedSet visited;
  std::vector<PendingNode> pending;  // the next is last
  const auto schedule = [&](std::span<const Dict> dicts, const std::optional<Dict>& parent,
                            size_t depth) {
    // Pushed in reverse because the stack pops from its end: for [A, B, C] the pushes are C, B, A,
    // and A is visited first.
    for (size_t i = dicts.size(); i-- > 0;) pending.push_back({dicts[i], parent, depth});
  };
  // Many nodes may share one long array, which is then read for the first only.
  const auto follow = [&](const Dict& from, std::string_view key) {
    const Object link = ctx.get(from, key).value_or(Object());
    const Array* list = link.get_if<Array>();
    return list && !visited.insert(*list) ? std::vector<Dict>() : dicts_in(ctx, link);
  };

  schedule(roots, std::nullopt, 0);
  while (!pending.empty()) {
    const auto [dict, parent, depth] = std::move(pending.back());
    pending.pop_back();
    // A node may be pending several times, since it is marked here and not when pushed. The first
    // pop decides its parent and depth.
    if (!visited.insert(dict)) continue;
    visitor({dict, parent ? &*parent : nullptr, depth});
    // Siblings go below the children on the stack. A bookmark A with sibling B and child C is
    // visited as A, C, B.
    if (!shape.sibling.empty()) schedule(follow(dict, shape.sibling), parent, depth);
    schedule(follow(dict, shape.children), dict, depth + 1);
  }
}

}  // namespace pdf_compliance::check
