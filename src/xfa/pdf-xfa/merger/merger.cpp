/*
 * Turns a template and its data into a form tree in two passes: the XML is read into a blueprint,
 * then FormMerger walks that blueprint recursively, asking the binder for data at each step. A
 * scope carries the data context and the innermost repeated instance down the recursion, while
 * finished node ids come back up through the siblings vector. A node is charged against the limits
 * before its children are visited and is added to the tree after them. The helpers rely on that
 * order, since they find the new node at the end of the tree.
 */
#include "xfa/pdf-xfa/merger/merger.h"

#include <fmt/core.h>

#include <algorithm>
#include <cstdio>

#include "base/support/ascii.h"
#include "base/support/environment.h"
#include "base/support/log.h"
#include "base/support/unicode.h"
#include "base/support/work.h"
#include "xfa/pdf-xfa/merger/binder.h"
#include "xfa/pdf-xfa/merger/blueprint.h"
#include "xfa/pdf-xfa/merger/exclusion_group.h"
#include "xfa/pdf-xfa/merger/node_count.h"
#include "xfa/pdf-xfa/merger/read/variables.h"

namespace pdf_xfa::merger {
namespace {

using form::FormNodeId;

// Without records the initial count applies, not the minimum. Otherwise the record count is held
// between min and max, and an open max puts no cap on it.
size_t count_instances(const form::Occur& occur, size_t records) {
  if (records == 0) return occur.initial;
  // std::clamp needs its upper bound to be no less than the lower one, so min wins over a smaller
  // max: min 3, max 2 and 5 records give 3.
  const size_t upper = std::max<size_t>(occur.max ? *occur.max : records, occur.min);
  return std::clamp<size_t>(records, occur.min, upper);
}

[[gnu::noinline]] void trace_expansion(const Blueprint& blueprint, size_t records, size_t count) {
  if (!support::is_switched_on("XFA_IE_TRACE")) return;
  const form::Occur& occur = blueprint.node.occur;
  const std::string line = fmt::format(
      "XFA_IE_TRACE expand name={} bind={} data_count={} occur(min={},max={},initial={}) -> "
      "count={}\n",
      support::debug_quoted(blueprint.node.name), blueprint.meta.bind_ref ? "ref" : "byname",
      records, occur.min, occur.max ? fmt::format("Some({})", *occur.max) : "None", occur.initial,
      count);
  std::fputs(line.c_str(), stderr);
}

// Copies blueprints into a tree, children before their parent.
class FormMerger {
 public:
  FormMerger(const DataDom& data, form::FormTree& tree) : binder_(data), tree_(tree) {}

  // Appends the nodes that `blueprint` becomes to `siblings`.
  Result<> merge(const Blueprint& blueprint, Scope scope, std::vector<FormNodeId>& siblings) {
    // Both branches append at least one node, so siblings[first] exists below. Nodes that were
    // already in the vector belong to earlier blueprints and stay untouched.
    const size_t first = siblings.size();
    TRY(blueprint.repeats ? expand(blueprint, scope, siblings)
                          : merge_single(blueprint, scope, siblings));

    tree_.metas[siblings[first]].break_before_content_area |= blueprint.follows_content_area_break;
    for (size_t i = first; i < siblings.size(); ++i) {
      // With three instances, the first gets the break that precedes the blueprint, and the second
      // and third get the trailing break of the instance before them.
      break_before(siblings[i], i == first ? blueprint.preceding_break : blueprint.trailing_break);
    }
    return {};
  }

 private:
  Result<> merge_single(const Blueprint& blueprint, Scope scope,
                        std::vector<FormNodeId>& siblings) {
    // Other kinds of node take no data of their own and pass the surrounding context on to their
    // children.
    const Binding binding = blueprint.node.is<form::Field, form::Subform>()
                                ? binder_.bind(blueprint, scope)
                                : Binding{scope.context};
    TRY(build(blueprint, binding, scope.instance));
    // Taken only after build, which adds nodes and may move the vector, and which leaves this node
    // last.
    form::FormNodeMeta& meta = tree_.metas.back();
    meta.data_context = scope.context;
    // A presence given by the data overrides the template's, which stays when the data gives none.
    meta.presence = binder_.presence(scope).value_or(meta.presence);
    siblings.push_back(tree_.nodes.size() - 1);
    return {};
  }

