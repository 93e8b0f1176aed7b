/*
 * Fills content areas from a queue of body nodes, one page for each call of
 * layout_content_fitting. A cursor starts between the repeated leader and trailer, and fit_next
 * moves it down node by node until the page is full or the queue is empty. A node that does not
 * fit is left for the next page or cut, with its rest kept in `carried_`. Nodes tied by keep rules
 * are measured ahead, so that they can move on together. Queue position, rest and chain last from
 * one page to the next, so pages must be filled in order.
 */
#include "xfa/xfa-layout-engine/layout/fitting.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "base/support/work.h"
#include "xfa/xfa-layout-engine/layout/leader_trailer.h"
#include "xfa/xfa-layout-engine/layout/place.h"
#include "xfa/xfa-layout-engine/layout/split.h"

namespace xfa_layout_engine::layout {
namespace {

constexpr std::string_view kFitting = "layout_content_fitting";
constexpr std::string_view kKeepChain = "visible_keep_chain_height";
constexpr uint64_t kWorkPerNodeKept = 50;

// Whether anything without children of its own stands at `top` or below it.
bool reach_below(std::span<const Slot> slots, double top) {
  // Going down a level subtracts the slot's own offset. For a `top` of 700, a child at 120 inside
  // a slot at 600 is compared with 100 and counts. A childless box that starts above `top` and
  // runs past it does not.
  return std::ranges::any_of(slots, [&](const Slot& slot) {
    const auto& inner = slot.shape->slots;
    return inner.empty() ? slot.height > 0 && slot.y >= top : reach_below(inner, top - slot.y);
  });
}

// A content area that ends less than half an inch above the foot of the page reaches down to it,
// unless the page area has something of its own there.
double effective_height(Measurer& measurer, const PageAreaInfo& page) {
  constexpr double kHalfInch = 36;
  const form::ContentArea& area = page.content_area;
  const double to_foot = page.size.height - area.y;
  // On a page 792 high, an area at 36 with a height of 730 ends 26 above the foot and grows to
  // 756. The fixed content is laid out only after this test, as areas that end higher up do not
  // need it.
  if (to_foot - area.height >= kHalfInch) return area.height;
  const Shape fixed = measurer.arrange_on_page(page.fixed_nodes, types::LayoutStrategy::Positioned,
                                               page.size.width);
  const double end = area.y + area.height - kSlack;
  return reach_below(fixed.slots, end) ? area.height : std::fmax(to_foot, area.height);
}

}  // namespace

// One page being filled. Heights are from the top of the content area.
struct ContentFitter::Cursor {
  // Body content runs from `top`, under the leader, to `bottom`, above the trailer. The area is
  // borrowed from the page area, which must outlive the cursor.
  const form::ContentArea& area;
  std::vector<LayoutNode> boxes = {};
  size_t header_count = 0;  // the leader and the trailer
  double top = 0;
  double bottom = 0;
  double y = 0;

