/*
 * Parses the paths that scripts write and looks them up in a form. A path is cut at each "..", the
 * pieces are parsed one after another into a single list of steps, and a property name at the end
 * is taken off that list. The lookup walks the steps depth first through the index, one step per
 * level of recursion. Its branches share one result, which holds the nodes and counts the visits,
 * so both limits apply to the search as a whole.
 */
#include "xfa/pdf-xfa/dynamic/som_path.h"

#include <string>

#include "base/support/unicode.h"

namespace pdf_xfa::dynamic {
namespace {

using namespace xfa_dom_resolver::som;
using Id = FormIndex::Id;
using Steps = std::span<const SomPath::Step>;

constexpr std::string_view kDescendants = "..";
// Each step is a frame of the search, and no form is as deep.
constexpr size_t kMaxSteps = 300;

bool is_named(const SomSegment& segment, std::string_view name) {
  return segment.selector.kind == SomSelector::Kind::Name && segment.selector.text == name;
}

bool read_head(std::string_view text, SomPath& path) {
  // The parser knows the current node as "$", so "this.presence" is passed on as "$.presence".
  const bool is_this = text == "this" || text.starts_with("this.");
  auto head = is_this ? parse_som("$" + std::string(text.substr(4))) : parse_som(text);
  if (!head) return false;

  std::span segments(head->segments);
  switch (head->root) {
    case SomRoot::Xfa:
      // The search starts at the form's root already, so xfa.form.form.box.zip keeps only the
      // steps form, box and zip.
      if (!segments.empty() && is_named(segments[0], "form") && segments[0].index == SomIndex{}) {
        segments = segments.subspan(1);
      }
      [[fallthrough]];
    case SomRoot::Form: path.start = SomPath::Start::Root; break;
    case SomRoot::CurrentContainer: path.start = SomPath::Start::Current; break;
    case SomRoot::Unqualified: path.start = SomPath::Start::Nearest; break;
    default: return false;
  }
  for (SomSegment& segment : segments) path.steps.push_back({std::move(segment)});
  return true;
}

// What follows one "..".
bool read_tail(std::string_view text, SomPath& path) {
  // The prefix turns the piece into a relative path for the parser. Only its first step descends:
  // in "a..b.c", b may lie at any depth below a, but c must be a child of b.
  auto tail = parse_som("$." + std::string(text));
  if (!tail || tail->segments.empty()) return false;
  const size_t first = path.steps.size();
  for (SomSegment& segment : tail->segments) path.steps.push_back({std::move(segment)});
  path.steps[first].descends = true;
  return true;
}

// At most one name is taken off, so "a.presence.rawValue" keeps a step named presence. A lone
// "presence" leaves no steps at all and so refers to the current node.
void split_property(SomPath& path) {
  static constexpr std::pair<std::string_view, SomProperty> kProperties[] = {
      {"rawValue", SomProperty::RawValue},
      {"formattedValue", SomProperty::RawValue},
      {"presence", SomProperty::Presence},
      {"somExpression", SomProperty::SomExpression}};
  for (const auto& [name, property] : kProperties) {
    if (path.steps.empty() || !is_named(path.steps.back().segment, name)) continue;
    path.property = property;
    path.steps.pop_back();
    return;
  }
}

// Depth first, so that a search for one match ends at the first.
class Search {
 public:
  Search(FormIndex& index, size_t max_matches, uint64_t max_visits)
      : index_(index), max_matches_(max_matches), max_visits_(max_visits) {}

  // The first step may name the starting node itself.
  void start_at(Id id, Steps steps) {
    // If the start itself matches, the first step is used up on it and the rest goes on below.
    // With an index other than 0 nothing is found then.
    if (steps.empty() || steps[0].descends || !index_.matches(id, steps[0].segment.selector)) {
      follow(id, steps);
    } else if (steps[0].segment.index.position == 0) {
      follow(id, steps.subspan(1));
    }
  }

  void start_near(Id id, Steps steps) {
    // If the first step matches in a scope but a later one does not, there is still no result and
    // the search widens to the parent. Each scope costs a visit, even one without a match.
    for (std::optional<Id> scope = id; scope && matches.nodes.empty();
         scope = index_.parent(*scope)) {
      ++matches.visited;
      follow_each(in_subtree(*scope, steps[0].segment), steps.subspan(1));
    }
  }

  PathMatches matches;

 private:
  static bool takes_all(const SomSegment& segment) {
    return segment.index.kind == SomIndex::Kind::All;
  }

  FormIndex::Nodes in_subtree(Id id, const SomSegment& segment) {
    return index_.subtree(
        id, segment.selector,
        takes_all(segment) ? std::nullopt : std::optional(segment.index.position));
  }

  FormIndex::Nodes step_from_node(Id id, const SomPath::Step& step) {
    const SomSegment& segment = step.segment;
    FormIndex::Nodes nodes =
        step.descends ? in_subtree(id, segment) : index_.children(id, segment.selector);
    // A subtree may begin with the node itself, but a step has to lead below it.
    if (!nodes.empty() && nodes.front() == id) nodes = nodes.subspan(1);
    if (takes_all(segment)) return nodes;
    // in_subtree has already applied the index of a descending step, so the first node left is the
    // one wanted.
    const size_t position = step.descends ? 0 : segment.index.position;
    return position < nodes.size() ? nodes.subspan(position, 1) : FormIndex::Nodes();
  }

  void follow(Id id, Steps steps) {
    ++matches.visited;
    if (steps.empty()) return matches.nodes.push_back(id);
    follow_each(step_from_node(id, steps[0]), steps.subspan(1));
  }

  void follow_each(FormIndex::Nodes nodes, Steps steps) {
    for (const Id id : nodes) {
      // Tested before each node, so that with max_matches of 1 every level returns after the first
      // hit.
      if (matches.nodes.size() >= max_matches_ || matches.visited > max_visits_) return;
      follow(id, steps);
    }
  }

  FormIndex& index_;
  size_t max_matches_;
  uint64_t max_visits_;
};

}  // namespace

std::optional<SomPath> parse_som_path(std::string_view text) {
  text = support::trim(text);
  SomPath path;
  size_t end = text.find(kDescendants);
  if (!read_head(text.substr(0, end), path)) return std::nullopt;
  while (end != std::string_view::npos) {
    text.remove_prefix(end + kDescendants.size());
    end = text.find(kDescendants);
    if (!read_tail(text.substr(0, end), path)) return std::nullopt;
  }
  if (path.steps.size() > kMaxSteps) return std::nullopt;
  split_property(path);
  return path;
}

PathMatches find_matches(FormIndex& index, const SomPath& path, Id current, size_t max_matches,
                         uint64_t max_visits) {
  Search search(index, max_matches, max_visits);
  // start_near reads the first step, so a path without steps must go to start_at.
  if (path.start == SomPath::Start::Nearest && !path.steps.empty()) {
    search.start_near(current, path.steps);
  } else {
    search.start_at(path.start == SomPath::Start::Root ? index.root() : current, path.steps);
  }
  return std::move(search.matches);
}

}  // namespace pdf_xfa::dynamic
