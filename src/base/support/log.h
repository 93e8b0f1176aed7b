// Records of damage and unsupported content, for whoever debugs a file.
//
// Logging is off until a sink is installed, which the Python module never does. While it is off a
// record costs one load: its arguments are not even evaluated.
#pragma once

#include <fmt/core.h>

#include <atomic>
#include <string_view>

namespace support {

enum class LogLevel { Off, Error, Warn, Info, Debug, Trace };

// `target` is the source file that wrote the record. May be called from any thread.
using LogSink = void (*)(LogLevel level, std::string_view target, std::string_view message);

// Delivers the records up to `level` to `sink`.
void set_log_sink(LogSink sink, LogLevel level);

namespace detail {
inline std::atomic<LogLevel> log_level = LogLevel::Off;

[[gnu::cold]] void write_log(LogLevel level, const char* target, fmt::string_view format,
                             fmt::format_args arguments);

template <typename... Args>
[[gnu::cold]] void log(LogLevel level, const char* target, fmt::format_string<Args...> format,
                       Args&&... arguments) {
  write_log(level, target, format, fmt::make_format_args(arguments...));
}
}  // namespace detail

inline bool log_enabled(LogLevel level) {
  return level <= detail::log_level.load(std::memory_order_relaxed);
}

}  // namespace support

#define SUPPORT_LOG(level, ...)                                                       \
  do {                                                                                \
    if (::support::log_enabled(::support::LogLevel::level)) [[unlikely]]              \
      ::support::detail::log(::support::LogLevel::level, __FILE_NAME__, __VA_ARGS__); \
  } while (false)

#define LOG_ERROR(...) SUPPORT_LOG(Error, __VA_ARGS__)
#define LOG_WARN(...) SUPPORT_LOG(Warn, __VA_ARGS__)
#define LOG_INFO(...) SUPPORT_LOG(Info, __VA_ARGS__)
#define LOG_DEBUG(...) SUPPORT_LOG(Debug, __VA_ARGS__)
#define LOG_TRACE(...) SUPPORT_LOG(Trace, __VA_ARGS__)
