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

bool AreaIndex::touches(const Rect& box) const {
  // Areas that all overlap hide nothing from each other, so a query can visit them all.
  constexpr uint64_t kWorkPerNode = 5;
  size_t visited = 0;
  const bool is_met = touches(nodes_, box, visited);
  work_.add(kWorkPerNode * visited);
  return is_met;
}

bool AreaIndex::touches(std::span<const Node> tree, const Rect& box, size_t& visited) {
  ++visited;
  const size_t middle = tree.size() / 2;
  return !tree.empty() && meet(tree[middle].bounds, box) &&
         (meet(tree[middle].area, box) || touches(tree.first(middle), box, visited) ||
          touches(tree.subspan(middle + 1), box, visited));
}

}  // namespace pdf_redact
