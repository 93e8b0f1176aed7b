// Fills one content area after another from the body of a form.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "xfa/xfa-layout-engine/layout/context.h"
#include "xfa/xfa-layout-engine/layout/page_structure.h"

namespace xfa_layout_engine::layout {

struct ContentFitResult {
  std::vector<LayoutNode> boxes;  // in page coordinates: leader, trailer, body
  double body_height = 0;
  double used_height = 0;
};

// The queue of body nodes that wait for a page.
class ContentFitter {
 public:
  // `queue` has one entry for each occurrence.
  ContentFitter(Context& context, std::vector<FormNodeId> queue)
      : context_(context), queue_(std::move(queue)) {}

  // The first of these may be partly shown.
  NodeIds remaining() const { return NodeIds(queue_).subspan(next_); }
  // Whether the last page ended inside a node, or at a break after one.
  bool was_interrupted() const;
  // Whether the first remaining node has yet to start, and wants a new page for that.
  bool starts_with_break() const;
  // "subform#address (h=72.0)"
  std::string describe_first_remaining();

  // Takes from the queue what fits, and always something. `continues` adds the overflow leader and
  // trailer of the content that goes on here.
  ContentFitResult layout_content_fitting(const PageAreaInfo& page, bool continues);

 private:
  struct Cursor;

  // Nodes that keep rules tie together, from `begin` on.
  struct KeepChain {
    size_t begin = 0;
    double width = 0;
    std::vector<double> heights;  // for each node, from its top to the end of the chain
  };

  Cursor start_page(const PageAreaInfo& page, bool continues);
  bool fit_next(Cursor& cursor);
  bool chain_needs_fresh_page(const Cursor& cursor, const Shape& shape);
  void sum_keep_chain(const Cursor& cursor);
  bool chain_goes_on(size_t position) const;

  Context& context_;
  std::vector<FormNodeId> queue_;
  size_t next_ = 0;
  std::optional<Piece> carried_;  // what is left of queue_[next_], if it has been cut
  KeepChain chain_;
};

}  // namespace xfa_layout_engine::layout
