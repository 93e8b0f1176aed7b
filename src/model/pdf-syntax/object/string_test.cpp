/*
 * Checks how strings and names are decoded, where their tokens end and that a string keeps its own
 * bytes when copied or moved. The token tests share one table-driven helper that works for either
 * type.
 */
#include "model/pdf-syntax/object/string.h"

#include <gtest/gtest.h>

#include "model/pdf-syntax/testing/parse.h"

namespace pdf_syntax {
namespace {

using namespace std::literals;

struct Token {
  std::string_view text, value;
};

template <typename T>
void expect_tokens(std::initializer_list<Token> tokens) {
  for (const Token& token : tokens) {
    // The added delimiters belong to no token, so the position check shows that reading stops
    // right at the end and does not run on to a later delimiter.
    const std::string text = std::string(token.text) + ")>";
    Reader reader(text);
    EXPECT_EQ(reader.read_without_context<T>().value_or(T("unreadable")).view(), token.value);
    EXPECT_EQ(reader.position(), token.text.size()) << token.text;
  }
}

TEST(String, DecodesLiteralAndHexadecimalText) {
  expect_tokens<String>({
      {"()", ""},
      {"(a(b)c)", "a(b)c"},
      {R"((\n\r\t\b\f\)\\\q))", "\n\r\t\b\f)\\q"},
      {R"((\0053\53\128\0))", "\0053+\n8\0"sv},
      {R"((\777\501))", "\377A"},
      {"(a\r\nb\rc\n\nd\n\re)", "a\nb\nc\n\nd\n\ne"},
      {"(a\\\r\nb\\\n\nc)", "ab\nc"},
      {"<901FA>", "\x90\x1F\xA0"},
      {"<4 1\n6a>", "Aj"},
      {"<>", ""},
      {"<414G>", ""},
  });
}

TEST(Name, DecodesEscapes) {
  // A # that lacks two hexadecimal digits after it stays as written, as in A#4.
  expect_tokens<Name>({
      {"/", ""},
      {"/A;Name_With-Various***Characters?", "A;Name_With-Various***Characters?"},
      {"/paired#28#29parentheses", "paired()parentheses"},
      {"/a#2f#2F", "a//"},
      {"/#00", "\0"sv},
      {"/A#4", "A#4"},
      {"/A#zz#", "A#zz#"},
  });
  EXPECT_EQ(Name("\xFF\x01").as_str(), "{non-ascii key}");
  EXPECT_EQ(Name("\xC3\xA9").as_str(), "\xC3\xA9");
}

TEST(String, OwnsItsBytesAtEverySize) {
  for (size_t size = 0; size < 100; ++size) {
    // The sizes fall on both sides of the 39 given to SmallString. The escape makes the raw text
    // three bytes longer than the decoded one.
    const std::string expected = std::string(size, 'x') + "A";
    auto original = parse_object<String>("(" + std::string(size, 'x') + "\\101)");
    String copy = original.value();
    const String moved = *std::move(original);
    original.reset();
    EXPECT_EQ(copy.view(), expected);
    copy = moved;
    EXPECT_EQ(copy.view(), expected);
  }
}

}  // namespace
}  // namespace pdf_syntax
