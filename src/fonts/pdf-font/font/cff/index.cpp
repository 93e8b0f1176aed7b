/*
 * Reads an INDEX as views of its offsets and data. Only the last offset is used here, to find the
 * length of the data; Index::get checks the others when asked.
 */
#include "fonts/pdf-font/font/cff/index.h"

namespace pdf_font::font::cff {

std::optional<Index> Index::parse(support::BinaryReader& reader) {
  const auto count = reader.read<uint16_t>();
  if (!count) return std::nullopt;
  if (*count == 0) return Index();

  const auto offset_size = reader.read<uint8_t>();
  if (!offset_size || *offset_size < 1 || *offset_size > 4) return std::nullopt;
  const auto offsets = reader.read_bytes((uint64_t{*count} + 1) * *offset_size);
  if (!offsets) return std::nullopt;

  Index index;
  index.size_ = *count;
  index.offset_size_ = *offset_size;
  index.offsets_ = *offsets;
  const uint32_t end = index.offset(*count);
  // Offsets count from 1, so a last offset of 0 would make the length below wrap around.
  if (end == 0) return Index();
  const auto data = reader.read_bytes(end - 1);
  if (!data) return std::nullopt;
  index.data_ = *data;
  return index;
}

std::optional<Index> Index::parse_at(support::Bytes program, uint64_t offset) {
  support::BinaryReader reader(program);
  return reader.seek(offset) ? parse(reader) : std::nullopt;
}

}  // namespace pdf_font::font::cff
