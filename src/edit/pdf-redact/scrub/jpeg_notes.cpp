#include "edit/pdf-redact/scrub/jpeg_notes.h"

#include <algorithm>

#include "base/support/binary_reader.h"
#include "base/support/work.h"

namespace pdf_redact {
namespace {

// Markers of ITU-T T.81, table B.1, each after a byte 0xFF.
constexpr uint8_t kStartOfImage = 0xD8;
constexpr uint8_t kStartOfScan = 0xDA;
constexpr uint8_t kComment = 0xFE;

// All but TEM, the restarts, and the start and end of the image.
bool has_length(uint8_t marker) { return marker > 0x01 && (marker < 0xD0 || marker > 0xD9); }

bool is_note(uint8_t marker) {
  // Of the application segments, the headers of JFIF and Adobe tell the colours, and APP2 has their
  // profile.
  constexpr uint8_t kNeeded[] = {0xE0, 0xE2, 0xEE};
  const bool is_of_application = marker >= 0xE0 && marker <= 0xEF;
  return marker == kComment || (is_of_application && std::ranges::count(kNeeded, marker) == 0);
}

// Any number of bytes 0xFF can stand before it.
std::optional<uint8_t> read_marker(support::BinaryReader& reader) {
  auto byte = reader.read<uint8_t>();
  if (byte != 0xFF) return std::nullopt;
  while (byte == 0xFF) byte = reader.read<uint8_t>();
  return byte;
}

}  // namespace

std::optional<ByteVector> without_notes(Bytes jpeg) {
  constexpr uint64_t kWorkPerSegment = 10;
  support::BinaryReader reader(jpeg);
  if (read_marker(reader) != kStartOfImage) return std::nullopt;
  ByteVector kept;
  size_t kept_until = 0;
  for (;;) {
    const size_t start = reader.offset();
    const auto marker = read_marker(reader);
    support::spend_work(kWorkPerSegment + reader.offset() - start);
    if (marker == kStartOfScan) break;
    if (!marker || !has_length(*marker)) return std::nullopt;
    const auto length = reader.peek<uint16_t>();  // with its own two bytes
    if (!length || *length < sizeof *length || !reader.skip(*length)) return std::nullopt;
    if (!is_note(*marker)) continue;
    if (kept.empty()) support::spend_memory(jpeg.size());
    support::append(kept, jpeg.subspan(kept_until, start - kept_until));
    kept_until = reader.offset();
  }
  if (kept.empty()) return std::nullopt;
  support::append(kept, jpeg.subspan(kept_until));
  return kept;
}

void drop_jpeg_notes(Document& document, const Lookup& stream) {
  const std::vector<Lookup> filters = stream["Filter"].each();
  const auto last = filters.empty() ? std::nullopt : filters.back().name();
  if (last != "DCTDecode" && last != "DCT") return;

  Stream file = *stream.stream();
  if (filters.size() > 1) {
    // Some producers deflate the file once more. Several filters have their parameters in an array,
    // and any others count for none of them.
    const Lookup parameters = stream["DecodeParms"];
    if (!parameters.array()) file.dict.remove("DecodeParms");
    auto unwrapped = file.get_plain_content();
    if (!unwrapped) return;
    file.set_plain_content(*std::move(unwrapped));
    file.dict.set("Filter", "DCTDecode");
    if (const Lookup own = parameters.at(filters.size() - 1)) {
      file.dict.set("DecodeParms", *own.object());
    }
  }
  auto bare = without_notes(file.content());
  if (!bare) return;
  file.set_content(*std::move(bare));
  *document.get_stream_mut(*stream.id()).value() = std::move(file);
}

}  // namespace pdf_redact
