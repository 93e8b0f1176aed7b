/*
 * Runs a layout from form tree to finished pages. layout_internal makes an Outline, extracts the
 * page areas and the body content, queues that content, and has paginate fill the pages. Depending
 * on a switch, nearly empty pages are then merged into later ones, and the pages and their
 * profiles are split into two results. Both public layout methods go through it and differ only in
 * whether a profile is collected and returned.
 */
#include "xfa/xfa-layout-engine/layout.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "base/support/environment.h"
#include "xfa/xfa-layout-engine/layout/paginate.h"

namespace xfa_layout_engine::layout {
namespace {

constexpr std::string_view kDriver = "layout_internal";

// The occurrences of the body nodes, without those that serve as a leader or a trailer.
Result<std::vector<FormNodeId>> queue_content(Context& context, std::vector<FormNodeId> ids) {
  const auto targets = context.overflow.overflow_targets();
  // An overflow leader or trailer is placed where content breaks, so it must not also flow as
  // content of its own.
  std::erase_if(ids, [&](FormNodeId id) { return targets.contains(id); });
  // Comes before expand_occur, so a form that fails the check returns before its occurrences are
  // expanded.
  TRY(context.outline.check_size(ids));
  ids = context.outline.expand_occur(ids);
  if (context.tracer.follows_steps()) {
    for (const FormNodeId id : ids) {
      const form::FormNodeMeta& meta = context.outline.meta(id);
      context.tracer.step({.function = "queue_content", .node = id},
                          "copy FormNodeMeta -> QueuedNode break_before={} break_after={} "
                          "break_target={} event_type=copy_merge",
                          meta.break_before_page, meta.break_after_page,
                          meta.break_target.value_or(""));
    }
  }
  return ids;
}

// Whether the body is one very low positioned subform.
bool is_tiny(const Outline& outline, const FilledPage& filled) {
  constexpr double kTinyShare = 0.12;
  const LayoutPage& page = filled.page;
  // The fixed nodes come first on a page and the body follows, so this size means exactly one body
  // node. It also ensures that back() exists for the tests after it. On a page 800 points high,
  // the body may be at most 96 high.
  return !page.runtime_instantiated && page.height > 0 &&
         page.nodes.size() == filled.fixed_count + 1 &&
         is_positioned_subform(outline.node(page.nodes.back().form_node)) &&
         page.nodes.back().height <= kTinyShare * page.height;
}

// Whether the last node of a page is continued on the next.
bool goes_on(const FilledPage& filled, const FilledPage& next) {
  const std::vector<LayoutNode>& boxes = next.page.nodes;
  // The first body node stands at index `fixed_count`. The same form node on both sides of the
  // page break is taken as one that continues.
  return !filled.page.nodes.empty() && boxes.size() > next.fixed_count &&
         filled.page.nodes.back().form_node == boxes[next.fixed_count].form_node;
}

// Moves the body of each tiny page to the next page that is not, or to the last, unless it is only
// a part of what shows there.
void coalesce_tiny_pages(const Outline& outline, std::vector<FilledPage>& pages) {
  std::vector<FilledPage> kept;
  // Goes backwards, so that kept.back() is the nearest later page that stays. The last page is
  // always kept, as nothing is there yet to take its body, and a run of tiny pages ends up on the
  // same page.
  for (FilledPage& filled : std::views::reverse(pages)) {
    // The page before this one has not been visited yet, so its nodes are still in place. Bodies
    // moved to a kept page go to its end, so its first body node is still the one to compare.
    const bool is_part = (&filled != &pages.front() && goes_on(*(&filled - 1), filled)) ||
                         (!kept.empty() && goes_on(filled, kept.back()));
    if (!kept.empty() && is_tiny(outline, filled) && !is_part) {
      // Only the body node moves, with its position unchanged. The page's fixed nodes and its
      // profile are dropped with it.
      kept.back().page.nodes.push_back(std::move(filled.page.nodes.back()));
    } else {
      kept.push_back(std::move(filled));
    }
  }
  std::ranges::reverse(kept);
  pages = std::move(kept);
}

void trace_page(const Context& context, size_t index, const FilledPage& filled) {
  const LayoutPage& page = filled.page;
  double top = types::kUnbounded;
  double bottom = 0;
  std::string boxes;
  for (const LayoutNode& box : page.nodes) {
    top = std::fmin(top, box.y);
    bottom = std::fmax(bottom, box.y + box.height);
    boxes +=
        fmt::format("{}{}#{}:{:.0f}@{:.0f}", boxes.empty() ? "" : ", ",
                    context.outline.node(box.form_node).name, box.form_node, box.y, box.height);
  }
  context.tracer.summary("page[{}] nodes={} h={:.0f} span={:.0f} rt_inst={} tiny_body={} [{}]",
                         index, page.nodes.size(), page.height, bottom - top,
                         page.runtime_instantiated, is_tiny(context.outline, filled), boxes);
}

Result<std::pair<LayoutDom, LayoutProfile>> layout_internal(const form::FormTree& tree,
                                                            FormNodeId root,
                                                            const PaginationOptions& options) {
  TRY_ASSIGN(const Outline outline, Outline::create(tree));
  Context context(outline);
  context.tracer.step({kDriver}, "enter collect_profile={}", options.collect_profile);

  PageStructure structure = extract_page_structure(outline, root);
  context.tracer.step(
      {kDriver},
      "page structure extracted page_areas={} raw_content_nodes={} event_type=runtime_allocation",
      structure.page_areas.size(), structure.content_ids.size());
  // Covers the fixed nodes of every page area, as queue_content does for the body, so that all
  // sizes are checked before paginate runs.
  for (const PageAreaInfo& area : structure.page_areas) TRY(outline.check_size(area.fixed_nodes));
  TRY_ASSIGN(auto queue, queue_content(context, std::move(structure.content_ids)));

  auto pages = paginate(context, root, structure.page_areas, std::move(queue), options);
  // Traced before any merging, so the summary shows the pages as paginate made them, including
  // tiny ones that vanish below.
  if (context.tracer.summarises()) {
    for (size_t i = 0; i < pages.size(); ++i) trace_page(context, i, pages[i]);
  }
  if (options.switches.tiny_positioned_page_coalesce) coalesce_tiny_pages(outline, pages);

  LayoutDom dom{{}, context.measurer.text_storage()};
  LayoutProfile profile;
  // Page and profile come from the same FilledPage, after merging, so equal indexes in the two
  // results belong together.
  for (FilledPage& filled : pages) {
    dom.pages.push_back(std::move(filled.page));
    profile.pages.push_back(std::move(filled.profile));
  }
  return std::pair(std::move(dom), std::move(profile));
}

}  // namespace

LayoutSwitches LayoutSwitches::from_environment() {
  // The values are given by position, so their order must follow the members of LayoutSwitches.
  return {support::is_switched_on("XFA_OVERFLOW_STATIC_BODY_CONTINUATION", true),
          support::is_switched_on("XFA_TINY_POSITIONED_PAGE_COALESCE", true),
          support::is_switched_on("XFA_CONTINUATION_RUNTIME_INSTANTIATED_KEEP", true)};
}

Result<LayoutDom> LayoutEngine::layout(FormNodeId root) const {
  TRY_ASSIGN(auto result, layout_internal(tree_, root, {.switches = switches_}));
  return std::move(result.first);
}

Result<std::pair<LayoutDom, LayoutProfile>> LayoutEngine::layout_with_profile(
    FormNodeId root) const {
  return layout_internal(tree_, root, {.switches = switches_, .collect_profile = true});
}

}  // namespace xfa_layout_engine::layout
