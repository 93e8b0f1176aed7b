/*
 * Spreads a queue of body nodes over pages. The fitter holds the queue and gives out as much of it
 * as one content area takes; a page is then composed of the page area's fixed content and those
 * body boxes, and is committed or discarded. Page areas are tried in order and the last may then
 * repeat; without any, pages as large as the root are filled. What remains is read from the
 * fitter, so a page must be filled before asking what follows it.
 */
#include "xfa/xfa-layout-engine/layout/paginate.h"

#include <algorithm>
#include <cmath>
#include <compare>
#include <iterator>

#include "base/support/log.h"
#include "base/support/number_text.h"
#include "base/support/work.h"
#include "xfa/xfa-layout-engine/layout/fitting.h"
#include "xfa/xfa-layout-engine/layout/place.h"

namespace xfa_layout_engine::layout {
namespace {

using types::LayoutStrategy;

// Both are compared with all others, page after page.
constexpr uint64_t kWorkPerPair = 5;
constexpr uint64_t kWorkPerNode = 10;

bool shows_anything(std::span<const LayoutNode> boxes) {
  return std::ranges::any_of(boxes, has_visible_content);
}

// Sweeps the slots from top to bottom. Once they are sorted by y, the inner loop can stop at the
// first slot that starts at or below the bottom of `a`, since later ones start no higher. Edges
// that only touch do not count: a slot at y 10 is clear of one at y 0 with height 10.
bool any_overlap(std::vector<Slot> slots) {
  std::erase_if(slots, [](const Slot& s) { return !(s.shape->size.width > 0 && s.height > 0); });
  std::ranges::sort(
      slots, [](const Slot& a, const Slot& b) { return std::is_lt(std::weak_order(a.y, b.y)); });
  for (auto a = slots.begin(); a != slots.end(); ++a) {
    for (auto b = a + 1; b != slots.end() && b->y < a->y + a->height; ++b) {
      support::spend_work(kWorkPerPair);
      if (a->x < b->x + b->shape->size.width && b->x < a->x + a->shape->size.width) return true;
    }
  }
  return false;
}

class Paginator {
 public:
  Paginator(Context& context, FormNodeId root, std::vector<FormNodeId> queue,
            const PaginationOptions& options)
      : context_(context),
        outline_(context.outline),
        root_(outline_.node(root)),
        options_(options),
        fitter_(context, std::move(queue)) {}

  // Expects at least one area, as it reads the first and the last. It can be called only on an
  // rvalue, because it moves `pages_` out. When all areas are runtime-instantiated the last is not
  // repeated, and content still queued is left out.
  std::vector<FilledPage> over_page_areas(std::span<const PageAreaInfo> areas) && {
    if (stands_positioned_on_one_page(areas)) {
      FilledPage page = lay_out_all(areas.front(), LayoutStrategy::Positioned);
      if (shows_anything(page.page.nodes)) pages_.push_back(std::move(page));
      return std::move(pages_);
    }
    const bool all_runtime = std::ranges::all_of(areas, &PageAreaInfo::runtime_instantiated);
    if (use_each_once(areas, all_runtime) && !all_runtime) repeat(areas.back());
    return std::move(pages_);
  }

  // Pages of a vertical flow are kept even when they show nothing, so each pass of the loop counts
  // towards the limit. A root with another layout gets a single page with everything on it,
  // however high.
  std::vector<FilledPage> over_bare_pages() && {
    const PageAreaInfo area = bare_page(root_);
    if (root_.layout != LayoutStrategy::TopToBottom) {
      pages_.push_back(lay_out_all(area, root_.layout));
      return std::move(pages_);
    }
    while (has_content() && is_below_limit(kMaxContinuationPages, "layout")) {
      commit(fill(area, !pages_.empty()));
      LOG_DEBUG("XFA layout: processing page {}/{}", pages_.size(), kMaxContinuationPages);
    }
    return std::move(pages_);
  }

 private:
  bool has_content() const { return !fitter_.remaining().empty(); }
  double height_of(FormNodeId id) { return context_.measurer.measure(id).size.height; }