  Result<> expand(const Blueprint& blueprint, Scope scope, std::vector<FormNodeId>& siblings) {
    const auto records = binder_.records(blueprint, scope);
    const size_t count = count_instances(blueprint.node.occur, records.size());
    trace_expansion(blueprint, records.size(), count);

    // Without any instance a hidden one stands in, so that paths through it still resolve.
    for (size_t i = 0; i < std::max<size_t>(count, 1); ++i) {
      // The children receive a pointer to this local, so it must live until build returns. It
      // links to the enclosing instance, which lets lookups climb outwards.
      Instance instance{Binder::record_name(blueprint), std::nullopt, scope.instance};
      // Instances beyond the records, such as the fourth of min 4 with 3 records, keep an empty
      // record.
      if (i < records.size()) instance.record = records[i];
      TRY(build(blueprint, binder_.bind_instance(blueprint, {scope.context, &instance}),
                &instance));

      tree_.nodes.back().occur = {};  // or the layout would repeat it again
      form::FormNodeMeta& meta = tree_.metas.back();
      meta.data_context = instance.record;
      meta.zero_instance_placeholder = count == 0;
      if (count == 0) meta.presence = form::Presence::Hidden;
      siblings.push_back(tree_.nodes.size() - 1);
    }
    return {};
  }

  // Leaves the new node last in the tree.
  Result<> build(const Blueprint& blueprint, const Binding& binding, const Instance* instance) {
    // Charging before the descent stops a template that multiplies its nodes before the children
    // are built.
    TRY(charge(blueprint, binding));
    std::vector<FormNodeId> children;
    for (const Blueprint& child : blueprint.children) {
      TRY(merge(child, {binding.context, instance}, children));
    }
    add_node(blueprint, binding.value, std::move(children));
    return {};
  }

  // These are out of line to keep the frames of the recursion small.

  [[gnu::noinline]] Result<> charge(const Blueprint& blueprint, const Binding& binding) {
    // Counts the bytes that this copy will take. Running out of this budget throws, whereas too
    // many nodes return an error.
    support::spend_memory(blueprint.copied_bytes + binding.value.value_or("").size());
    return nodes_.add();
  }

  [[gnu::noinline]] void add_node(const Blueprint& blueprint, OptionalText value,
                                  std::vector<FormNodeId> children) {
    form::FormNode& node = tree_.nodes[tree_.add_node_with_meta(blueprint.node, blueprint.meta)];
    node.children = std::move(children);
    if (!value) return;
    // A field takes the value itself. Any other node hands it to its children, which are already
    // in the tree and switch on or off by it.
    if (auto* field = node.as<form::Field>()) {
      field->value = *value;
    } else {
      apply_exclusive_choice_value(tree_, node.children, *value);
    }
  }

  [[gnu::noinline]] void break_before(FormNodeId id, const std::optional<PageBreak>& page_break) {
    if (!page_break) return;
    form::FormNodeMeta& meta = tree_.metas[id];
    meta.break_before_page = true;
    // A target that the node already has wins over the one passed on from a neighbour.
    if (meta.break_target || !page_break->target) return;
    support::spend_memory(page_break->target->size());
    meta.break_target = page_break->target;
  }

  // One binder serves the whole merge, so that namesakes can take their data in turn. Visiting the
  // blueprints in another order would hand out other values.
  Binder binder_;
  form::FormTree& tree_;
  NodeCount nodes_;
};

}  // namespace

Result<MergedForm> merge(std::string_view template_xml, const DataDom& data,
                         const EmbeddedImages& embedded_images) {
  // Both modes merge alike.
  LOG_DEBUG("XFA merge: mode={}, {} data nodes",
            support::contains(template_xml, "matchTemplate") ? "MatchTemplate" : "ConsumeData",
            data.nodes().size());

  const auto document = xml::Document::parse(template_xml);
  if (!document) {
    return fail(XfaError::Kind::ParseFailed,
                "template XML parse error: " + document.error().detail);
  }
  const Element top = document->root();
  // The template may be the root or a child of a wrapper such as "xdp". If neither holds, the
  // element is empty and the next line fails.
  const Element element = top.tag() == "template" ? top : top["template"];
  if (!element) return fail(XfaError::Kind::PacketNotFound, "no <template> element found");
  TRY_ASSIGN(const Blueprint blueprint, read_blueprint(element, embedded_images));

  // Nodes are large, and moving them as the tree grows would take longer than all the rest.
  const size_t expected = std::min(kMaxNodes, element->subtree().size() + 4 * data.nodes().size());
  MergedForm form;
  form.tree.nodes.reserve(expected);
  form.tree.metas.reserve(expected);
  collect_variables(element["subform"], form.tree);
  std::vector<FormNodeId> roots;
  TRY(FormMerger(data, form.tree).merge(blueprint, {}, roots));
  form.root = roots.front();
  return form;
}

}  // namespace pdf_xfa::merger
