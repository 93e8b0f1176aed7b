#include "edit/pdf-redact/plan/resource_graph.h"

#include "edit/pdf-manip/scan/content_categories.h"
#include "edit/pdf-redact/stubs.h"

namespace pdf_redact {
namespace {

using Role = ResourceGraph::Role;
using pdf_manip::text_run::kContentCategories;

struct Way {
  Role from;
  Role to;
  std::string_view key;  // empty for every entry
};

// The ways into and out of the categories of content are added below.
constexpr Way kWays[] = {
    {Role::Resources, Role::Fonts, "Font"},
    {Role::Fonts, Role::Font, ""},
    {Role::XObjects, Role::Form, ""},
    {Role::Form, Role::Resources, "Resources"},
    {Role::Entries, Role::Drawing, ""},
    {Role::Entries, Role::Inner, ""},
    {Role::Appearances, Role::Drawing, ""},
    {Role::Appearances, Role::AppearanceStates, ""},
    {Role::AppearanceStates, Role::Drawing, ""},
    {Role::Drawing, Role::Resources, "Resources"},
};

bool can_be(const Lookup& object, Role role) {
  switch (role) {
    case Role::Font: return object["ToUnicode"] && !is_stub(object["ToUnicode"]);
    case Role::Form: return object.id() && pdf_manip::text_run::is_form(object);
    case Role::Drawing: return object.id() && object.stream();
    case Role::Inner:
    case Role::AppearanceStates: return !object.stream();
    default: return true;
  }
}

}  // namespace

std::optional<ResourceGraph::Index> ResourceGraph::add(const Lookup& object, Role role,
                                                       const Page& page) {
  size_t next = nodes_.size();
  const auto root = node_for({.object = object, .role = role, .page = page});
  for (; next < nodes_.size(); ++next) {
    const Node from = nodes_[next];
    const auto owner = from.is_content() ? from.object.id() : from.owner;
    const auto follow = [&](std::string_view key, Role to) {
      const auto target = node_for(
          {.object = from.object[key], .role = to, .key = Name(key), .page = page, .owner = owner});
      if (target) link(next, key, *target);
    };
    for (const Way& way : kWays) {
      if (way.from != from.role) continue;
      if (!way.key.empty()) {
        follow(way.key, way.to);
        continue;
      }
      for (const auto& entry : *from.object.dict()) follow(entry.key, way.to);
    }
    for (const auto& category : kContentCategories) {
      if (from.role == Role::Resources) {
        follow(category.name, category.name == "XObject" ? Role::XObjects : Role::Entries);
      }
      if (from.role != Role::Inner || category.is_direct()) continue;
      for (const std::string_view key : category.path) {
        follow(key, Role::Inner);
        follow(key, Role::Drawing);
      }
    }
  }
  return root;
}

std::optional<ResourceGraph::Index> ResourceGraph::node_for(Node node) {
  if (!node.object.dict()) return std::nullopt;
  const auto [known, is_new] = known_.try_emplace({node.object.dict(), node.role});
  if (is_new && can_be(node.object, node.role)) {
    known->second = nodes_.size();
    nodes_.push_back(std::move(node));
  }
  return known->second;
}

ResourceGraph::Index ResourceGraph::add_variant(Index original, ByteVector content) {
  const auto [known, is_new] =
      variants_.try_emplace({original, std::string(support::as_text(content))}, nodes_.size());
  if (is_new) {
    Node variant = nodes_[original];
    variant.content = std::move(content);
    variant.is_variant = true;
    nodes_.push_back(std::move(variant));
    nodes_[original].has_variant = true;
  }
  return known->second;
}

ResourceGraph::Index ResourceGraph::add_variant(Index original, std::string_view key,
                                                Index target) {
  const std::string change = std::string(key) + ' ' + std::to_string(target);
  const auto [known, is_new] = variants_.try_emplace({original, change}, nodes_.size());
  if (is_new) {
    nodes_.push_back(Node(nodes_[original]));
    for (Edge& edge : nodes_.back().edges) {
      if (edge.key == key) edge.target = target;
    }
  }
  return known->second;
}

void ResourceGraph::link(Index from, std::string_view key, Index target) {
  nodes_[from].edges.push_back({Name(key), target});
}

}  // namespace pdf_redact
