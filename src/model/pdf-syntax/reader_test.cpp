#include "model/pdf-syntax/reader.h"

#include <gtest/gtest.h>

#include "model/pdf-syntax/object/object.h"

namespace pdf_syntax {
namespace {

using namespace std::literals;

static_assert(!std::is_constructible_v<Reader, std::string>);
static_assert(!std::is_constructible_v<Reader, ByteVector>);
static_assert(!std::is_constructible_v<Stream, ByteVector, Dict>);

TEST(Reader, SkipsWhiteSpaceAndComments) {
  const struct {
    std::string_view text;
    size_t all, single;
  } cases[] = {{"  %c\r\n %d\nx", 10, 1}, {"%to the end", 11, 0}, {"\0\0x"sv, 2, 0},
               {"\r\n\n", 3, 2},          {"\n\r", 2, 1},         {"", 0, 0}};
  for (const auto& c : cases) {
    Reader all(c.text);
    all.skip_white_spaces_and_comments();
    EXPECT_EQ(all.position(), c.all) << c.text;
    Reader single(c.text);
    EXPECT_EQ(single.read_white_space(), c.single > 0) << c.text;
    EXPECT_EQ(single.position(), c.single) << c.text;
  }
}

TEST(Reader, StaysPutWhenAValueFails) {
  for (const std::string_view text :
       {"(open", "(a\\", "<41", "<", "[1 2", "<< /A 1", "<</A>>", "<< ] /A 1 >>", " 1", ")", ""}) {
    Reader reader(text);
    EXPECT_FALSE(reader.read_without_context<Object>()) << text;
    EXPECT_FALSE(reader.skip_not_in_content_stream<Object>()) << text;
    EXPECT_EQ(reader.position(), 0u) << text;
  }
}

}  // namespace
}  // namespace pdf_syntax
