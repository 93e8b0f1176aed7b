/*
 * Matches template nodes to data nodes, first by an explicit reference and, where that finds
 * nothing, by name; a field or exclusion group that gets no value by name then searches outward
 * through the data. Turns among nodes of one name are remembered, so each binding can change what
 * later ones get. Resolved references and value searches are cached by the blueprint's address and
 * a data node, so blueprints must stay in place while the binder is in use. Steps through the data
 * are charged to a work tally.
 */
#include "xfa/pdf-xfa/merger/binder.h"

#include <algorithm>

#include "base/support/unicode.h"

namespace pdf_xfa::merger {
namespace {

namespace som = xfa_dom_resolver::som;

constexpr uint64_t kWorkPerStep = 50;

bool selects_many(const som::SomSegment& segment) {
  return segment.index.kind == som::SomIndex::Kind::All ||
         segment.selector.kind == som::SomSelector::Kind::AllChildren;
}

bool takes_value(const Blueprint& blueprint) {
  return !blueprint.meta.bind_none &&
         (blueprint.node.is<form::Field>() || blueprint.meta.is_excl_group);
}

}  // namespace

Binder::Binder(const DataDom& data) : data_(data) {
  // Without a data root nothing else is set up, and the public methods return before they would
  // dereference it.
  if (!data.data_root()) return;
  const auto& top = data.nodes()[*data.data_root()].children;
  const auto group =
      std::ranges::find_if(top, [&](DataNodeId id) { return data.nodes()[id].is_group(); });
  if (group != top.end()) first_record_ = *group;
}

Binding Binder::bind(const Blueprint& blueprint, Scope scope) {
  const std::string_view name = blueprint.node.name;
  const auto root = data_.data_root();
  // A field that opts out of binding takes no turn, so the data node of its name stays free for
  // the next sibling.
  if (!root || (blueprint.meta.bind_none && blueprint.node.is<form::Field>())) {
    return {scope.context};
  }

  // A reference that finds a node settles the matter: if that node is a group, the value stays
  // empty and no search by name follows.
  if (const auto target = take_next(resolve_ref(blueprint, scope), scope)) {
    return {target, takes_value(blueprint) ? value_of(target) : std::nullopt};
  }
  if (name.empty()) return {scope.context};

  const auto own = take_by_name(name, scope);
  // With no context yet, a node named like the data root stands for the root itself. Its children
  // then bind directly below the root, even if the root has a child of that same name.
  const bool is_root = !scope.context && data_.nodes()[*root].name == name;
  Binding binding{own && !is_root ? own : scope.context.value_or(*root)};
  if (takes_value(blueprint)) {
    binding.value = value_of(own);
    if (!binding.value) binding.value = lookup_value_by_name(blueprint, scope);
  }
  return binding;
}

Binding Binder::bind_instance(const Blueprint& blueprint, Scope scope) {
  // With a record, the context is the record's first child of the blueprint's name, or else the
  // record itself. Without one, the instance borrows the surrounding context and gets a value only
  // through the search by name.
  const auto record = scope.instance->record;
  Binding binding{scope.context ? scope.context : data_.data_root()};
  if (record) {
    const Matches inner = data_.children_by_name(*record, blueprint.node.name);
    binding.context = inner.empty() ? *record : inner.front();
  }
  if (takes_value(blueprint) && binding.context) {
    if (record) binding.value = value_of(binding.context);
    if (!binding.value) {
      binding.value = lookup_value_by_name(blueprint, {binding.context, scope.instance});
    }
  }
  return binding;
}

std::span<const DataNodeId> Binder::records(const Blueprint& blueprint, Scope scope) {
  const auto root = data_.data_root();
  if (!root) return {};
  // Tests the reference's text, not its parsed form: one that does not parse yields no records
  // instead of falling back to the name. No turns are taken here.
  if (blueprint.meta.bind_ref) return resolve_ref(blueprint, scope);
  return data_.children_by_name(scope.context.value_or(*root), blueprint.node.name);
}

std::string_view Binder::record_name(const Blueprint& blueprint) {
  if (!blueprint.ref || blueprint.ref->segments.empty()) return blueprint.node.name;
  // The last step names the records: for a reference ending in "items.row[*]" that is "row".
  return blueprint.ref->segments.back().selector.text;
}

std::optional<form::Presence> Binder::presence(Scope scope) const {
  if (!scope.context) return std::nullopt;
  const Matches matches = data_.children_by_name(*scope.context, "presence");
  const OptionalText word = matches.empty() ? std::nullopt : value_of(matches.front());
  return word ? form::parse_presence(support::trim(*word)) : std::nullopt;
}

Binder::Matches Binder::resolve_ref(const Blueprint& blueprint, Scope scope) {
  if (!blueprint.ref) return {};
  const som::SomRoot root = blueprint.ref->root;
  const bool is_absolute = root == som::SomRoot::Data || root == som::SomRoot::Xfa;
  // Absolute references ignore the context and start at the data root, as does a node that has no
  // context.
  const DataNodeId start = scope.context && !is_absolute ? *scope.context : *data_.data_root();

  // "$record" is tried as the current context first, and then as the form's record.
  const Matches matches = resolve_from(blueprint, start);
  if (!matches.empty() || root != som::SomRoot::Record) return matches;
  return first_record_ ? resolve_from(blueprint, *first_record_) : Matches();
}

Binder::Matches Binder::resolve_from(const Blueprint& blueprint, DataNodeId start) {
  // The entry is created empty, so a failed resolution is remembered as no matches. Map nodes do
  // not move on insertion, which keeps the returned spans valid as the cache grows.
  const auto [entry, is_new] = resolved_.try_emplace({&blueprint, start});
  if (!is_new) return entry->second;

  som::SomExpression path = *blueprint.ref;
  // The caller has already chosen the start for "$record", so the path must be read relative to
  // it.
  if (path.root == som::SomRoot::Record) path.root = som::SomRoot::CurrentContainer;
  // A repeating container wants every match, so a final "row" is read as "row[*]". An index that
  // was written out is kept.
  if (blueprint.repeats && !path.segments.empty()) {
    som::SomIndex& index = path.segments.back().index;
    if (index.kind == som::SomIndex::Kind::None) index.kind = som::SomIndex::Kind::All;
  }
  if (auto matches = som::resolve_data_som(data_, path, start)) entry->second = *std::move(matches);

  work_.add(kWorkPerStep * (path.segments.size() + entry->second.size()));
  // A wildcard before the last step can fan out over the whole subtree, whatever the number of
  // matches. A start of 10 with a subtree end of 60 adds 50 nodes times 50, or 2500.
  if (path.segments.size() > 1 &&
      std::any_of(path.segments.begin(), path.segments.end() - 1, selects_many)) {
    work_.add(kWorkPerStep * (data_.subtree_end(start) - start));
  }
  return entry->second;
}

std::optional<DataNodeId> Binder::take_next(Matches matches, Scope scope) {
  if (matches.empty()) return std::nullopt;
  // An instance without a record only borrows its context, and must not use up what lies there.
  if (matches.size() == 1 || (scope.instance != nullptr && !scope.instance->record)) {
    return matches.front();
  }
  // With three matches, successive callers get the first, second and third, and from the fourth on
  // the first again. Lists that begin with the same node share one count.
  const size_t turn = taken_[matches.front()]++;
  return matches[turn < matches.size() ? turn : 0];
}

std::optional<DataNodeId> Binder::take_by_name(std::string_view name, Scope scope) {
  const bool borrows_context = scope.instance != nullptr && !scope.instance->record;
  // In a borrowed context, this name would find the records that belong to sibling instances.
  if (borrows_context && is_record_name(name, scope)) return std::nullopt;
  return take_next(data_.children_by_name(scope.context.value_or(*data_.data_root()), name), scope);
}

OptionalText Binder::value_of(std::optional<DataNodeId> id) const {
  if (!id || data_.nodes()[*id].is_group()) return std::nullopt;
  return data_.nodes()[*id].value;
}

// Upward from the context, and then downward from each enclosing record and from the root.
OptionalText Binder::lookup_value_by_name(const Blueprint& blueprint, Scope scope) {
  const std::string_view name = blueprint.node.name;
  // The context may itself be the value, as when a record is a plain value and not a group.
  if (const OptionalText own = value_of(scope.context);
      own && data_.nodes()[*scope.context].name == name) {
    return own;
  }
  // For the name of an enclosing record the climb is skipped, since it would pass the parent of
  // the records and return the first one's value for every row.
  if (!is_record_name(name, scope)) {
    for (auto level = scope.context; level; level = data_.nodes()[*level].parent) {
      work_.add(kWorkPerStep);
      const Matches matches = data_.children_by_name(*level, name);
      if (const OptionalText value = matches.empty() ? std::nullopt : value_of(matches.front())) {
        return value;
      }
    }
  }
  // Innermost record first, so that the nearest data win over those of an outer container.
  for (const Instance* instance = scope.instance; instance != nullptr; instance = instance->outer) {
    if (!instance->record) continue;
    if (const auto value = find_value_in_descendants(blueprint, *instance->record, scope)) {
      return value;
    }
  }
  return find_value_in_descendants(blueprint, *data_.data_root(), scope);
}

// Does not enter the records of the repeated containers that `scope` lies in.
OptionalText Binder::find_value_in_descendants(const Blueprint& blueprint, DataNodeId group,
                                               Scope scope) {
  work_.add(kWorkPerStep);
  const Matches candidates = data_.descendants_by_name(group, blueprint.node.name);
  if (candidates.empty()) return std::nullopt;
  // The empty entry made here stands as the answer if the search below finds nothing, and spares
  // later rows the same walk.
  const auto [entry, is_new] = searched_.try_emplace({&blueprint, group});
  if (!is_new) return entry->second;

  // Climbs from the candidate, itself included, towards the group. The parent is there to follow
  // because candidates are descendants of the group.
  const auto lies_in_record = [&](DataNodeId id) {
    while (id != group && !is_record_name(data_.nodes()[id].name, scope)) {
      id = *data_.nodes()[id].parent;
    }
    return id != group;
  };
  for (const DataNodeId candidate : candidates) {
    work_.add(kWorkPerStep);
    const OptionalText value = value_of(candidate);
    if (value && !lies_in_record(candidate)) return entry->second = value;
  }
  return std::nullopt;
}

bool Binder::is_record_name(std::string_view name, Scope scope) {
  for (const Instance* instance = scope.instance; instance != nullptr; instance = instance->outer) {
    work_.add(kWorkPerStep);
    if (instance->record_name == name) return true;
  }
  return false;
}

}  // namespace pdf_xfa::merger
