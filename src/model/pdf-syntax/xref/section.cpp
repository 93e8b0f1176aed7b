/*
 * Reads cross-reference data in two steps. `Section::read` finds a section and takes only its
 * trailer and links; `enter_entries` parses again from the stored offset and writes the entries
 * into the map. This lets a caller follow the links first and then choose the order of entry,
 * which matters because later writes replace earlier ones. Tables and streams share
 * `enter_subsection` and differ in record size and in the function that parses a record.
 */
#include "model/pdf-syntax/xref/section.h"

#include <algorithm>
#include <array>

#include "base/support/log.h"
#include "model/pdf-syntax/object/indirect.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_syntax::xref {
namespace {

using support::fail;

// A run of entries for consecutive object numbers.
struct SubsectionHeader {
  uint32_t first;
  uint32_t count;

  // Also passes over the white space on both sides.
  static std::optional<SubsectionHeader> read(Reader& reader) {
    reader.skip_white_spaces();
    const auto first = reader.read_without_context<uint32_t>();
    reader.skip_white_spaces();
    const auto count = reader.read_without_context<uint32_t>();
    reader.skip_white_spaces();
    if (!first || !count) return std::nullopt;
    return SubsectionHeader{*first, *count};
  }
};

// Enters the entries of one subsection, each of which is a record of `record_size` bytes.
template <typename Parse>
LoadResult<> enter_subsection(Reader& reader, SubsectionHeader header, size_t record_size,
                              Parse parse, EntrySelection selection, IdMap& map) {
  // The product is formed in 64 bits, as a count near the 32-bit maximum times 20 would wrap. All
  // records are taken at once, so a subsection that is cut short enters nothing.
  const auto records = reader.read_bytes(uint64_t{header.count} * record_size);
  if (!records) return fail(LoadPdfError::invalid());

  for (size_t i = 0; i < header.count; ++i) {
    const std::optional<XRefEntry> entry = parse(records->subspan(i * record_size, record_size));
    // Object numbers must fit a signed 32-bit integer: a subsection that starts at 2147483647 can
    // hold one entry, and a second makes it invalid. Entries written before a failure stay in the
    // map.
    const auto number = support::checked_add<int32_t>(header.first, i);
    if (!entry || !number) return fail(LoadPdfError::invalid());

    const bool is_free = entry->kind == XRefEntry::Kind::Free;
    // Compares with the opposite kind, so that `All` matches neither and skips nothing. Under
    // `Free` an entry in use is skipped, and under `InUse` a free one.
    if (selection == (is_free ? EntrySelection::InUse : EntrySelection::Free)) continue;
    map.set(*number, *entry);
    if (map.is_too_large()) return fail(LoadPdfError::too_large(map.size(), 0));
  }
  return {};
}

// Cross-reference tables

constexpr std::string_view kTableKeyword = "xref";
// Ten digits, a space, five digits, a space, a letter and a line end of two bytes.
constexpr size_t kTableEntrySize = 20;

// Does not check for overflow. Callers pass ten or five digits, which fit easily.
std::optional<uint64_t> parse_digits(Bytes digits) {
  uint64_t value = 0;
  for (const uint8_t digit : digits) {
    if (digit < '0' || digit > '9') return std::nullopt;
    value = value * 10 + (digit - '0');
  }
  return value;
}

// "0000012345 00000 n" and a line end.
std::optional<XRefEntry> parse_table_entry(Bytes entry) {
  const auto offset = parse_digits(entry.first(10));
  const auto generation = parse_digits(entry.subspan(11, 5));
  if (!offset || !generation) return std::nullopt;
  if (entry[17] != 'n') return XRefEntry{};
  return XRefEntry::in_file(*offset, static_cast<int32_t>(*generation));
}

// Expects the reader just after the keyword. Entries are skipped by size alone, so a malformed one
// shows up only in `enter_table`. The reader is a copy, and the caller's stays where it was.
std::optional<Dict> read_table_trailer(Reader reader) {
  while (const auto header = SubsectionHeader::read(reader)) {
    if (!reader.read_bytes(uint64_t{header->count} * kTableEntrySize)) return std::nullopt;
  }
  if (!reader.forward_tag("trailer")) return std::nullopt;
  reader.skip_white_spaces();
  return reader.read<Dict>({});
}

LoadResult<> enter_table(Reader reader, EntrySelection selection, IdMap& map) {
  reader.advance(kTableKeyword.size());
  while (const auto header = SubsectionHeader::read(reader)) {
    TRY(enter_subsection(reader, *header, kTableEntrySize, parse_table_entry, selection, map));
  }
  return {};
}

// Cross-reference streams

// The sizes in bytes of the three fields of an entry.
using FieldWidths = std::array<uint8_t, 3>;

std::optional<FieldWidths> read_field_widths(const Dict& dict) {
  const auto widths = dict.get<FieldWidths>("W");
  // With all widths zero a record would take no bytes, and any count of entries could be read from
  // no data at all.
  if (!widths || *widths == FieldWidths{0, 0, 0}) return std::nullopt;
  if (std::ranges::max(*widths) > sizeof(uint64_t)) {
    LOG_ERROR("xref offset length is larger than the allowed limit");
    return std::nullopt;
  }
  return widths;
}

// The entry must be exactly as long as the widths together. With widths 1, 2, 1 the bytes 01 01 2C
// 00 give an object at offset 300 with generation 0, and 02 00 09 03 give the member at index 3 of
// container 9.
std::optional<XRefEntry> parse_stream_entry(Bytes entry, FieldWidths widths) {
  const uint64_t type =
      widths[0] == 0 ? 1 : support::big_endian_value<uint64_t>(entry.first(widths[0]));
  const uint64_t second = support::big_endian_value<uint64_t>(entry.subspan(widths[0], widths[1]));
  const uint64_t third = support::big_endian_value<uint64_t>(entry.last(widths[2]));

  if (type == 1) return XRefEntry::in_file(second, support::saturate_cast<int32_t>(third));
  if (type == 2) {
    // Without the second field there is no container number to refer to.
    if (widths[1] == 0) return std::nullopt;
    return XRefEntry::in_object_stream(support::saturate_cast<int32_t>(second), third);
  }
  // An unknown type stands for the null object (ISO 32000-1, 7.5.8.3).
  if (type != 0) LOG_WARN("xref has unknown field type {}", type);
  return XRefEntry{};
}

LoadResult<> enter_stream(Reader reader, EntrySelection selection, IdMap& map, uint32_t& budget) {
  // Decoding is held to what is left of the budget, which keeps the unsigned subtraction below
  // from wrapping.
  const ReaderContext context(LoadLimits{.max_stream_bytes = budget});
  const auto object = reader.read<IndirectObject<Stream>>(context);
  if (!object) return fail(LoadPdfError::invalid());
  const Dict& dict = object->value.dict();
  const auto size = dict.get<uint32_t>("Size");
  const auto widths = read_field_widths(dict);
  if (!size || !widths) return fail(LoadPdfError::invalid());
  const auto data = object->value.decoded();
  if (!data) return fail(LoadPdfError::invalid());
  budget -= data->size();

  using Range = std::pair<uint32_t, uint32_t>;
  // Without a readable Index, one range covers the numbers from 0 up to Size. An Index of 0 2 7 1
  // stands for objects 0, 1 and 7.
  const auto ranges = dict.get<std::vector<Range>>("Index").value_or(std::vector{Range{0, *size}});
  const size_t entry_size = (*widths)[0] + (*widths)[1] + (*widths)[2];
  const auto parse = [&](Bytes entry) { return parse_stream_entry(entry, *widths); };
  // One reader serves all ranges, since their records follow each other without a gap.
  Reader entries(*data);
  for (const auto& [first, count] : ranges) {
    TRY(enter_subsection(entries, {first, count}, entry_size, parse, selection, map));
  }
  return {};
}

// A negative offset becomes one that lies beyond any file.
std::optional<uint64_t> read_link(const Dict& trailer, std::string_view key) {
  // For example, -1 turns into the largest 64-bit value.
  const auto offset = trailer.get<int64_t>(key);
  return offset ? std::optional(static_cast<uint64_t>(*offset)) : std::nullopt;
}

}  // namespace

