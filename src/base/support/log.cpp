/*
 * Formats log records and hands them to one process-wide sink.
 */
#include "base/support/log.h"

#include <string>

namespace support {
namespace {

std::atomic<LogSink> log_sink = nullptr;

}  // namespace

void set_log_sink(LogSink sink, LogLevel level) {
  log_sink = sink;
  detail::log_level = sink != nullptr ? level : LogLevel::Off;
}

void detail::write_log(LogLevel level, const char* target, fmt::string_view format,
                       fmt::format_args arguments) {
  // Loaded once, so that a sink cleared meanwhile by another thread is not called as null.
  if (const LogSink sink = log_sink) sink(level, target, fmt::vformat(format, arguments));
}

}  // namespace support
