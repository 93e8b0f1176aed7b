// Sizes nodes, and arranges the children of containers.
#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "xfa/xfa-layout-engine/layout/outline.h"
#include "xfa/xfa-layout-engine/layout/shape.h"

namespace xfa_layout_engine::layout {

// The outer width that a parent offers a child.
struct Offer {
  enum class Kind : uint8_t {
    Natural,    // none: as wide as the content
    Available,  // filled, unless the child has a width of its own
    Exact,      // taken in any case
  };

  Kind kind = Kind::Natural;
  double width = 0;
};

// How far right of the start a box of that alignment stands.
double h_align_offset(std::optional<types::TextAlign> align, double width, double available);

// Puts what was arranged from the left where it stands from the right of a box.
void mirror(std::span<Slot> slots, double width);

// Shapes live as long as the measurer, and each is made once.
class Measurer {
 public:
  explicit Measurer(const Outline& outline) : outline_(outline) {}

  const Shape& measure(FormNodeId id, Offer offer = {});

  // A row with the given columns, as wide as `width`.
  const Shape& measure_row(FormNodeId id, std::span<const double> columns, double width);

  // The slots of `ids`, one each, arranged in a box without margins. A table has equal columns.
  Shape arrange_on_page(NodeIds ids, types::LayoutStrategy strategy, double width);

  // What the content of the shapes points into.
  std::shared_ptr<const void> text_storage() const { return texts_; }

 private:
  struct Key {
    FormNodeId id;
    Offer::Kind kind;
    uint64_t width_bits;

    friend bool operator==(const Key&, const Key&) = default;
  };
  struct KeyHash {
    size_t operator()(const Key& key) const;
  };
  struct Texts {
    std::deque<std::vector<text::TextRun>> runs;
    std::deque<text::TextLayout> wrapped;
    std::deque<std::string> values;
  };

  Shape& new_shape(FormNodeId id);
  std::vector<FormNodeId> flowing_children(FormNodeId id);

  // Each of these fills in the shape and returns the size of its content.
  types::Size measure_leaf(Shape& shape, Offer offer);
  types::Size measure_text(Shape& shape, std::string_view text, Offer offer);
  types::Size measure_container(Shape& shape, NodeIds children, Offer offer);
  types::Size arrange(Shape& shape, NodeIds children, types::LayoutStrategy strategy, double width);
  types::Size arrange_positioned(Shape& shape, NodeIds children);
  types::Size arrange_row(Shape& shape, NodeIds children, double width);
  types::Size arrange_stack(Shape& shape, NodeIds children, double width);
  types::Size arrange_lines(Shape& shape, NodeIds children, double width, bool right_to_left);

  double inner_width(FormNodeId id, NodeIds children, Offer offer);
  double natural_width(FormNodeId id, NodeIds children);
  std::vector<double> resolve_column_widths(FormNodeId table, NodeIds rows, double available);
  bool is_row(FormNodeId id) const;
  bool breaks_between(FormNodeId id, FormNodeId next) const;
  void finish(Shape& shape, types::Size content, Offer offer) const;
  double overhang_of(const Shape& shape) const;
  void mark_breaks_and_keeps(Shape& shape) const;
  void turn(Shape& shape, Offer offer) const;
  // Of an invisible node only the size is left.
  void empty_if_invisible(Shape& shape) const;

  const Outline& outline_;
  std::deque<Shape> shapes_;
  std::unordered_map<Key, const Shape*, KeyHash> known_;
  std::shared_ptr<Texts> texts_ = std::make_shared<Texts>();
};

}  // namespace xfa_layout_engine::layout
