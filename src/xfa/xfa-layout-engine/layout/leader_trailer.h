#pragma once

#include <optional>
#include <vector>

#include "xfa/xfa-layout-engine/layout/context.h"

namespace xfa_layout_engine::layout {

// What stands above and below the body of one page.
class LeaderAndTrailer {
 public:
  // Starts with those of the content area.
  LeaderAndTrailer(Context& context, const form::ContentArea& area)
      : context_(context), width_(area.width), refs_{area.overflow_leader, area.overflow_trailer} {}

  // Takes those of the innermost content that goes on at the top of the page: of the body node
  // `id`, or of what `carried` has left of it.
  void follow(FormNodeId id, const std::optional<Piece>& carried);

  // Relative to the left edge of the content area. A row of a table that continues on this page
  // lines up with the table's columns.
  std::optional<Slot> leader() { return measure(refs_.leader); }
  std::optional<Slot> trailer() { return measure(refs_.trailer); }

 private:
  struct OpenTable {
    const Shape* shape;
    double x;
  };

  std::optional<Slot> measure(std::optional<FormNodeId> id);

  Context& context_;
  double width_;
  OverflowRefs refs_;
  std::vector<OpenTable> open_tables_;
};

}  // namespace xfa_layout_engine::layout
