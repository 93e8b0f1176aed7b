// The two settings that come from the environment.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace pdf_render {

// What a value of PDF_RENDER_THREADS, or of PDF_RENDER_TRACE, means.
uint16_t parse_thread_count(std::optional<std::string_view> value);
bool parse_trace_flag(std::optional<std::string_view> value);

// The same for this process, read on first use.
uint16_t thread_count();
bool is_tracing();

}  // namespace pdf_render
