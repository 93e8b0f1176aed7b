/*
 * Writes trace lines about the layout to stderr. Two environment switches are read once, when the
 * tracer is made: one for summaries and one for following single steps. The step methods return at
 * once when theirs is off, before any text is formatted. break_check() also remembers what it
 * read, and the next page commit quotes it, so a check must be reported before the commit that it
 * explains.
 */
#include "xfa/xfa-layout-engine/layout/trace.h"

#include <cstdio>

#include "base/support/environment.h"

namespace xfa_layout_engine::layout {
namespace {

// Falls back from a non-empty XML id to the name and then to the number, so the result is never
// empty.
std::string trace_node_id(const Outline& outline, FormNodeId id) {
  if (const auto& xml_id = outline.meta(id).xml_id; xml_id && !xml_id->empty()) return *xml_id;
  const std::string& name = outline.node(id).name;
  return name.empty() ? std::to_string(id) : name;
}

std::string describe(std::optional<double> length) {
  return length ? fmt::format("{:.3f}", *length) : "-";
}

std::string describe(std::source_location where) {
  // Without a slash rfind() gives npos, and adding one wraps to 0, which keeps the whole path.
  const std::string_view path = where.file_name();
  return fmt::format("{}:{}", path.substr(path.rfind('/') + 1), where.line());
}

}  // namespace

void print_line(std::string line) {
  line += '\n';
  std::fwrite(line.data(), 1, line.size(), stderr);
}

std::string trace_path_segment(const Outline& outline, FormNodeId id) {
  return fmt::format("{}#{}", form::type_name(outline.node(id).node_type),
                     trace_node_id(outline, id));
}

Tracer::Tracer(const Outline& outline)
    : outline_(outline),
      summarises_(support::is_switched_on("XFA_OF_TRACE")),
      follows_steps_(support::is_switched_on("XFA_TRACE_DOC")) {}

void Tracer::trace_vertical_state(const TracePoint& point, TraceFormat format,
                                  fmt::format_args arguments) const {
  std::string label = "-";
  std::string_view type = "-";
  std::string_view name;
  // Without a node the label and the type stay dashes, and the empty name is replaced by the label
  // when printed.
  if (point.node) {
    label = trace_node_id(outline_, *point.node);
    type = form::type_name(outline_.node(*point.node).node_type);
    name = outline_.node(*point.node).name;
  }
  print_line(
      fmt::format("{} fn={} current_y={} remaining_space={} triggering_element_id={} node_type={} "
                  "node_name={} {}",
                  describe(format.where), point.function, describe(point.y), describe(point.space),
                  label, type, name.empty() ? label : name, fmt::vformat(format.text, arguments)));
}

void Tracer::break_check(const TracePoint& point, bool break_before, size_t placed_count,
                         size_t header_count, std::source_location where) {
  if (!follows_steps_) return;
  const std::string state = fmt::format("break_before={} placed_count={} header_node_count={}",
                                        break_before, placed_count, header_count);
  last_break_read_ = describe(where) + " " + state;
  step(point, {"break_before check {} event_type=read", where}, state);
}

void Tracer::trace_commit_page_boundary(size_t number, FormNodeId next, bool break_before,
                                        double used_height, double body_height) const {
  if (!follows_steps_) return;
  std::string path = trace_path_segment(outline_, next);
  // Climbs from the node to the root and puts each ancestor in front, so the path reads from the
  // root down.
  for (auto at = outline_.parent(next); at; at = outline_.parent(*at)) {
    path.insert(0, trace_path_segment(outline_, *at) + "/");
  }
  // The free space is what the page left unused: 620 used of 700 gives 80.
  step({"layout_internal", used_height, body_height - used_height, next},
       "event_type=page_commit COMMIT page_boundary page={} -> page={} break_before={} "
       "preceding_break_read=\"{}\" subform_path={}",
       number, number + 1, break_before, last_break_read_, path);
}

}  // namespace xfa_layout_engine::layout
