#include "edit/pdf-redact/plan/unshown_streams.h"

#include <algorithm>
#include <map>

#include "edit/pdf-redact/plan/occurrences.h"

namespace pdf_redact {
namespace {

// What scans take out of streams that others run through too: a match can begin before such a
// stream, so each finds its own. Fonts can come from outside as well, and with them the lengths of
// codes, so this goes by bytes.
class RemovedBytes {
 public:
  // Adds to the choice what was chosen before in the same operations.
  void join(const Scan& scan, Choice& chosen) {
    for (const auto& show : scan.shows) {
      auto& removed = by_operation_[{scan.containers[show.container].id, show.op_index}];
      size_t end = 0;
      for (uint32_t i = show.first_glyph; i < show.first_glyph + show.glyph_count; ++i) {
        const size_t start = end;
        end += scan.glyphs[i].code->length;
        removed.resize(std::max(removed.size(), end));
        const auto first = removed.begin() + static_cast<ptrdiff_t>(start);
        const auto last = removed.begin() + static_cast<ptrdiff_t>(end);
        if (std::find(first, last, true) != last) chosen[i] = true;
        if (chosen[i]) std::fill(first, last, true);
      }
    }
  }

 private:
  std::map<std::pair<ObjectId, uint32_t>, std::vector<bool>> by_operation_;
};

// The streams that pages name, or annotations which do not lose all text.
std::unordered_set<ObjectId> streams_in_use(const Plan& plan) {
  std::vector<ResourceGraph::Index> pending;
  for (const PagePlan& page : plan.pages) {
    if (page.resources) pending.push_back(*page.resources);
    for (const AnnotationPlan& annotation : page.annotations) {
      if (annotation.appearances && !annotation.loses_text) {
        pending.push_back(*annotation.appearances);
      }
    }
  }
  std::unordered_set<ObjectId> streams;
  const auto& nodes = plan.graph.nodes();
  std::vector<bool> visited(nodes.size());
  while (!pending.empty()) {
    const auto index = pending.back();
    pending.pop_back();
    if (visited[index]) continue;
    visited[index] = true;
    if (nodes[index].is_content()) streams.insert(*nodes[index].object.id());
    for (const auto& edge : nodes[index].edges) pending.push_back(edge.target);
  }
  return streams;
}

}  // namespace

void UnshownStreams::note_shown(const Scan& scan) {
  for (const auto& container : scan.containers) shown_.insert(container.id);
}

void UnshownStreams::empty_appearances(const Lookup& annotation, bool with_matches) {
  for (const ObjectId stream : pdf_manip::appearance_streams(annotation)) {
    to_empty_[stream] |= with_matches;
  }
}

// Appearances are read here even if they are shown, since the same stream can serve other states.
Result<> UnshownStreams::remove_matches() {
  const auto& nodes = plan_.graph.nodes();
  const auto in_use = streams_in_use(plan_);
  RemovedBytes removed;
  for (const auto& node : nodes) {
    if (!node.is_content() || node.is_variant) continue;
    const ObjectId id = *node.object.id();
    const bool is_shown = shown_.contains(id);
    if (is_shown && node.role == ResourceGraph::Role::Form) continue;

    TRY_ASSIGN(const Scan scan, extractor_.scan_stream(node.page, id, node.owner));
    if (!matcher_) continue;
    TRY_ASSIGN(Occurrences found, find_occurrences(*matcher_, extractor_, node.page, scan));
    const auto has_any = [&] { return std::ranges::count(found.glyphs, true) > 0; };
    const auto to_empty = to_empty_.find(id);
    if (to_empty != to_empty_.end() && (to_empty->second || !has_any())) {
      for (size_t i = 0; i < scan.glyphs.size(); ++i) {
        const auto& container = scan.containers[scan.show_of(scan.glyphs[i]).container];
        if (!in_use.contains(container.id)) found.glyphs[i] = true;
      }
    }
    if (!has_any()) continue;

    removed.join(scan, found.glyphs);
    const auto editor_of = [&](uint32_t container) -> ContentEditor& {
      const auto& edited = scan.containers[container];
      return editors_.try_emplace(edited.id, edited.content).first->second;
    };
    Losses losses;
    remove_text(scan, found.glyphs, editor_of, losses);
    remove_descriptions(document_, node.page, scan, losses, matcher_, editor_of,
                        plan_.descriptions);
    if (with_match_.insert(id).second && !is_shown) plan_.text_ops_removed += losses.size();
  }

  for (size_t i = 0; i < nodes.size(); ++i) {
    if (!nodes[i].is_content() || nodes[i].is_variant) continue;
    const auto editor = editors_.find(*nodes[i].object.id());
    if (editor != editors_.end()) {
      plan_.graph.set_content(i, editor->second.encode_without_comments());
    }
  }
  return {};
}

}  // namespace pdf_redact
