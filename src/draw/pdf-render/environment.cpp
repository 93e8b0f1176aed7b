/*
 * Turns two environment variables into a worker thread count and a trace switch, with parsing kept
 * apart from reading so that text can be tried without touching the process.
 */
#include "draw/pdf-render/environment.h"

#include "base/support/ascii.h"
#include "base/support/checked.h"
#include "base/support/environment.h"
#include "base/support/number_text.h"
#include "base/support/parallel.h"

namespace pdf_render {

uint16_t parse_thread_count(std::optional<std::string_view> value) {
  // Unset, empty, malformed or out of range, such as 70000, falls back to the processor count,
  // while 0 parses and stays 0.
  return support::parse_integer<uint16_t>(value.value_or(""))
      .value_or(support::saturate_cast<uint16_t>(support::processor_count()));
}

bool parse_trace_flag(std::optional<std::string_view> value) {
  return value && (*value == "1" || support::equals_ignoring_ascii_case(*value, "true"));
}

uint16_t thread_count() {
  static const auto count = parse_thread_count(support::environment_variable("PDF_RENDER_THREADS"));
  return count;
}

bool is_tracing() {
  static const bool is_on = parse_trace_flag(support::environment_variable("PDF_RENDER_TRACE"));
  return is_on;
}

}  // namespace pdf_render