  // False if the rest of the body is to be dropped.
  bool use_each_once(std::span<const PageAreaInfo> areas, bool all_runtime) {
    const LayoutSwitches& switches = options_.switches;
    const bool all_positioned = std::ranges::all_of(fitter_.remaining(), [&](FormNodeId id) {
      return is_positioned_subform(outline_.node(id));
    });
    // If this holds, further areas need a visible value rather than just visible body content. It
    // is settled once, for the queue as it stood before the first page, and does not change as the
    // queue shrinks.
    const bool needs_value = (all_positioned && !switches.overflow_static_body_continuation) ||
                             (all_runtime && !switches.continuation_runtime_instantiated_keep);

    for (const PageAreaInfo& area : areas) {
      if (!has_content()) break;
      if (!pages_.empty() && !rest_must_follow(needs_value)) {
        context_.tracer.summary(
            "guard-drop: remaining={} after pages_committed={} "
            "(queued_nodes_can_populate_continuation_page_area=false -> continuation suppressed)",
            fitter_.remaining().size(), pages_.size());
        return false;
      }
      FilledPage page = fill(area, false);
      // The page area's own boxes count here, so visible fixed content keeps a page whose body
      // shows nothing. What fill() took from the queue for a discarded page goes with it.
      if (shows_anything(page.page.nodes)) commit(std::move(page));
    }
    return true;
  }

  void repeat(const PageAreaInfo& area) {
    const size_t limit = pages_.size() + kMaxContinuationPages;
    while (has_content() && is_below_limit(limit, "layout overflow")) {
      FilledPage page = fill(area, true);
      // Skips the fixed boxes, which come back on each repeated page and would otherwise keep
      // pages whose body shows nothing.
      if (shows_anything(std::span(page.page.nodes).subspan(page.fixed_count))) {
        commit(std::move(page));
      }
    }
  }

  bool is_below_limit(size_t limit, std::string_view what) const {
    if (pages_.size() < limit) return true;
    print_line(fmt::format("WARNING: Page limit ({}) reached, truncating {} for {}", limit, what,
                           root_.name));
    return false;
  }

  // A further page area is used only for content that shows something, or that asks for a page.
  bool rest_must_follow(bool needs_value) {
    return fitter_.was_interrupted() ||
           std::ranges::any_of(fitter_.remaining(), [&](FormNodeId id) {
             support::spend_work(kWorkPerNode);
             const form::FormNodeMeta& meta = outline_.meta(id);
             return meta.break_before_page || meta.break_target ||
                    (needs_value ? outline_.subtree_has_visible_value(id)
                                 : outline_.subtree_has_visible_body_content(id));
           });
  }

  // Whether the body is positioned subforms that keep their own coordinates on the first page.
  bool stands_positioned_on_one_page(std::span<const PageAreaInfo> areas) {
    const NodeIds queue = fitter_.remaining();
    const double available = areas.front().content_area.height;
    // Goes by the reach, which includes growable content that runs below the node's own shape.
    const auto stands_within = [&](FormNodeId id, double height) {
      return is_positioned_subform(outline_.node(id)) && !outline_.meta(id).break_before_page &&
             Piece{&context_.measurer.measure(id)}.reach() <= height;
    };
    // Each of several subforms may take at most half the height: with 700 available, one of 360
    // sends the whole queue to the page loop. The overlap test comes last because it has to
    // arrange all the nodes.
    const bool several =
        queue.size() >= 2 &&
        std::ranges::all_of(queue, [&](auto id) { return stands_within(id, available / 2); }) &&
        !would_overprint(queue);
    const bool single = queue.size() == 1 && stands_within(queue.front(), available) &&
                        holds_only_positioned(queue.front());
    if (context_.tracer.summarises()) {
      context_.tracer.summary(
          "page_areas={} content_queued={} ca_h=Some({}) multi_pos={} single_deleg={} all_pos={} "
          "nodes={}",
          areas.size(), queue.size(), support::format_real(available), several, single,
          several || single, describe(queue));
    }
    return several || single;
  }

  bool holds_only_positioned(FormNodeId id) const {
    const NodeIds children = outline_.node(id).children;
    return !children.empty() && std::ranges::all_of(children, [&](FormNodeId child) {
      return outline_.node(child).layout == LayoutStrategy::Positioned;
    });
  }

