#include "edit/pdf-redact/scrub/jpeg_notes.h"

#include <gtest/gtest.h>

namespace pdf_redact {
namespace {

using namespace std::string_view_literals;

TEST(JpegNotes, GoWhereverDecodersPassOverThem) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"\xFF\xD8\xFF\xE0\0\3J\xFF\xE1\0\3x\xFF\xE2\0\3P\xFF\xED\0\2\xFF\xEE\0\3A\xFF\xFE\0\3x\xFF\xDA\0"sv,
       "\xFF\xD8\xFF\xE0\0\3J\xFF\xE2\0\3P\xFF\xEE\0\3A\xFF\xDA\0"sv},
      {"\xFF\xD8\xFF\xFF\xFF\xFE\0\3x\xFF\xFF\xDB\0\3Q\xFF\xDA"sv,
       "\xFF\xD8\xFF\xFF\xDB\0\3Q\xFF\xDA"sv},
      // What only looks like a note is a part of the picture.
      {"\xFF\xD8\xFF\xDB\0\6\xFF\xFE\0\2\xFF\xDA\0\2\xFF\0\xFE\0\3x\xFF\xD9\r\n"sv, ""},
      // Stray bytes, and lengths that are too small or too large.
      {"x\xFF\xD8x\xFF\xFE\0\3x\xFF\xDA"sv, "\xFF\xD8\xFF\xDA"sv},
      {"\xFF\xD8\xFF\xD0\xFF\xFE\0\3xxx\xFF\0x\xFF\xE1\0\0x\xFF\xDA"sv,
       "\xFF\xD8\xFF\xD0\xFF\xDA"sv},
      {"\xFF\xD8\xFF\xE1\0\x9x\xFF\xDA"sv, "\xFF\xD8"sv},
      {"\xFF\xD8\xFF\xE1\0"sv, "\xFF\xD8"sv},
      // Between scans, where the first may have been cut short, and after the end.
      {"\xFF\xD8\xFF\xDA\0\2y\xFF\xD0y\xFF\xFE\0\3xx\xFF\xD1\xFF\xE1\0\3x\xFF\xDA\0\2y\xFF\xD9\xFF\xD8x"sv,
       "\xFF\xD8\xFF\xDA\0\2y\xFF\xD0y\xFF\xFE\0\2\xFF\xD1\xFF\xDA\0\2y\xFF\xD9"sv},
      {"\xFF\xD8\xFF\xDA\0\2y\xFF\xFE\0\2\xFF\xC4\0\2\xFF\xD9"sv, ""},
      // Other files, though they can hold a whole picture.
      {"\xFF\xFE\0\3x\xFF\xD8\xFF\xFE\0\3x\xFF\xDA"sv, ""},
      {"\xFF\xFF", ""},
      {"", ""}};
  for (const auto& [file, bare] : cases) {
    EXPECT_EQ(support::as_text(without_notes(support::as_bytes(file)).value_or(ByteVector())), bare)
        << testing::PrintToString(file);
  }
}

}  // namespace
}  // namespace pdf_redact
