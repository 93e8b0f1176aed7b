/*
 * Serializes parsed CMaps into one byte string whose Huffman tables are shared by all of them. The
 * work takes two passes. The first splits each source's mappings into segments by record type,
 * delta-codes them and counts the deltas and lengths. The second writes the tables built from
 * those counts, then one file per source. The encoders need the totals of every source, so the
 * segments are kept between the passes in the order of the sources.
 */
#include "writer.h"

#include <fmt/core.h>

#include <algorithm>
#include <map>
#include <stdexcept>

#include "fonts/pdf-font/cmap/bcmap/format.h"
#include "huffman.h"

namespace pack_cmaps {
namespace {

namespace bcmap = pdf_font::cmap::bcmap;
using bcmap::RecordType;
using support::append;
using support::ByteVector;

// The mappings that go into one record, taken apart into its three runs.
struct Segment {
  std::vector<uint32_t> deltas;
  // Holds end - start - 1 for each range, and stays empty in a segment of single codes.
  std::vector<uint32_t> lengths;
  ByteVector values;
  // Where the last entry left off.
  uint64_t next_code = 0;
  // Wider than a CID, so a run that ends at 65535 leaves 65536 here, which CID 0 cannot match.
  uint32_t next_cid = 0;
};
using Segments = std::map<RecordType, Segment>;

struct Encoders {
  HuffmanEncoder deltas;
  HuffmanEncoder lengths;
};

[[noreturn]] void reject(const Source& source, const Entry& entry, std::string_view reason) {
  throw std::runtime_error(fmt::format("{}, code {:X}: {}", source.name, entry.start, reason));
}

RecordType record_type(const Entry& entry) {
  const bool is_bf = !entry.destination.empty();
  // The size counts UTF-16 units for a bf mapping and code bytes for a CID mapping.
  const bcmap::SegmentForm form{is_bf, entry.end > entry.start,
                                is_bf ? entry.destination.size() : entry.code_length};
  for (uint8_t number = 1; RecordType{number} <= RecordType::BfRanges2; ++number) {
    const RecordType type{number};
    if (bcmap::is_segment(type) && bcmap::segment_form(type) == form) return type;
  }
  return form.has_ranges ? RecordType::BfRangesCounted : RecordType::BfSinglesCounted;
}

void add_entry(const Source& source, const Entry& entry, bcmap::SegmentForm form,
               Segment& segment) {
  // With this bound the stored length is 0 to 255, which fits the one-byte symbols of the lengths
  // table.
  if (entry.end < entry.start || entry.end - entry.start > 256) {
    reject(source, entry, "a range must hold 1 to 257 codes");
  }
  // Entries must arrive sorted and without overlap, or this difference wraps. In a new segment, 20
  // to 7E gives delta 32 and length 93; a next entry at 7F then gives delta 0.
  segment.deltas.push_back(static_cast<uint32_t>(entry.start - segment.next_code));
  if (form.has_ranges) segment.lengths.push_back(entry.end - entry.start - 1);
  segment.next_code = uint64_t{entry.end} + 1;

  if (form.is_bf) {
    if (form.size == 0) append_number(segment.values, entry.destination.size(), 1);
    for (const char16_t unit : entry.destination) append_number(segment.values, unit, 2);
    return;
  }
  // A value of 0 means "carry on from the last CID". After 20 to 7E mapped from CID 1, next_cid is
  // 96, so an entry with CID 96 is stored as 0. A real CID 0 can be told apart only at the start,
  // where next_cid is still 0.
  const bool continues = entry.cid == segment.next_cid;
  if (entry.cid == 0 && !continues) reject(source, entry, "CID 0 can only start a segment");
  append_number(segment.values, continues ? 0 : entry.cid, 2);
  segment.next_cid = entry.cid + (entry.end - entry.start) + 1;
}

Segments split_into_segments(const Source& source) {
  std::vector<const Entry*> sorted;
  sorted.reserve(source.mappings.size());
  for (const Entry& entry : source.mappings) sorted.push_back(&entry);
  std::ranges::sort(sorted, {}, &Entry::start);

  Segments segments;
  // For each code length, and at 0 for bf mappings, which have none.
  std::map<size_t, uint64_t> first_free_code;
  for (const Entry* entry : sorted) {
    // Overlap is checked per code length, since the one-byte code 20 and the two-byte code 0020
    // are different codes. The 64-bit bound keeps an end of FFFFFFFF from wrapping to 0.
    uint64_t& free_code = first_free_code[entry->destination.empty() ? entry->code_length : 0];
    if (entry->start < free_code) reject(source, *entry, "mappings overlap");
    free_code = uint64_t{entry->end} + 1;
    const RecordType type = record_type(*entry);
    add_entry(source, *entry, bcmap::segment_form(type), segments[type]);
  }
  return segments;
}

// The size comes before the body and also counts head_size, the bytes of any head that belongs to
// the same block.
void append_sized(ByteVector& out, support::Bytes body, size_t head_size = 0) {
  append_number(out, head_size + body.size(), 4);
  append(out, body);
}

ByteVector segment_payload(RecordType type, const Segment& segment, const Encoders& encoders) {
  ByteVector payload;
  append_number(payload, segment.deltas.size(), 2);
  append_sized(payload, encoders.deltas.encode(segment.deltas));
  if (bcmap::segment_form(type).has_ranges) {
    append_sized(payload, encoders.lengths.encode(segment.lengths));
  }
  // The values carry no size of their own: they run to the end of the record, so they must come
  // last.
  append(payload, segment.values);
  return payload;
}

ByteVector system_info_payload(const Source& source) {
  // Adding '\0' as a character keeps it in the string, so each name ends in a zero byte.
  ByteVector payload = support::to_vector(source.registry + '\0' + source.ordering + '\0');
  append_number(payload, source.supplement, 2);
  return payload;
}

void append_codes(ByteVector& out, const Entry& range) {
  append_number(out, range.start, range.code_length);
  append_number(out, range.end, range.code_length);
}

ByteVector codespace_payload(const Source& source) {
  ByteVector payload;
  append_number(payload, source.codespace.size(), 1);
  for (const Entry& range : source.codespace) {
    append_number(payload, range.code_length, 1);
    append_codes(payload, range);
  }
  return payload;
}

ByteVector notdef_payload(const Source& source) {
  // The list must not be empty, which append_file checks. The length is written once for all
  // ranges, so they have to share it.
  const size_t code_length = source.notdefs.front().code_length;
  ByteVector payload;
  append_number(payload, code_length, 1);
  append_number(payload, source.notdefs.size(), 2);
  for (const Entry& range : source.notdefs) {
    if (range.code_length != code_length) reject(source, range, "notdef codes differ in length");
    append_codes(payload, range);
    append_number(payload, range.cid, 2);
  }
  return payload;
}

void append_file(ByteVector& out, const Source& source, const Segments& segments,
                 const Encoders& encoders) {
  // Gathered apart from the output because the file's size is written ahead of its records.
  ByteVector records;
  const auto add = [&](RecordType type, support::Bytes payload) {
    records.push_back(static_cast<uint8_t>(type));
    append_sized(records, payload, bcmap::kRecordHeadSize);
  };
  add(RecordType::Name, support::as_bytes(source.name));
  add(RecordType::SystemInfo, system_info_payload(source));
  if (!source.parent.empty()) add(RecordType::UseCMap, support::as_bytes(source.parent));
  if (source.is_vertical) add(RecordType::WritingMode, ByteVector{1});
  if (!source.codespace.empty()) add(RecordType::Codespace, codespace_payload(source));
  if (!source.notdefs.empty()) add(RecordType::Notdef, notdef_payload(source));
  // The map is ordered by type, so the segments come out in ascending record type.
  for (const auto& [type, segment] : segments) add(type, segment_payload(type, segment, encoders));

  append(out, bcmap::kMagic);
  out.push_back(bcmap::kVersion);
  append_sized(out, records, bcmap::kFileHeadSize);
}

}  // namespace

ByteVector write_collection(std::span<const Source> sources) {
  std::vector<Segments> segments;
  Frequencies deltas;
  Frequencies lengths;
  for (const Source& source : sources) {
    for (const auto& [type, segment] : segments.emplace_back(split_into_segments(source))) {
      for (const uint32_t delta : segment.deltas) ++deltas[delta];
      for (const uint32_t length : segment.lengths) ++lengths[length];
    }
  }
  const Encoders encoders{HuffmanEncoder(deltas), HuffmanEncoder(lengths)};

  ByteVector tables;
  encoders.deltas.write_table(tables, sizeof(uint32_t));
  encoders.lengths.write_table(tables, sizeof(uint8_t));
  ByteVector collection;
  append_sized(collection, tables);
  for (size_t i = 0; i < sources.size(); ++i) {
    append_file(collection, sources[i], segments[i], encoders);
  }
  return collection;
}

}  // namespace pack_cmaps
