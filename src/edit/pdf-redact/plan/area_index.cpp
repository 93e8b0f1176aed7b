#include "edit/pdf-redact/plan/area_index.h"

#include <algorithm>

namespace pdf_redact {
namespace {

using geometry::Rect;

bool meet(const Rect& a, const Rect& b) {
  return a.x0 <= b.x1 && b.x0 <= a.x1 && a.y0 <= b.y1 && b.y0 <= a.y1;
}

}  // namespace

AreaIndex::AreaIndex(std::span<const Rect> areas) {
  for (const Rect& area : areas) {
    if (area.is_finite()) nodes_.push_back({area.normalized(), {}});
  }
  arrange(nodes_);
}

void AreaIndex::arrange(std::span<Node> tree) {
  if (tree.empty()) return;
  Rect bounds = tree[0].area;
  double width = 0;
  double height = 0;
  for (const Node& node : tree) {
    bounds = bounds.unite(node.area);
    width += node.area.width();
    height += node.area.height();
  }
  // Lines of text overlap along x, however wide the page is.
  const auto axis = bounds.width() * height > bounds.height() * width ? &Rect::x0 : &Rect::y0;
  const size_t middle = tree.size() / 2;
  std::ranges::nth_element(tree, tree.begin() + middle, {},
                           [&](const Node& node) { return node.area.*axis; });
  tree[middle].bounds = bounds;
  arrange(tree.first(middle));
  arrange(tree.subspan(middle + 1));
}

bool AreaIndex::touches(const Rect& box) const { return has_any(meet, box); }

bool AreaIndex::covers(const Rect& box) const {
  return has_any([](const Rect& area, const Rect& inner) { return area.contains(inner); }, box);
}

bool AreaIndex::has_any(Relation relation, const Rect& box) const {
  // Areas that all overlap hide nothing from each other, so a query can visit them all.
  constexpr uint64_t kWorkPerNode = 5;
  size_t visited = 0;
  const bool is_found = has_any(nodes_, relation, box, visited);
  work_.add(kWorkPerNode * visited);
  return is_found;
}

bool AreaIndex::has_any(std::span<const Node> tree, Relation relation, const Rect& box,
                        size_t& visited) {
  ++visited;
  const size_t middle = tree.size() / 2;
  return !tree.empty() && relation(tree[middle].bounds, box) &&
         (relation(tree[middle].area, box) || has_any(tree.first(middle), relation, box, visited) ||
          has_any(tree.subspan(middle + 1), relation, box, visited));
}

}  // namespace pdf_redact