std::optional<Section> Section::read(Bytes file, uint64_t offset) {
  Reader reader(file, offset);
  reader.skip_white_spaces_and_comments();
  // Taken after the white space and comments, because `enter_table` steps over the keyword from
  // here without looking for it again.
  Section section{.offset = reader.position()};

  std::optional<Dict> trailer;
  if (reader.forward_tag(kTableKeyword)) {
    trailer = read_table_trailer(reader);
  } else if (auto object = reader.read<IndirectObject<Dict>>({})) {
    section.kind = Kind::Stream;
    trailer = std::move(object->value);
  }
  if (!trailer) return std::nullopt;

  section.trailer = trailer->raw_text();
  section.previous = read_link(*trailer, "Prev");
  if (section.kind == Kind::Table) section.hybrid_stream = read_link(*trailer, "XRefStm");
  return section;
}

LoadResult<> enter_entries(Bytes file, const Section& section, EntrySelection selection, IdMap& map,
                           uint32_t& stream_budget) {
  // Starts afresh at the section, so the same one can be entered twice with different selections.
  // For a stream each call decodes again and draws on the budget again.
  const Reader reader(file, section.offset);
  return section.kind == Section::Kind::Table ? enter_table(reader, selection, map)
                                              : enter_stream(reader, selection, map, stream_budget);
}

}  // namespace pdf_syntax::xref
