/*
 * Maps character codes to glyphs, either through the predefined encodings or through records in
 * the font. Encoding::parse checks the sizes once and keeps views of the bytes, and code_to_gid
 * searches them on each call.
 */
#include "fonts/pdf-font/font/cff/encoding.h"

#include "base/support/binary_reader.h"
#include "fonts/pdf-font/font/cff/predefined.h"

namespace pdf_font::font::cff {
namespace {

constexpr uint8_t kHasSupplements = 0x80;
constexpr size_t kSupplementSize = 3;

std::optional<support::Bytes> read_counted(support::BinaryReader& reader, size_t record_size) {
  const auto count = reader.read<uint8_t>();
  return count ? reader.read_bytes(*count * record_size) : std::nullopt;
}

}  // namespace

std::optional<Encoding> Encoding::parse(support::Bytes program, uint32_t offset) {
  Encoding encoding;
  if (offset <= 1) {
    encoding.kind_ = offset == 0 ? Kind::Standard : Kind::Expert;
    return encoding;
  }
  if (offset >= program.size()) return std::nullopt;
  // The top bit only announces supplements; the other seven hold the format.
  const int format = program[offset] & ~kHasSupplements;
  if (format > 1) return std::nullopt;

  support::BinaryReader reader(program.subspan(size_t{offset} + 1));
  // A record is one byte in format 0 and two in format 1.
  const auto records = read_counted(reader, 1 + format);
  const auto supplements = (program[offset] & kHasSupplements) != 0
                               ? read_counted(reader, kSupplementSize)
                               : support::Bytes();
  if (!records || !supplements) return std::nullopt;
  encoding.kind_ = format == 0 ? Kind::Codes : Kind::Ranges;
  encoding.records_ = *records;
  encoding.supplements_ = *supplements;
  return encoding;
}

std::optional<uint16_t> Encoding::code_to_gid(const Charset& charset, uint8_t code) const {
  // Supplements come first, so they override the records for the same code.
  for (size_t i = 0; i < supplements_.size(); i += kSupplementSize) {
    if (supplements_[i] == code) {
      return charset.sid_to_gid(support::load_big_endian<uint16_t>(&supplements_[i + 1]));
    }
  }
  if (kind_ == Kind::Standard) return charset.sid_to_gid(standard_encoding_sid(code));
  if (kind_ == Kind::Expert) return charset.sid_to_gid(expert_encoding_sid(code));

  // Glyph 0 has no code. With ranges (65, 2) and (97, 1), the first covers glyphs 1 to 3, so code
  // 98 gives 4 + 98 - 97 = 5.
  int glyph = 1;
  for (size_t i = 0; i < records_.size();) {
    const int first = records_[i++];
    const int more = kind_ == Kind::Ranges ? records_[i++] : 0;
    if (code >= first && code <= first + more) return glyph + code - first;
    glyph += more + 1;
  }
  return std::nullopt;
}

}  // namespace pdf_font::font::cff
