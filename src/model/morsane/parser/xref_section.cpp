/*
 * Reads one cross-reference section, in either of its forms, into numbered entries and a trailer
 * dictionary. The entry point looks for the keyword that opens a table. Without it, the section
 * has to be an indirect object with a stream, whose data is located, decoded within the budget and
 * cut into entries of a fixed size. Both forms end in the same XrefSection, whose extent is filled
 * in last.
 */
#include "model/morsane/parser/xref_section.h"

#include <algorithm>
#include <array>
#include <numeric>

#include "base/support/binary_reader.h"
#include "model/morsane/parser/indirect_object.h"

namespace tavorine_morsane::parser {
namespace {

using Rows = std::vector<Xref::Row>;

// Entries and subsection headers both start with two numbers, and the letter after those tells them
// apart. So neither the headers' counts nor the layout of the lines need be right.
Result<Rows> read_table_rows(InputSpan& input) {
  Rows rows;
  std::optional<uint64_t> next_number;
  for (input.skip_white_spaces_and_comments(); !input.forward_tag("trailer");
       input.skip_white_spaces_and_comments()) {
    const auto first = decimal<uint64_t>(input);
    input.skip_white_spaces();
    const auto second = decimal<uint32_t>(input);
    input.skip_white_spaces();
    // This also ends the loop when the input runs out before the trailer keyword.
    if (!first || !second) return fail(ParseError::InvalidTrailer);

    const bool is_in_use = input.forward_tag("n");
    if (!is_in_use && !input.forward_tag("f")) {
      // For example, "3 2" makes 3 the next number. "0000000017 00000 n" after it becomes object 3
      // at offset 17, and the following entry belongs to object 4.
      next_number = first;
      continue;
    }
    if (!next_number || *first > UINT32_MAX) return fail(ParseError::InvalidTrailer);
    if (*next_number > kMaxObjectNumber) return fail(ParseError::InvalidXref);
    // The number is used up even if no row comes of it: an entry in use with a generation above
    // 65535 is left out, and those after it keep their numbers.
    const auto number = static_cast<uint32_t>((*next_number)++);
    if (!is_in_use) {
      rows.push_back({number, xref_entry::Free()});
    } else if (*second <= UINT16_MAX) {
      rows.push_back({number, xref_entry::InUse{static_cast<uint32_t>(*first),
                                                static_cast<uint16_t>(*second)}});
    }
  }
  return rows;
}

Result<XrefSection> read_table(InputSpan& input) {
  TRY_ASSIGN(Rows rows, read_table_rows(input));
  input.skip_white_spaces_and_comments();
  Array scratch;
  std::optional<Object> value = direct_object(input, scratch);
  Dictionary* trailer = value ? value->get_if<Dictionary>() : nullptr;
  const auto size = trailer ? trailer->integer("Size") : std::nullopt;
  if (!size) return fail(ParseError::InvalidTrailer);
  return XrefSection{Xref(static_cast<uint32_t>(*size), XrefKind::Table, std::move(rows)),
                     std::move(*trailer)};
}

// One element that is not an integer discards the whole array. For /W that is an error, while
// /Index falls back to the numbers from 0 up to /Size.
std::optional<std::vector<int64_t>> parse_integer_array(const Array* array) {
  if (!array) return std::nullopt;
  std::vector<int64_t> values;
  for (const Object& element : *array) {
    if (!element.is<int64_t>()) return std::nullopt;
    values.push_back(*element.get_if<int64_t>());
  }
  return values;
}

// The sizes in bytes of the three fields of an entry.
using FieldWidths = std::array<size_t, 3>;

std::optional<FieldWidths> read_field_widths(const Dictionary& dict) {
  const auto values = parse_integer_array(dict.find<Array>("W"));
  FieldWidths widths{};
  if (!values || values->size() < widths.size()) return std::nullopt;
  for (size_t i = 0; i < widths.size(); ++i) {
    if ((*values)[i] < 0 || (*values)[i] > 8) return std::nullopt;
    widths[i] = (*values)[i];
  }
  // With all widths zero the entry size would be zero, and decode_xref_stream divides by it.
  if (widths == FieldWidths{}) return std::nullopt;
  return widths;
}

// Nothing for an entry of an unknown type.
std::optional<XrefEntry> decode_entry(Bytes bytes, const FieldWidths& widths) {
  std::array<uint32_t, 3> fields{};
  for (size_t i = 0; i < fields.size(); ++i) {
    fields[i] = support::big_endian_value<uint32_t>(bytes.first(widths[i]));
    bytes = bytes.subspan(widths[i]);
  }
  // A type field of width 0 means type 1. With widths 1, 2 and 1, the bytes 01 00 11 00 give the
  // fields 1, 17 and 0: in use at offset 17, generation 0.
  switch (widths[0] == 0 ? 1 : fields[0]) {
    case 0: return xref_entry::Free();
    case 1: return xref_entry::InUse{fields[1], static_cast<uint16_t>(fields[2])};
    case 2: return xref_entry::InObjectStream{fields[1], static_cast<uint16_t>(fields[2])};
    default: return std::nullopt;
  }
}

Result<XrefSection> decode_xref_stream(Stream stream, size_t max_entries, DecodeBudget& budget) {
  auto decoded = decode_within(budget, stream);
  // Asked first, so that an exceeded budget is reported as such and not as some decoding error.
  if (budget.is_exceeded()) return fail(Error(Error::StreamTooLarge, budget.limit()));
  if (!decoded) return fail(decoded.error());
  stream.set_plain_content(*std::move(decoded));
  Dictionary& dict = stream.dict;
  const auto size = dict.integer("Size");
  const auto widths = read_field_widths(dict);
  if (!size || !widths) return fail(ParseError::InvalidXref);
  const auto index =
      parse_integer_array(dict.find<Array>("Index")).value_or(std::vector<int64_t>{0, *size});

  const size_t entry_size = std::reduce(widths->begin(), widths->end());
  const size_t stored_entries = stream.content().size() / entry_size;
  // Checked before memory is reserved. Each row below uses up entry_size bytes, so a huge count in
  // /Index runs out of data before it can outgrow the reservation.
  if (stored_entries > max_entries) return fail(ParseError::InvalidXref);
  Rows rows;
  rows.reserve(stored_entries);
  support::BinaryReader data(stream.content());
  // /Index [3 2 10 1] numbers the entries 3, 4 and 10. A last number without a partner is ignored.
  for (size_t i = 0; i + 1 < index.size(); i += 2) {
    const int64_t first = index[i];
    for (int64_t k = 0; k < index[i + 1]; ++k) {
      // Subtracting k from the maximum avoids the overflow that first + k could have.
      if (first < 0 || first > kMaxObjectNumber - k) return fail(ParseError::InvalidXref);
      const auto bytes = data.read_bytes(entry_size);
      if (!bytes) return fail(Error(Error::IO, "failed to fill whole buffer"));
      if (const auto entry = decode_entry(*bytes, *widths)) {
        rows.push_back({static_cast<uint32_t>(first + k), *entry});
      }
    }
  }
  // The dictionary lives on as the trailer, where these would describe data it no longer has.
  for (const std::string_view key : {"Length", "W", "Index"}) dict.remove(key);
  return XrefSection{Xref(static_cast<uint32_t>(*size), XrefKind::XrefStream, std::move(rows)),
                     std::move(dict)};
}

Result<XrefSection> read_stream(InputSpan& input, size_t max_entries, DecodeBudget& budget) {
  Array scratch;
  auto object = indirect_object(input, scratch);
  if (!object) return fail(ParseError::InvalidTrailer);
  if (!object->start_position) return fail(ParseError::InvalidXref);
  Dictionary& dict = *object->value.get_if<Dictionary>();
  // No reference can be followed before the sections are read.
  auto data = declared_stream_data(input.data(), *object->start_position, dict.integer("Length"));
  if (!data) data = search_stream_data(input.data(), *object->start_position);
  if (!data) return fail(ParseError::InvalidXref);
  // Moves past the data so that the extent measured by xref_and_trailer includes it.
  input.advance(data->size());
  return decode_xref_stream(Stream(std::move(dict), SharedBytes(nullptr, *data)), max_entries,
                            budget);
}

}  // namespace

Result<XrefSection> xref_and_trailer(Bytes file, size_t offset, size_t max_entries,
                                     DecodeBudget& budget) {
  InputSpan input(file, offset);
  input.skip_white_spaces();
  auto section =
      input.forward_tag("xref") ? read_table(input) : read_stream(input, max_entries, budget);
  // Counted from `offset`, so white space skipped before the section is included.
  if (section) section->extent = input.position() - offset;
  return section;
}

}  // namespace tavorine_morsane::parser
