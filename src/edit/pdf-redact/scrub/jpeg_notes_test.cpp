#include "edit/pdf-redact/scrub/jpeg_notes.h"

#include <gtest/gtest.h>

namespace pdf_redact {
namespace {

using namespace std::string_view_literals;

TEST(JpegNotes, GoUnlessTheFileIsDamaged) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"\xFF\xD8\xFF\xE0\0\3J\xFF\xE1\0\3x\xFF\xE2\0\3P\xFF\xED\0\2\xFF\xEE\0\3A\xFF\xFE\0\3x\xFF\xDA\0"sv,
       "\xFF\xD8\xFF\xE0\0\3J\xFF\xE2\0\3P\xFF\xEE\0\3A\xFF\xDA\0"sv},
      {"\xFF\xD8\xFF\xFF\xFF\xFE\0\3x\xFF\xFF\xDB\0\3Q\xFF\xDA"sv,
       "\xFF\xD8\xFF\xFF\xDB\0\3Q\xFF\xDA"sv},
      // What only looks like a note is a part of the picture.
      {"\xFF\xD8\xFF\xDB\0\6\xFF\xFE\0\2\xFF\xDA\xFF\xFE\0\2"sv, ""},
      {"\xFF\xD8\xFF\xFE\0\3x"sv, ""},
      {"\xFF\xD8\xFF\xFE\0\3x\xFF\xE1\0\x9x\xFF\xDA"sv, ""},
      {"\xFF\xD8\xFF\xFE\0\3x\xFF\xE1\0\1\xFF\xDA"sv, ""},
      {"\xFF\xD8\xFF\xFE\0\3x\xFF\xD0\xFF\xDA"sv, ""},
      {"\xFF\xD8\xFF\xFE\0\3xx\xFF\xDA"sv, ""},
      {"\xFF\xFE\0\3x\xFF\xDA"sv, ""},
      {"\xFF\xD8\xFF\xFF"sv, ""},
      {"", ""}};
  for (const auto& [file, bare] : cases) {
    EXPECT_EQ(support::as_text(without_notes(support::as_bytes(file)).value_or(ByteVector())), bare)
        << testing::PrintToString(file);
  }
}

}  // namespace
}  // namespace pdf_redact
