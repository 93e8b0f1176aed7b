#pragma once

#include <span>
#include <vector>

#include "base/geometry/rect.h"
#include "base/support/functional.h"
#include "base/support/work.h"

namespace pdf_redact {

// Tells quickly whether any of a page's areas touches a box. A common letter makes thousands of
// them, and every glyph is tested. Not for several threads at once.
class AreaIndex {
 public:
  explicit AreaIndex(std::span<const geometry::Rect> areas);

  bool is_empty() const { return nodes_.empty(); }

  // Edges count. `box` is normalised, and touches nothing if it holds a NaN.
  bool touches(const geometry::Rect& box) const;
  // Visits the areas that do so, by their places in what the index was made of, until one is
  // enough.
  void visit_touching(const geometry::Rect& box,
                      support::FunctionRef<bool(size_t)> is_enough) const;
  bool contains(geometry::Point p) const { return touches({p.x, p.y, p.x, p.y}); }
  // Whether the box lies wholly in one of them.
  bool covers(const geometry::Rect& box) const;

 private:
  // A range of nodes is a tree whose root is the middle one.
  struct Node {
    geometry::Rect area;
    geometry::Rect bounds;  // of its whole tree
    size_t place;           // of the area, among all
  };

  static void arrange(std::span<Node> tree);
  // Whether any area stands so to the box, and is accepted. None does if their common bounds do
  // not.
  template <typename Relation, typename Acceptance>
  bool has_any(Relation relation, const geometry::Rect& box, Acceptance accept) const;
  template <typename Relation, typename Acceptance>
  static bool has_any(std::span<const Node> tree, Relation relation, const geometry::Rect& box,
                      Acceptance accept, size_t& visited);

  std::vector<Node> nodes_;
  mutable support::WorkTally work_;
};

}  // namespace pdf_redact
