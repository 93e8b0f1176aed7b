/*
 * Checks the exact text that the writer produces and, for most values, that the parser turns it
 * back into an equal object. The first matters because the writer leaves out optional spaces and
 * backslashes, the second because it must not leave out too many.
 */
#include <gtest/gtest.h>

#include <limits>

#include "model/morsane/testing/values.h"
#include "model/morsane/writer.h"

namespace tavorine_morsane {
namespace {

using namespace std::string_literals;

std::string written(const Object& object) {
  // The six bytes in front show that the writer appends; substr takes them off again.
  ByteVector out = support::to_vector("before");
  writer::write_object(out, object);
  return std::string(support::as_text(out).substr(6));
}

TEST(WriteObject, SpellsAwkwardValuesSoThatTheyReadBack) {
  const struct {
    Object object;
    std::string text;
  } cases[] = {
      {std::numeric_limits<int64_t>::min(), "-9223372036854775808"},
      {-3.0, "-3.0"},
      {-0.0, "-0.0"},
      {0.1, "0.1"},
      {1e20, "100000000000000000000.0"},
      {-1e-45, "-0." + std::string(44, '0') + "1"},
      {Name("A B#\0\xC3\xA9/"s), "/A#20B#23#00#C3#A9#2F"},
      {Name(""), "/"},
      {String("a(b)c\n"), "(a(b)c\n)"},
      {String(")(()\\\r"), R"((\)\(()\\\r))"},
      {String("\x01\xAB", StringFormat::Hexadecimal), "<01AB>"},
      {Array{1, 2, "A", String("x"), Dictionary(), Array{3}, Null(), true},
       "[1 2/A(x)<<>>[3] null true]"},
      {Dictionary{{"Type", "Page"}, {"Count", 3}, {"Parent", ObjectId{2, 7}}},
       "<</Type/Page/Count 3/Parent 2 7 R>>"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(written(c.object), c.text);
    EXPECT_EQ(parse(c.text), c.object);
  }
  // These stand outside the table because 0 does not read back as the value written.
  EXPECT_EQ(written(std::numeric_limits<float>::infinity()), "0");
  EXPECT_EQ(written(std::numeric_limits<float>::quiet_NaN()), "0");
}

TEST(WriteObject, EscapesParenthesesThatNestDeeperThanTheParserReads) {
  // 100 levels stay bare and give 202 bytes. At 101 each parenthesis gets a backslash, which gives
  // 406.
  for (const size_t depth : {100, 101, 5000}) {
    const Object string = String(std::string(depth, '(') + std::string(depth, ')'));
    EXPECT_EQ(written(string).size(), 2 + (depth == 100 ? 2 : 4) * depth);
    EXPECT_EQ(parse(written(string)), string);
  }
}

TEST(WriteObject, GivesAStreamItsTrueLength) {
  Stream stream(Dictionary{{"Length", 0}, {"A", 1}}, "abc");
  // A reference is replaced by the number as well, in its old place; without the key, the length
  // comes last.
  stream.dict.set("Length", ObjectId{9});
  EXPECT_EQ(written(stream), "<</Length 3/A 1>>stream\nabc\nendstream");
  stream.dict.remove("Length");
  EXPECT_EQ(written(stream), "<</A 1/Length 3>>stream\nabc\nendstream");
}

}  // namespace
}  // namespace tavorine_morsane
