#include "edit/pdf-redact/scrub/private_copier.h"

#include "edit/pdf-redact/scrub/private_data.h"

namespace pdf_redact {
namespace {

using Index = ResourceGraph::Index;
using Node = ResourceGraph::Node;
using Role = ResourceGraph::Role;
using Predicate = bool (*)(const Node&);

// The nodes from which a goal can be reached by stepping onto passable nodes only.
std::vector<bool> leading_to(const std::vector<Node>& nodes, Predicate is_goal,
                             Predicate is_passable) {
  std::vector<std::vector<Index>> parents(nodes.size());
  std::vector<Index> pending;
  for (Index i = 0; i < nodes.size(); ++i) {
    for (const auto& edge : nodes[i].edges) parents[edge.target].push_back(i);
    if (is_goal(nodes[i])) pending.push_back(i);
  }
  std::vector<bool> leads(nodes.size());
  while (!pending.empty()) {
    const Index i = pending.back();
    pending.pop_back();
    if (leads[i]) continue;
    leads[i] = true;
    if (is_passable(nodes[i])) pending.insert(pending.end(), parents[i].begin(), parents[i].end());
  }
  return leads;
}

}  // namespace

PrivateCopier::PrivateCopier(Document& document, const ResourceGraph& graph, StubMaker& stubs)
    : document_(document),
      nodes_(graph.nodes()),
      stubs_(stubs),
      leads_to_content_(leading_to(
          // Where a form is redacted in place under a new name, the old one may lead to a stream
          // that other pages draw. It gets a copy, which the sweep can empty.
          nodes_, [](const Node& node) { return node.content.has_value() || node.has_variant; },
          [](const Node&) { return true; })),
      leads_to_map_(leading_to(
          nodes_, [](const Node& node) { return node.role == Role::Font; },
          [](const Node& node) { return node.is_on_way_to_fonts(); })) {}

Result<std::optional<ObjectId>> PrivateCopier::copy(std::optional<Index> node, Maps maps) {
  const auto id = node ? start_copy({*node, maps}) : std::nullopt;
  // In order of discovery, so that a refusal names the first font that deserves one.
  // NOLINTNEXTLINE(modernize-loop-convert): the list grows meanwhile.
  for (size_t i = 0; i < unfinished_.size(); ++i) TRY(finish_copy(unfinished_[i]));
  unfinished_.clear();
  return id;
}

// The copy still refers to the originals below it.
std::optional<ObjectId> PrivateCopier::start_copy(Copy copy) {
  auto& [index, maps] = copy;
  const Node& node = nodes_[index];
  if (!leads_to_map_[index] || !node.is_on_way_to_fonts()) maps = Maps::Keep;
  if (maps == Maps::Keep && !leads_to_content_[index]) return std::nullopt;

  const auto [known, is_new] = copies_.try_emplace(copy);
  if (is_new) {
    known->second =
        document_.add_object(node.content ? pdf_manip::content_editor::compressed_stream(
                                                *node.object.dict(), *node.content)
                                          : *node.object.object());
    unfinished_.push_back(copy);
  }
  return known->second;
}

Result<> PrivateCopier::finish_copy(Copy copy) {
  const auto [index, maps] = copy;
  const Node& node = nodes_[index];
  const Lookup made = document_.lookup(copies_.at(copy));
  if (node.content) drop_private_data(document_, made, Keeper::Stream);
  Dictionary& dict = document_.to_change(made);
  if (node.role == Role::Font) {
    TRY_ASSIGN(const auto map, stubs_.map_for(node.object, node.key));
    if (map) {
      dict.set("ToUnicode", *map);
    } else {
      dict.remove("ToUnicode");
    }
  }
  for (const auto& [key, target] : node.edges) {
    if (const auto id = start_copy({target, maps})) dict.set(key, *id);
  }
  return {};
}

std::unordered_set<ObjectId> PrivateCopier::superseded_streams(
    const std::unordered_set<ObjectId>& earlier) const {
  std::unordered_set<ObjectId> originals;
  for (const Node& node : nodes_) {
    if (node.content) originals.insert(*node.object.id());
  }
  std::unordered_set<ObjectId> streams = originals;
  for (const auto& [copy, id] : copies_) {
    const Node& node = nodes_[copy.first];
    if (!node.is_content()) continue;
    const ObjectId original = *node.object.id();
    const bool is_cleaned_for_all = node.content && !node.is_variant && !node.has_variant;
    if (earlier.contains(original) || (!is_cleaned_for_all && originals.contains(original))) {
      streams.insert(id);
    }
  }
  return streams;
}

}  // namespace pdf_redact
