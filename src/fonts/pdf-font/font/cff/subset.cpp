/*
 * Builds a small CID-keyed CFF program out of chosen glyphs of another one. A first pass collects
 * the charstrings, the charset and the joint bounds in the same glyph order. The tables then grow
 * in one buffer while the Top DICT notes where each will start, and at the end the header and the
 * leading INDEXes are put in front, padded to a fixed size so that the noted offsets hold.
 */
#include "fonts/pdf-font/font/cff/subset.h"

#include <algorithm>
#include <initializer_list>
#include <span>
#include <vector>

#include "base/support/checked.h"
#include "fonts/pdf-font/font/cff/charstring.h"
#include "fonts/pdf-font/font/cff/policy.h"
#include "fonts/pdf-font/font/cff/predefined.h"
#include "fonts/pdf-font/font/cff/program.h"

namespace pdf_font::font::cff {
namespace {

using support::append;
using support::append_big_endian;
using support::as_bytes;
using support::Bytes;
using support::ByteVector;

// The operators of a DICT (Adobe Technical Note #5176, tables 9, 10 and 23).
enum Operator : uint16_t {
  FontBBox = 5,
  CharsetOffset = 15,
  CharStrings = 17,
  Private = 18,
  DefaultWidthX = 20,
  // Operators from here on have two bytes, with the escape byte 12 as the high one.
  Ros = 0x0C1E,
  CidCount = 0x0C22,
  FdArray = 0x0C24,
  FdSelectOffset = 0x0C25,
};

// Writes the operands, then the operator. A number takes three or five bytes: 1000 becomes 28, 03
// E8, and 70000 becomes 29, 00 01 11 70.
void append_entry(ByteVector& dict, std::initializer_list<int> operands, Operator op) {
  // Some readers take a negative number for a positive one if it has four bytes.
  constexpr uint8_t kInt16 = 28;
  constexpr uint8_t kInt32 = 29;
  for (const int operand : operands) {
    const bool is_short = support::saturate_cast<int16_t>(operand) == operand;
    dict.push_back(is_short ? kInt16 : kInt32);
    if (is_short) {
      append_big_endian(dict, static_cast<int16_t>(operand));
    } else {
      append_big_endian(dict, operand);
    }
  }
  if (op > 0xFF) dict.push_back(op >> 8);
  dict.push_back(static_cast<uint8_t>(op));
}

// Writes the count, the offset size, one more offset than there are objects, and the data. Offsets
// count from 1, so objects of 3 and 5 bytes give 1, 4, 9. An empty INDEX is the count alone. The
// count has 16 bits, so `objects` must not exceed 65535.
void append_index(ByteVector& out, std::span<const Bytes> objects) {
  append_big_endian(out, static_cast<uint16_t>(objects.size()));
  if (objects.empty()) return;
  uint32_t offset = 1;
  out.push_back(sizeof offset);
  append_big_endian(out, offset);
  for (const Bytes object : objects) {
    append_big_endian(out, offset += static_cast<uint32_t>(object.size()));
  }
  for (const Bytes object : objects) append(out, object);
}

void append_index(ByteVector& out, std::initializer_list<Bytes> objects) {
  append_index(out, std::span(objects.begin(), objects.size()));
}

}  // namespace

Subset make_cid_keyed_subset(Bytes program, const std::map<uint16_t, uint16_t>& glyphs) {
  const auto source = Program::parse<DrawingPolicy>(program);
  Subset subset;
  GlyphBounds& box = subset.bounds;
  std::vector<Bytes> char_strings = {source->char_strings().get(0).value()};
  // Format 0 lists a CID for each glyph but glyph 0, so this must grow in step with
  // `char_strings`. For {5: 40, 9: 12}, new glyph 1 is CID 5 with source glyph 40, and new glyph 2
  // is CID 9 with source glyph 12.
  ByteVector charset = {0};
  for (const auto& [cid, glyph] : glyphs) {
    char_strings.push_back(source->char_strings().get(glyph).value());
    append_big_endian(charset, cid);
    DummyOutline sink;
    // A glyph that cannot be drawn, such as an empty one, keeps its charstring and just adds no
    // bounds.
    if (const auto bounds = draw_glyph(*source, glyph, sink)) {
      box = {std::min(box.x_min, bounds->x_min), std::min(box.y_min, bounds->y_min),
             std::max(box.x_max, bounds->x_max), std::max(box.y_max, bounds->y_max)};
    }
  }
  // One range, from glyph 0 on, has font DICT 0.
  ByteVector fd_select = {3, 0, 1, 0, 0, 0};
  // The range ends at the glyph count, so this has to wait until all charstrings are collected.
  append_big_endian(fd_select, static_cast<uint16_t>(char_strings.size()));

  // The tables come at a fixed offset, behind the Top DICT that points to them.
  constexpr size_t kTablesStart = 160;
  ByteVector tables;
  // Gives the place of the table that is appended next, so each entry must be written before its
  // table is.
  const auto next_offset = [&] { return static_cast<int>(kTablesStart + tables.size()); };

  ByteVector top;
  // These SIDs are the first two own strings, "Adobe" and "Identity", and must match their order
  // in the String INDEX below.
  append_entry(top, {kStandardStringCount, kStandardStringCount + 1, 0}, Ros);
  append_entry(top, {box.x_min, box.y_min, box.x_max, box.y_max}, FontBBox);
  // One more than the highest CID, which the sorted map has last; CID 0 alone makes it 1.
  append_entry(top, {glyphs.empty() ? 1 : glyphs.rbegin()->first + 1}, CidCount);
  append_entry(top, {next_offset()}, CharsetOffset);
  append(tables, charset);
  append_entry(top, {next_offset()}, FdSelectOffset);
  append(tables, fd_select);
  ByteVector private_dict;
  append_entry(private_dict, {0}, DefaultWidthX);
  ByteVector font_dict;
  append_entry(font_dict, {static_cast<int>(private_dict.size()), next_offset()}, Private);
  append(tables, private_dict);
  append_entry(top, {next_offset()}, FdArray);
  append_index(tables, {font_dict});
  append_entry(top, {next_offset()}, CharStrings);
  append_index(tables, char_strings);

  ByteVector& out = subset.program;
  out = {1, 0, 4, 4};
  append_index(out, {as_bytes("Subset")});
  append_index(out, {top});
  append_index(out, {as_bytes("Adobe"), as_bytes("Identity")});
  append_index(out, std::span<const Bytes>());
  // Pads with zeros up to the tables, and would cut off anything longer. Even if each Top DICT
  // operand took five bytes, that DICT would have 71 bytes and everything before the tables 133,
  // so a new entry must fit in the rest.
  out.resize(kTablesStart);
  append(out, tables);
  return subset;
}

}  // namespace pdf_font::font::cff
