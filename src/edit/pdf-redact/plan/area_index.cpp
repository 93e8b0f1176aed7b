/*
 * Answers whether any of many rectangles touches or holds a box, without testing them all. The
 * constructor orders the nodes in place as a balanced tree, with no pointers: the root of each
 * range is its middle element. Queries walk the same halves and skip a range whose common bounds
 * fail the test. They also add to a shared tally of work, even though they are const.
 */
#include "edit/pdf-redact/plan/area_index.h"

#include <algorithm>

namespace pdf_redact {
namespace {

using geometry::Rect;

constexpr auto kMeet = [](const Rect& a, const Rect& b) {
  return a.x0 <= b.x1 && b.x0 <= a.x1 && a.y0 <= b.y1 && b.y0 <= a.y1;
};

constexpr auto kAny = [](size_t) { return true; };

}  // namespace

AreaIndex::AreaIndex(std::span<const Rect> areas) {
  for (size_t i = 0; i < areas.size(); ++i) {
    // `place` keeps the index in the input, which no longer matches that of the node once areas
    // are left out or moved.
    if (areas[i].is_finite()) nodes_.push_back({areas[i].normalized(), {}, i});
  }
  arrange(nodes_);
}

void AreaIndex::arrange(std::span<Node> tree) {
  if (tree.empty()) return;
  Rect bounds = tree[0].area;
  double width = 0;
  double height = 0;
  // Splits along the axis where the areas overlap least for their size. Ten lines of 400 by 10
  // within 400 by 600 give 400 * 100 against 600 * 4000, so y is chosen.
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
  // Set only now, as the partition above moves whole nodes.
  tree[middle].bounds = bounds;
  arrange(tree.first(middle));
  arrange(tree.subspan(middle + 1));
}

template <typename Relation, typename Acceptance>
bool AreaIndex::has_any(Relation relation, const Rect& box, Acceptance accept) const {
  // Areas that all overlap hide nothing from each other, so a query can visit them all.
  constexpr uint64_t kWorkPerNode = 5;
  size_t visited = 0;
  const bool is_found = has_any(nodes_, relation, box, accept, visited);
  work_.add(kWorkPerNode * visited);
  return is_found;
}

// The relation must hold for the bounds whenever it holds for an area within them, or matches
// would be skipped.
template <typename Relation, typename Acceptance>
bool AreaIndex::has_any(std::span<const Node> tree, Relation relation, const Rect& box,
                        Acceptance accept, size_t& visited) {
  ++visited;
  const size_t middle = tree.size() / 2;
  return !tree.empty() && relation(tree[middle].bounds, box) &&
         ((relation(tree[middle].area, box) && accept(tree[middle].place)) ||
          has_any(tree.first(middle), relation, box, accept, visited) ||
          has_any(tree.subspan(middle + 1), relation, box, accept, visited));
}

bool AreaIndex::touches(const Rect& box) const { return has_any(kMeet, box, kAny); }

void AreaIndex::visit_touching(const Rect& box,
                               support::FunctionRef<bool(size_t)> is_enough) const {
  constexpr uint64_t kWorkPerVisit = 10;
  // A visit that returns false counts as no match, so the search goes on.
  has_any(kMeet, box, [&](size_t place) {
    work_.add(kWorkPerVisit);
    return is_enough(place);
  });
}

bool AreaIndex::covers(const Rect& box) const {
  const auto holds = [](const Rect& area, const Rect& inner) { return area.contains(inner); };
  return has_any(holds, box, kAny);
}

}  // namespace pdf_redact
