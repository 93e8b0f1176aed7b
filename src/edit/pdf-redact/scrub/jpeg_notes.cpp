#include "edit/pdf-redact/scrub/jpeg_notes.h"

#include <algorithm>

#include "base/support/binary_reader.h"
#include "base/support/work.h"

namespace pdf_redact {
namespace {

// Markers of ITU-T T.81, table B.1, each after a byte 0xFF.
constexpr uint8_t kStartOfImage = 0xD8;
constexpr uint8_t kEndOfImage = 0xD9;
constexpr uint8_t kStartOfScan = 0xDA;
constexpr uint8_t kComment = 0xFE;

constexpr uint8_t kEmptyComment[] = {0xFF, kComment, 0, 2};

// All but the reserved ones, TEM, the restarts, and the start and end of the image.
bool has_length(uint8_t marker) { return marker >= 0xC0 && (marker < 0xD0 || marker > 0xD9); }

bool is_note(uint8_t marker) {
  // Of the application segments, the headers of JFIF and Adobe tell the colours, and APP2 has their
  // profile.
  constexpr uint8_t kNeeded[] = {0xE0, 0xE2, 0xEE};
  const bool is_of_application = marker >= 0xE0 && marker <= 0xEF;
  return marker == kComment || (is_of_application && std::ranges::count(kNeeded, marker) == 0);
}

struct Segment {
  uint8_t marker;
  size_t start, end;
};

// The next one, as decoders find it: they pass over whatever is no marker, and over the two bytes
// of a length even if it is smaller.
std::optional<Segment> find_segment(Bytes jpeg, size_t from) {
  while (const auto start = support::find(jpeg, "\xFF", from)) {
    size_t end = *start;
    while (end < jpeg.size() && jpeg[end] == 0xFF) ++end;
    if (end == jpeg.size()) break;
    const uint8_t marker = jpeg[end++];
    if (has_length(marker)) {
      constexpr uint16_t kLeast = 2;
      const auto length = support::BinaryReader(jpeg.subspan(end)).peek<uint16_t>();
      end = std::min(jpeg.size(), end + std::max(length.value_or(kLeast), kLeast));
    }
    if (marker != 0) return Segment{marker, *start, end};
    from = end;  // That was a byte 0xFF of the picture data.
  }
  return std::nullopt;
}

}  // namespace

std::optional<ByteVector> without_notes(Bytes jpeg) {
  constexpr uint64_t kWorkPerSegment = 10;
  auto segment = find_segment(jpeg, 0);
  if (!segment || segment->marker != kStartOfImage) return std::nullopt;
  support::spend_work(jpeg.size());

  ByteVector kept;
  size_t kept_until = 0;
  const auto drop = [&](size_t start, size_t end) {
    if (start == end) return;
    if (kept_until == 0) support::spend_memory(jpeg.size());
    support::append(kept, jpeg.subspan(kept_until, start - kept_until));
    kept_until = end;
  };

  // Picture data can follow the header of a scan, up to the next note. Anywhere else, decoders
  // ignore what lies between segments, such as the rest of a note whose length is wrong.
  bool in_picture = false;
  size_t read_until = 0;
  for (; segment; segment = find_segment(jpeg, read_until)) {
    support::spend_work(kWorkPerSegment);
    const auto [marker, start, end] = *segment;
    if (!in_picture) drop(read_until, start);
    read_until = end;
    if (is_note(marker)) {
      // With nothing in its place, a damaged scan would run on into what follows.
      const Bytes substitute = in_picture ? Bytes(kEmptyComment) : Bytes();
      if (end - start > substitute.size()) {
        drop(start, end);
        support::append(kept, substitute);
      }
    }
    if (marker == kStartOfScan) in_picture = true;
    if (marker == kEndOfImage || is_note(marker)) in_picture = false;
    if (marker == kEndOfImage) break;
  }
  // The line end before "endstream" is often counted in, and not worth a copy.
  constexpr size_t kLineEnd = 2;
  if (!in_picture && jpeg.size() - read_until > kLineEnd) drop(read_until, jpeg.size());
  if (kept_until == 0) return std::nullopt;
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