  // Zero means that no body content stands here yet, even if a leader and a trailer do.
  size_t placed_count() const { return boxes.size() - header_count; }
  double space() const { return bottom - y; }
  double body_height() const { return bottom - top; }
  TracePoint at(std::optional<FormNodeId> node = {}) const { return {kFitting, y, space(), node}; }
};

bool ContentFitter::was_interrupted() const {
  return carried_ || (next_ > 0 && context_.outline.meta(queue_[next_ - 1]).break_after_page);
}

bool ContentFitter::starts_with_break() const {
  // A carried node has already started, so its break was dealt with on an earlier page. There must
  // be a remaining node.
  return !carried_ && context_.outline.meta(queue_[next_]).break_before_page;
}

std::string ContentFitter::describe_first_remaining() {
  const FormNodeId id = queue_[next_];
  const double height = carried_ ? carried_->height() : context_.measurer.measure(id).size.height;
  return fmt::format("{} (h={:.1f})", trace_path_segment(context_.outline, id), height);
}

ContentFitResult ContentFitter::layout_content_fitting(const PageAreaInfo& page, bool continues) {
  Cursor cursor = start_page(page, continues);
  for (bool has_room = true; has_room && next_ < queue_.size();) has_room = fit_next(cursor);

  if (context_.tracer.follows_steps()) {
    context_.tracer.step(
        cursor.at(), "return remaining_nodes={} consumed_break_only=false first_remaining={}",
        remaining().size(), remaining().empty() ? "none" : describe_first_remaining());
  }
  // Both heights leave out the leader: with `top` at 20 and `y` at 320, the used height is 300.
  return {std::move(cursor.boxes), cursor.body_height(), cursor.y - cursor.top};
}

ContentFitter::Cursor ContentFitter::start_page(const PageAreaInfo& page, bool continues) {
  const form::ContentArea& area = page.content_area;
  LeaderAndTrailer repeated(context_, area);
  // Reads the first remaining node, so the queue must not be empty when `continues` is set.
  if (continues) repeated.follow(queue_[next_], carried_);

  Cursor cursor{.area = area, .bottom = effective_height(context_.measurer, page)};
  double trailer_height = 0;
  if (const auto leader = repeated.leader()) {
    place_slots({&*leader, 1}, area.x, area.y, cursor.boxes);
    cursor.y = cursor.top = leader->height;
  }
  if (const auto trailer = repeated.trailer()) {
    trailer_height = trailer->height;
    // Measured from the declared height and not the one stretched to the foot, so the trailer
    // stays inside its area. A trailer of 20 in an area of 700 leaves the body 680.
    cursor.bottom = area.height - trailer_height;
    place_slots({&*trailer, 1}, area.x, area.y + cursor.bottom, cursor.boxes);
  }
  // Has to be taken after the leader and trailer and before any body box, since placed_count
  // subtracts it.
  cursor.header_count = cursor.boxes.size();

  context_.tracer.step(
      cursor.at(),
      "enter page_width={:.3f} page_height={:.3f} content_area={} content_nodes={} "
      "leader_height={:.3f} trailer_height={:.3f} effective_ca_height={:.3f}",
      page.size.width, page.size.height, area.name, remaining().size(), cursor.top, trailer_height,
      cursor.bottom + trailer_height);
  context_.tracer.step(cursor.at(), "visible_ids prepared count={} event_type=runtime_allocation",
                       remaining().size());
  return cursor;
}

// Places the next node or its first part, unless the page ends before it. False if the page is
// full.
bool ContentFitter::fit_next(Cursor& cursor) {
  Tracer& tracer = context_.tracer;
  const FormNodeId id = queue_[next_];
  const form::FormNodeMeta& meta = context_.outline.meta(id);
  const size_t placed = cursor.placed_count();
  // At the top of a page the checks below must not send the node on: the next page could refuse it
  // again, and the queue would never get shorter.
  const bool at_top = placed == 0;
  tracer.step(cursor.at(id),
              "loop entry idx={0} placed_count={0} vis_pos={0} break_before={1} break_after={2}",
              placed, starts_with_break(), meta.break_after_page);
  tracer.break_check(cursor.at(id), starts_with_break(), placed, cursor.header_count);
  if (!at_top && starts_with_break()) return false;

  const Offer offer{Offer::Kind::Available, cursor.area.width};
  // A carried piece keeps the shape it was cut from, so it is not measured again even if this area
  // has another width. It is always first on its page, so the chain check below does not apply to
  // it.
  const Piece piece = carried_ ? *carried_ : Piece{&context_.measurer.measure(id, offer)};
  const Shape& shape = *piece.shape;
  if (!at_top && chain_needs_fresh_page(cursor, shape)) return false;

  const double excess = piece.reach() - cursor.space() - kSlack;
  SharedCut cut;
  // A piece with a break inside has to be cut even where all of it would fit.
  if (excess > 0 || piece.has_break()) {
    cut = find_cut(piece, {cursor.space(), cursor.body_height(), at_top});
    // Content that needs no cut only thanks to the tolerance stays.
    const double tolerance = shape.units == Shape::Units::None ? 0 : kFlowTolerance;
    // Without a cut, a piece that could be divided may stick out by up to kFlowTolerance; one
    // without units may not. Whatever is placed with an excess still ends the page, through the
    // return value below.
    if (!cut && !at_top && excess > tolerance) return false;
  }

  const double x = h_align_offset(meta.style->h_align, shape.size.width, cursor.area.width);
  place(piece, cut.get(), cursor.area.x + x, cursor.area.y + cursor.y, cursor.boxes);
  // Takes the height of the box just added, since a cut part is lower than its piece.
  cursor.y += cursor.boxes.back().height;
  if (cut) {
    // The position in the queue stays, so this node remains the first one until its last part is
    // placed.
    carried_ = Piece{&shape, std::move(cut)};
    return false;
  }
  carried_.reset();
  ++next_;
  tracer.step(cursor.at(id),
              "placed node child_height={0:.3f} new_y_cursor={1:.3f} placed_count={2} vis_pos={2}",
              piece.height(), cursor.y, placed + 1);
  tracer.step(cursor.at(id), "break_after check break_after={}", meta.break_after_page);
  return !(excess > 0) && !meta.break_after_page;
}

// Whether the chain that starts with the next node would fit an empty page, but not this one.
bool ContentFitter::chain_needs_fresh_page(const Cursor& cursor, const Shape& shape) {
  const Tracer& tracer = context_.tracer;
  // The sums serve every node of the chain: one that begins at 4 with three heights covers
  // positions 4 to 6. They are made again past its end, or when the width changes, as heights
  // depend on it.
  if (next_ >= chain_.begin + chain_.heights.size() || chain_.width != cursor.area.width) {
    sum_keep_chain(cursor);
  }
  const double height = chain_.heights[next_ - chain_.begin];
  const size_t length = chain_.begin + chain_.heights.size() - next_;
  // A node on its own that can be divided is left to find_cut and does not move as a whole.
  const bool single_splittable = length == 1 && shape.units != Shape::Units::None;
  tracer.step(cursor.at(shape.id),
              "keep look-ahead chain_height={:.3f} chain_len={} remaining_on_page={:.3f} "
              "content_height={:.3f} is_single_splittable={} event_type=read",
              height, length, cursor.space(), cursor.body_height(), single_splittable);

  // With 100 left and a body height of 600, a chain of 250 moves on. One of 700 stays, because an
  // empty page could not hold it either.
  const bool moves =
      !single_splittable && height > cursor.space() + kSlack && height <= cursor.body_height();
  if (moves) {
    tracer.step(cursor.at(shape.id),
                "keep look-ahead fired: current chain does not fit remaining space but fits on a "
                "fresh page event_type=rule_decision");
  }
  return moves;
}

void ContentFitter::sum_keep_chain(const Cursor& cursor) {
  const Tracer& tracer = context_.tracer;
  chain_.begin = next_;
  chain_.width = cursor.area.width;
  std::vector<double>& heights = chain_.heights;
  heights.clear();

  double total = 0;
  const auto at = [&](size_t position) {
    return TracePoint{kKeepChain, total, cursor.body_height() - total, queue_[position]};
  };
  const size_t start = cursor.placed_count();
  tracer.step(at(next_), "enter start_idx={} visible_ids={}", start, start + remaining().size());
  // Measures at least the next node, so the list of heights is never empty for the caller.
  for (size_t position = next_;; ++position) {
    const Offer offer{Offer::Kind::Available, cursor.area.width};
    heights.push_back(context_.measurer.measure(queue_[position], offer).size.height);
    total += heights.back();
    tracer.step(at(position),
                "accumulate keep chain index={} node_height={:.3f} running_total={:.3f} count={} "
                "event_type=read",
                start + position - next_, heights.back(), total, heights.size());
    support::spend_work(kWorkPerNodeKept);
    if (!chain_goes_on(position)) break;
  }
  tracer.step(at(next_), "return chain_height={:.3f} chain_len={} event_type=read", total,
              heights.size());
  // Adds up from the back, so each entry becomes the height from its node to the end of the chain:
  // 10, 20, 30 turn into 60, 50, 30.
  std::partial_sum(heights.rbegin(), heights.rend(), heights.rbegin());
}

bool ContentFitter::chain_goes_on(size_t position) const {
  if (position + 1 == queue_.size()) return false;
  const Outline& outline = context_.outline;
  const FormNodeId id = queue_[position];
  const FormNodeId next = queue_[position + 1];
  // A blank node that is kept intact holds on to the node after it even without a keep rule
  // between them, so the gap moves along with what it precedes.
  const bool is_spacer = outline.meta(id).keep_intact_content_area && outline.subtree_is_blank(id);
  const bool goes_on = outline.kept_together(id, next) || is_spacer;
  context_.tracer.step({.function = kKeepChain, .node = id},
                       "keep-chain continuation check next={} cur.keep_next={} "
                       "next.keep_previous={} cur.keep_intact_blank={} result={} event_type=read",
                       next, outline.meta(id).keep_next_content_area,
                       outline.meta(next).keep_previous_content_area, is_spacer, goes_on);
  return goes_on;
}

}  // namespace xfa_layout_engine::layout
