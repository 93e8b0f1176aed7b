// A record of the damage that reading has tolerated. It never changes what a reader does.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace pdf_syntax::leniency {

// The texts lie in static storage.
struct LeniencyEvent {
  std::string_view code;
  std::string_view message;
  uint8_t severity = 1;  // 0 to 2, in increasing gravity
};

inline constexpr LeniencyEvent INDIRECT_CYCLE{
    "INDIRECT_CYCLE",
    "A cycle was detected in indirect object references; resolution was stopped."};
inline constexpr LeniencyEvent INDIRECT_DEPTH_EXCEEDED{
    "INDIRECT_DEPTH_EXCEEDED",
    "Indirect object resolution depth exceeded 512; resolution was stopped."};
inline constexpr LeniencyEvent STREAM_PARSE_FALLBACK{
    "STREAM_PARSE_FALLBACK",
    "Normal stream parsing failed; a manual fallback parser was used instead."};
inline constexpr LeniencyEvent FLATE_BAD_BLOCK{
    "FLATE_BAD_BLOCK",
    "A bad block header was encountered in a flate stream; the block was skipped."};
inline constexpr LeniencyEvent FLATE_BROKEN_FALLBACK{
    "FLATE_BROKEN_FALLBACK",
    "A flate stream was broken; the built-in fallback decoder was used. Output may be truncated or "
    "differ from the original."};
inline constexpr LeniencyEvent LZW_PREMATURE_EOF{
    "LZW_PREMATURE_EOF", "Premature EOF in an LZW stream; the end-of-data code was absent."};
inline constexpr LeniencyEvent LZW_INVALID_CODE{
    "LZW_INVALID_CODE", "An invalid LZW code was encountered; the stream may be truncated."};
inline constexpr LeniencyEvent CCITT_PARTIAL_DECODE{
    "CCITT_PARTIAL_DECODE",
    "The CCITT filter encountered an error after decoding at least one row; partial output "
    "returned."};
inline constexpr LeniencyEvent ASCII85_LENIENT_PARTIAL{
    "ASCII85_LENIENT_PARTIAL",
    "An ASCII-85 stream contained a 1-character terminal group; accepted leniently (common in "
    "scanned PDFs). No bytes produced for that group.",
    0};

// Keeps the first event of each code that this thread emits during its lifetime, in their order. An
// inner collector takes the events from the outer one.
class Collector {
 public:
  Collector();
  ~Collector();
  Collector(const Collector&) = delete;
  Collector& operator=(const Collector&) = delete;

  const std::vector<LeniencyEvent>& events() const { return events_; }

 private:
  friend void emit(const LeniencyEvent& event);

  std::vector<LeniencyEvent> events_;
  Collector* const outer_;
};

// Does nothing unless this thread has a collector.
void emit(const LeniencyEvent& event);

}  // namespace pdf_syntax::leniency

namespace pdf_syntax {
using leniency::LeniencyEvent;
}  // namespace pdf_syntax
