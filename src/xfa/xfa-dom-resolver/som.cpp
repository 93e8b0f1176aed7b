/*
 * Parses a path into a root and a list of segments, then walks the data DOM with it. The take_
 * functions each cut their part off the front of one shared view, so they must run in the order
 * root, selector, index. Resolution starts from a single node and replaces the current set of
 * nodes by their matching children, once for each segment. The describe functions only serve error
 * messages.
 */
#include "xfa/xfa-dom-resolver/som.h"

#include <fmt/core.h>

#include <utility>

#include "base/support/enum_table.h"
#include "base/support/number_text.h"
#include "base/support/unicode.h"

namespace xfa_dom_resolver::som {
namespace {

using data_dom::DataDom;
using data_dom::DataNodeId;

XfaDomError parse_error(std::string detail, size_t position = 0) {
  return {XfaDomError::Kind::SomParse, std::move(detail), position};
}

XfaDomError resolution_error(std::string detail) {
  return {XfaDomError::Kind::SomResolution, std::move(detail)};
}

// On a mismatch `text` stays as it was, so callers can try one prefix after another.
bool skip(std::string_view& text, std::string_view prefix) {
  if (!text.starts_with(prefix)) return false;
  text.remove_prefix(prefix.size());
  return true;
}

SomRoot take_root(std::string_view& text) {
  static constexpr std::pair<std::string_view, SomRoot> kShortcuts[] = {
      {"$data", SomRoot::Data},     {"$template", SomRoot::Template}, {"$form", SomRoot::Form},
      {"$record", SomRoot::Record}, {"$xfa", SomRoot::Xfa},
  };
  for (const auto& [shortcut, root] : kShortcuts) {
    if (skip(text, shortcut)) {
      skip(text, ".");
      return root;
    }
  }
  // A lone "$" is the container, and so is "$" before a dot; "$x" stays whole and becomes a name.
  // In the same way "xfactor" doesn't lose its first letters to the "xfa" root below.
  if (skip(text, text == "$" ? "$" : "$.")) return SomRoot::CurrentContainer;
  if (skip(text, text == "xfa" ? "xfa" : "xfa.")) return SomRoot::Xfa;
  return SomRoot::Unqualified;
}

Result<SomSelector> take_selector(std::string_view& text) {
  if (skip(text, "*")) return SomSelector{SomSelector::Kind::AllChildren, {}};
  const bool is_class = skip(text, "#");
  // Only "[" and "." end a name, so blanks and other signs within it belong to it. Without either,
  // the rest of the text is the name.
  const std::string_view name = text.substr(0, text.find_first_of("[."));
  if (name.empty()) {
    return fail(is_class ? parse_error("expected class name after '#'", 1)
                         : parse_error("expected name"));
  }
  text.remove_prefix(name.size());
  return SomSelector{is_class ? SomSelector::Kind::Class : SomSelector::Kind::Name,
                     std::string(name)};
}

Result<SomIndex> take_index(std::string_view& text) {
  // The default has kind None and position 0, which select_children reads as the first match.
  if (!skip(text, "[")) return SomIndex{};
  if (skip(text, "*]")) return SomIndex{SomIndex::Kind::All};
  // Without this check "[*1]" would be reported as an invalid index.
  if (text.starts_with('*')) return fail(parse_error("expected ']' after '[*'"));

  const size_t end = text.find(']');
  if (end == std::string_view::npos) return fail(parse_error("expected ']'"));
  const std::string_view digits = text.substr(0, end);
  // "+1" is read as 1, while "-1" is an error, since positions count from 0.
  const auto position = support::parse_integer<size_t>(digits);
  if (!position) return fail(parse_error(fmt::format("invalid index: '{}'", digits)));
  text.remove_prefix(end + 1);
  return SomIndex{SomIndex::Kind::Specific, *position};
}

std::string_view root_name(SomRoot root) {
  using enum SomRoot;
  static constexpr support::EnumTable<SomRoot, std::string_view> kNames = {
      {{Xfa, "Xfa"},
       {Data, "Data"},
       {Template, "Template"},
       {Form, "Form"},
       {Record, "Record"},
       {CurrentContainer, "CurrentContainer"},
       {Unqualified, "Unqualified"}}};
  return kNames[root];
}

std::string describe(const SomSelector& selector) {
  if (selector.kind == SomSelector::Kind::AllChildren) return "AllChildren";
  return fmt::format("{}({})", selector.kind == SomSelector::Kind::Name ? "Name" : "Class",
                     support::debug_quoted(selector.text));
}

std::string describe(SomIndex index) {
  if (index.kind == SomIndex::Kind::Specific) return fmt::format("Specific({})", index.position);
  return index.kind == SomIndex::Kind::All ? "All" : "None";
}

std::string describe(const SomExpression& expression) {
  std::string segments;
  for (const auto& [selector, index] : expression.segments) {
    segments += fmt::format("{}SomSegment {{ selector: {}, index: {} }}",
                            segments.empty() ? "" : ", ", describe(selector), describe(index));
  }
  return fmt::format("SomExpression {{ root: {}, segments: [{}] }}", root_name(expression.root),
                     segments);
}

Result<DataNodeId> start_node(const DataDom& dom, const SomExpression& expression,
                              std::optional<DataNodeId> context) {
  switch (expression.root) {
    case SomRoot::Xfa:
    case SomRoot::Data:
      // Both roots ignore the context. A DOM without data has no root, and the message then shows
      // the whole parsed expression.
      if (const auto root = dom.data_root()) return *root;
      return fail(resolution_error(describe(expression)));
    case SomRoot::CurrentContainer:
    case SomRoot::Unqualified:
      // The container itself is the start, so the first segment names one of its children, not the
      // container.
      if (context) return *context;
      return fail(resolution_error("no current container for relative SOM expression"));
    // Template, Form and Record parse well but have no counterpart in the data.
    default:
      return fail(resolution_error(
          fmt::format("unsupported root type {} for Data DOM", root_name(expression.root))));
  }
}

void select_children(const DataDom& dom, DataNodeId parent, const SomSegment& segment,
                     std::vector<DataNodeId>& matches) {
  // A context id comes from the caller unchecked; one outside the DOM matches nothing, and the
  // indexing below relies on this.
  if (parent >= dom.nodes().size()) return;
  const auto& [selector, index] = segment;
  // For a class selector these are all the children, attributes included, and its index counts
  // over them: with children id, item, item, note, "#anything[3]" is the note.
  const std::span<const DataNodeId> children = selector.kind == SomSelector::Kind::Name
                                                   ? dom.children_by_name(parent, selector.text)
                                                   : std::span(dom.nodes()[parent].children);
  // "*" takes every child whatever its index, so "*[0]" equals "*".
  if (selector.kind == SomSelector::Kind::AllChildren || index.kind == SomIndex::Kind::All) {
    matches.insert(matches.end(), children.begin(), children.end());
  } else if (index.position < children.size()) {
    // Positions count among the matches under this one parent: "item[*].price" gives the first
    // price of each item. A position past the end adds nothing.
    matches.push_back(children[index.position]);
  }
}

}  // namespace

Result<SomExpression> parse_som(std::string_view text) {
  text = support::trim(text);
  if (text.empty()) return fail(parse_error("empty SOM expression"));

  SomExpression expression;
  expression.root = take_root(text);
  // Each pass uses up at least one character or fails, since an empty name is an error, so the
  // loop ends. The dot after a segment is optional: "item[1]price" has two segments, and a final
  // dot is dropped.
  while (!text.empty()) {
    SomSegment& segment = expression.segments.emplace_back();
    TRY_ASSIGN(segment.selector, take_selector(text));
    TRY_ASSIGN(segment.index, take_index(text));
    skip(text, ".");
  }
  return expression;
}

Result<std::vector<DataNodeId>> resolve_data_som(const DataDom& dom,
                                                 const SomExpression& expression,
                                                 std::optional<DataNodeId> context) {
  TRY_ASSIGN(const DataNodeId start, start_node(dom, expression, context));
  // Without segments the start node is the result, as for "$data".
  std::vector<DataNodeId> current = {start};
  for (const SomSegment& segment : expression.segments) {
    // All current nodes lie at the same depth and each child has one parent, so the matches stay
    // in document order and without duplicates, with no sorting.
    std::vector<DataNodeId> next;
    for (const DataNodeId id : current) select_children(dom, id, segment, next);
    current = std::move(next);
  }
  return current;
}

Result<std::vector<DataNodeId>> resolve_data_path(const DataDom& dom, std::string_view path,
                                                  std::optional<DataNodeId> context) {
  TRY_ASSIGN(const SomExpression expression, parse_som(path));
  return resolve_data_som(dom, expression, context);
}

}  // namespace xfa_dom_resolver::som
