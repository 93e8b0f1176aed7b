/*
 * Turns the binary form of a CMap into a CMap. The entry point checks the head, then walks the
 * records in order and hands each payload to a reader for its type, which adds mappings or
 * metadata to one Builder. Segments first decode their codes from Huffman streams, using the
 * tables of the built-in bundle, then read the CIDs or text that follow. A parent is loaded by
 * name with a greater depth. A malformed record makes the whole result null, and what the Builder
 * held is dropped.
 */
#include "fonts/pdf-font/cmap/bcmap/parse.h"

#include "fonts/pdf-font/cmap/bcmap/bundle.h"
#include "fonts/pdf-font/cmap/bcmap/format.h"

namespace pdf_font::cmap::bcmap {
namespace {

using support::as_text;
using support::BinaryReader;
using support::Bytes;

struct CodeRange {
  uint32_t start;
  uint32_t end;
};

bool is_code_length(size_t length) { return length >= 1 && length <= 4; }

std::optional<CodeRange> read_code_range(BinaryReader& reader, size_t length) {
  // Keeps each number within 32 bits, and the length within the four maps that the Builder indexes
  // by length - 1.
  if (!is_code_length(length)) return std::nullopt;
  const auto start = read_number(reader, length);
  const auto end = read_number(reader, length);
  if (!start || !end) return std::nullopt;
  return CodeRange{*start, *end};
}

std::optional<std::vector<uint32_t>> read_stream(BinaryReader& reader, const HuffmanCode& code,
                                                 size_t count) {
  const auto size = reader.read<uint32_t>();
  const auto stream = size ? reader.read_bytes(*size) : std::nullopt;
  return stream ? code.decode(*stream, count) : std::nullopt;
}

// The codes of a segment's entries. The arithmetic wraps.
std::optional<std::vector<CodeRange>> read_codes(BinaryReader& reader, SegmentForm form) {
  const auto count = reader.read<uint16_t>();
  if (!count) return std::nullopt;
  std::vector<CodeRange> ranges;
  // An empty CID segment ends at its count, while an empty bf segment must still have its streams.
  if (*count == 0 && !form.is_bf) return ranges;

  // The first use unpacks the collection, which can throw, unlike malformed data, which is
  // reported by the return value.
  const HuffmanTables& tables = Bundle::built_in().tables();
  const auto deltas = read_stream(reader, tables.delta_table, *count);
  // Single codes get an empty vector rather than nullopt, so that the check below fails only for a
  // stream that could not be read.
  const auto lengths =
      form.has_ranges ? read_stream(reader, tables.length_table, *count) : std::vector<uint32_t>();
  if (!deltas || !lengths) return std::nullopt;
  ranges.reserve(*count);
  uint32_t next = 0;
  for (size_t i = 0; i < *count; ++i) {
    // Deltas count from the code after the previous entry. Deltas 5, 0 with lengths 1, 0 give 5 to
    // 7, then 8 to 9.
    const uint32_t start = next + (*deltas)[i];
    ranges.push_back({start, form.has_ranges ? start + (*lengths)[i] + 1 : start});
    next = ranges.back().end + 1;
  }
  return ranges;
}

bool parse_cid_segment(BinaryReader reader, SegmentForm form, CMap::Builder& builder) {
  const auto ranges = read_codes(reader, form);
  if (!ranges) return false;
  uint32_t next_cid = 0;
  for (const auto& [start, end] : *ranges) {
    const auto stored = reader.read<uint16_t>();
    if (!stored) return false;
    // If codes 5 to 7 start at CID 100, next_cid becomes 103, and a stored 0 in the next entry
    // means 103. In the first entry 0 is CID 0 itself.
    const uint32_t cid = *stored == 0 ? next_cid : *stored;
    builder.add_cid_range(form.size, start, end, cid);
    next_cid = cid + (end - start) + 1;
  }
  return true;
}

bool parse_bf_segment(BinaryReader reader, SegmentForm form, CMap::Builder& builder) {
  const auto ranges = read_codes(reader, form);
  if (!ranges) return false;
  // A counted destination has a one-byte count, so 255 units hold the longest. The buffer can be
  // reused because the Builder copies the units.
  std::array<char16_t, UINT8_MAX> units{};
  for (const auto& [start, end] : *ranges) {
    const auto count = form.size == 0 ? read_number(reader, 1) : form.size;
    // A count of 0 is valid and records that the code has no text. The size check guarantees that
    // the reads below yield a value.
    if (!count || reader.remaining() < *count * sizeof(char16_t)) return false;
    for (size_t i = 0; i < *count; ++i) units[i] = *reader.read<uint16_t>();
    builder.add_bf_range(start, end, {units.data(), *count});
  }
  return true;
}

bool parse_notdef(BinaryReader reader, CMap::Builder& builder) {
  const auto length = reader.read<uint8_t>();
  const auto count = reader.read<uint16_t>();
  if (!length || !count) return false;
  for (size_t i = 0; i < *count; ++i) {
    const auto range = read_code_range(reader, *length);
    const auto cid = reader.read<uint16_t>();
    if (!range || !cid) return false;
    builder.add_notdef_range(*length, range->start, range->end, *cid);
  }
  return true;
}

bool parse_codespace(BinaryReader reader, CMap::Builder& builder) {
  const auto count = reader.read<uint8_t>();
  if (!count) return false;
  for (size_t i = 0; i < *count; ++i) {
    // A missing length becomes 0, which read_code_range refuses.
    const uint8_t length = reader.read<uint8_t>().value_or(0);
    const auto range = read_code_range(reader, length);
    if (!range) return false;
    builder.add_codespace_range({range->start, range->end, length});
  }
  return true;
}

std::optional<std::string_view> read_terminated(BinaryReader& reader) {
  const std::string_view rest = as_text(reader.tail());
  const std::string_view text = rest.substr(0, rest.find('\0'));
  // Without a NUL, text is the whole rest, and skipping one byte more than that fails.
  return reader.skip(text.size() + 1) ? std::optional(text) : std::nullopt;
}

bool parse_system_info(BinaryReader reader, Metadata& metadata) {
  const auto registry = read_terminated(reader);
  const auto ordering = read_terminated(reader);
  const auto supplement = reader.read<uint16_t>();
  if (!registry || !ordering || !supplement) return false;
  metadata.character_collection = {CidFamily::from_registry_ordering(*registry, *ordering),
                                   *supplement};
  return true;
}

// Any record but the one that names a parent.
bool parse_record(RecordType type, Bytes payload, CMap::Builder& builder) {
  // Each reader function takes its own copy, so it starts at the beginning of the payload and
  // cannot run into the next record.
  const BinaryReader reader(payload);
  if (is_segment(type)) {
    const SegmentForm form = segment_form(type);
    return form.is_bf ? parse_bf_segment(reader, form, builder)
                      : parse_cid_segment(reader, form, builder);
  }
  switch (type) {
    case RecordType::Notdef: return parse_notdef(reader, builder);
    case RecordType::Codespace: return parse_codespace(reader, builder);
    case RecordType::SystemInfo: return parse_system_info(reader, builder.metadata());
    case RecordType::Name: builder.metadata().name = as_text(payload); return true;
    case RecordType::WritingMode:
      if (payload.empty()) return false;
      // A value other than 0 or 1 leaves the writing mode unset but does not reject the CMap.
      builder.metadata().writing_mode = to_writing_mode(payload[0]);
      return true;
    // An unknown type rejects the whole CMap rather than being skipped.
    default: return false;
  }
}

// What follows a head of `head_size` bytes that ends with the size of the whole.
std::optional<Bytes> read_body(BinaryReader& reader, size_t head_size) {
  const auto size = reader.read<uint32_t>();
  // The size counts the head, so a record of size 8 has a payload of 3 bytes. A size below the
  // head would wrap around in the subtraction.
  return size && *size >= head_size ? reader.read_bytes(*size - head_size) : std::nullopt;
}

}  // namespace

SharedCMap parse(Bytes data, const CMapResolver& resolver, unsigned depth) {
  BinaryReader file(data);
  if (!as_text(data).starts_with(kMagic) || !file.skip(kMagic.size())) return nullptr;
  // A missing version byte reads as nullopt, which also differs from kVersion.
  if (file.read<uint8_t>() != kVersion) return nullptr;
  const auto records = read_body(file, kFileHeadSize);
  if (!records) return nullptr;

  CMap::Builder builder;
  for (BinaryReader reader(*records); !reader.at_end();) {
    // The loop condition ensures that there is a byte to read here.
    const RecordType type{*reader.read<uint8_t>()};
    const auto payload = read_body(reader, kRecordHeadSize);
    if (!payload) return nullptr;
    if (type == RecordType::UseCMap) {
      SharedCMap parent = load(CMapName::from_bytes(as_text(*payload)), resolver, depth + 1);
      // Without its parent the CMap would lack mappings, so it is rejected as a whole.
      if (!parent) return nullptr;
      builder.set_usecmap(std::move(parent));
    } else if (!parse_record(type, *payload, builder)) {
      return nullptr;
    }
  }
  return std::move(builder).finish();
}

}  // namespace pdf_font::cmap::bcmap