  // Children of a vertical flow rarely have coordinates of their own.
  bool would_overprint(NodeIds ids) {
    // Overlaps are looked for only if at least one node comes from a vertical flow; otherwise they
    // are accepted as they are.
    const bool flowed = std::ranges::any_of(ids, [&](FormNodeId id) {
      const auto parent = outline_.parent(id);
      return parent && outline_.node(*parent).layout == LayoutStrategy::TopToBottom;
    });
    return flowed &&
           any_overlap(context_.measurer.arrange_on_page(ids, LayoutStrategy::Positioned, 0).slots);
  }

  std::string describe(NodeIds ids) {
    std::string text;
    for (const FormNodeId id : ids) {
      text += fmt::format("{}[{} h={:.0f} bb={}]", text.empty() ? "" : ",",
                          to_string(outline_.node(id).layout), height_of(id),
                          outline_.meta(id).break_before_page);
    }
    return text;
  }

  // Arranges the whole queue at once without cutting, so content may run below the content area.
  // The queue is not emptied, so has_content() does not change and callers must return instead of
  // going on to the page loop.
  FilledPage lay_out_all(const PageAreaInfo& area, LayoutStrategy strategy) {
    const form::ContentArea& content = area.content_area;
    const Shape body =
        context_.measurer.arrange_on_page(fitter_.remaining(), strategy, content.width);
    ContentFitResult fit;
    fit.body_height = content.height;
    place_slots(body.slots, content.x, content.y, fit.boxes);
    for (const Slot& slot : body.slots) {
      fit.used_height = std::fmax(fit.used_height, slot.y + slot.height);
    }
    return compose(area, std::move(fit));
  }

  FilledPage fill(const PageAreaInfo& area, bool continues) {
    FilledPage page = compose(area, fitter_.layout_content_fitting(area, continues));
    page.profile.overflowed = has_content();
    if (options_.collect_profile && has_content()) {
      page.profile.first_remaining = fitter_.describe_first_remaining();
    }
    return page;
  }

  // The page area's fixed content, with the body over it.
  FilledPage compose(const PageAreaInfo& area, ContentFitResult fit) {
    FilledPage filled;
    LayoutPage& page = filled.page;
    page.width = area.size.width;
    page.height = area.size.height;
    page.runtime_instantiated = area.runtime_instantiated;
    const Shape fixed =
        context_.measurer.arrange_on_page(area.fixed_nodes, LayoutStrategy::Positioned, page.width);
    place_slots(fixed.slots, 0, 0, page.nodes);
    // Taken before the body is added, so that it marks a prefix of `nodes`; repeat() relies on
    // that.
    filled.fixed_count = page.nodes.size();
    std::ranges::move(fit.boxes, std::back_inserter(page.nodes));

    PageProfile& profile = filled.profile;
    profile.content_area_height = std::fmax(fit.body_height, 0);
    // Clamped to the content area: with a height of 500, a used height of 500.4 is recorded as
    // 500.
    profile.used_height = std::fmin(std::fmax(fit.used_height, 0), profile.content_area_height);
    return filled;
  }

  // Traces the boundary to the following page, so a page with nothing queued behind it leaves no
  // trace. This runs before the push, which is why the page's number is the size plus one.
  void commit(FilledPage page) {
    if (has_content()) {
      context_.tracer.trace_commit_page_boundary(
          pages_.size() + 1, fitter_.remaining().front(), fitter_.starts_with_break(),
          page.profile.used_height, page.profile.content_area_height);
    }
    pages_.push_back(std::move(page));
  }

  Context& context_;
  const Outline& outline_;
  const form::FormNode& root_;
  const PaginationOptions& options_;
  ContentFitter fitter_;
  std::vector<FilledPage> pages_;
};

}  // namespace

std::vector<FilledPage> paginate(Context& context, FormNodeId root,
                                 const std::vector<PageAreaInfo>& page_areas,
                                 std::vector<FormNodeId> queue, const PaginationOptions& options) {
  Paginator paginator(context, root, std::move(queue), options);
  if (page_areas.empty()) return std::move(paginator).over_bare_pages();
  return std::move(paginator).over_page_areas(page_areas);
}

}  // namespace xfa_layout_engine::layout
