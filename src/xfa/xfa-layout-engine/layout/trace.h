// Diagnostic lines on standard error. They never change a layout.
#pragma once

#include <fmt/core.h>

#include <optional>
#include <source_location>
#include <string>
#include <string_view>

#include "xfa/xfa-layout-engine/layout/outline.h"

namespace xfa_layout_engine::layout {

// Writes a line in one call.
void print_line(std::string line);

// "subform#address": the node's type, and its id, name or number.
std::string trace_path_segment(const Outline& outline, FormNodeId id);

// The state of the layout at an event.
struct TracePoint {
  std::string_view function;
  std::optional<double> y = {};
  std::optional<double> space = {};
  std::optional<FormNodeId> node = {};
};

// A format string that knows where it was written.
struct TraceFormat {
  TraceFormat(const char* text, std::source_location where = std::source_location::current())
      : text(text), where(where) {}

  const char* text;
  std::source_location where;
};

// Reads its switches once, and formats nothing while they are off.
class Tracer {
 public:
  explicit Tracer(const Outline& outline);

  // XFA_OF_TRACE: the decisions of the page loop.
  bool summarises() const { return summarises_; }
  template <typename... Args>
  void summary(fmt::format_string<const Args&...> format, const Args&... arguments) const {
    if (summarises_) print_line("XFA_OF_TRACE " + fmt::format(format, arguments...));
  }

  // XFA_TRACE_DOC: every vertical step.
  bool follows_steps() const { return follows_steps_; }
  template <typename... Args>
  void step(const TracePoint& point, TraceFormat format, const Args&... arguments) const {
    if (follows_steps_) trace_vertical_state(point, format, fmt::make_format_args(arguments...));
  }

  void break_check(const TracePoint& point, bool break_before, size_t placed_count,
                   size_t header_count,
                   std::source_location where = std::source_location::current());
  // After page `number`, counting from 1, which `next` no longer fitted.
  void trace_commit_page_boundary(size_t number, FormNodeId next, bool break_before,
                                  double used_height, double body_height) const;

 private:
  void trace_vertical_state(const TracePoint& point, TraceFormat format,
                            fmt::format_args arguments) const;

  const Outline& outline_;
  bool summarises_;
  bool follows_steps_;
  std::string last_break_read_ = "none";
};

}  // namespace xfa_layout_engine::layout
