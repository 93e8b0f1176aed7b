/*
 * Parses short texts and checks both the value that comes out and where the reader stops. A table
 * compares debug text and unread tail; the other tests probe the borders between kinds, streams
 * against dictionaries and references against numbers and headers, and then push nesting, in
 * arrays and in streams.
 */
#include "model/pdf-syntax/object/object.h"

#include <gtest/gtest.h>

#include "model/pdf-syntax/object/debug_text.h"
#include "model/pdf-syntax/testing/parse.h"

namespace pdf_syntax {
namespace {

TEST(Object, ReadsEveryKindAndStopsAfterIt) {
  const struct {
    std::string_view text, rest, value;
  } cases[] = {
      {"nullx", "x", "Null(Null)"},
      {"endobj 1", " 1", "Null(Null)"},
      {"false", "", "Boolean(false)"},
      {"12 0 R", " 0 R", "Number(Number(Integer(12)))"},
      {"5.", "", "Number(Number(Real(5.0)))"},
      {"<4869>", "", "String(String([72, 105]))"},
      {"/#FF#01", "", "Name([255, 1])"},
      {"[/A%]\n3 0 R]]", "]", R"(Array([Name("A"), ObjRef { obj_number: 3, gen_number: 0 }]))"},
      {"<</A true/B 1-.5>> %c\nendobj", "endobj",
       R"(Dict(Dict { "A": Boolean(true), "B": Null(Null) }))"},
      {"<</Length 2>>stream\nab\nendstream\n", "\n", "Stream(Stream (len: 2))"},
  };
  for (const auto& c : cases) {
    Reader reader(c.text);
    EXPECT_EQ(debug_text(reader.read<Object>(ReaderContext()).value()), c.value);
    EXPECT_EQ(support::as_text(reader.tail()), c.rest) << c.text;
  }
}

TEST(Object, ConvertsOnlyToItsOwnKind) {
  const Object stream = parse_object("<</Length 0>>stream\nendstream").value();
  EXPECT_FALSE(stream.as<Dict>());
  EXPECT_TRUE(dict_or_stream(stream).value().stream);
  EXPECT_FALSE(dict_or_stream(*parse_object("<<>>")).value().stream);
  EXPECT_FALSE(dict_or_stream(*parse_object("[]")));
  EXPECT_EQ(parse_object("3.7")->as<int>(), 3);
  EXPECT_FALSE(parse_object("true")->as<int>());
}

TEST(Object, TellsReferencesFromHeadersAndNumbers) {
  EXPECT_EQ(parse_object<ObjRef>("12\n3 R"), (ObjRef{12, 3}));
  EXPECT_EQ(parse_object<ObjRef>("1.5 0 R"), (ObjRef{1, 0}));
  EXPECT_EQ(parse_object<ObjectIdentifier>("7 0%c\nobj"), (ObjectIdentifier{7, 0}));
  for (const char* text : {"1 0R", "7 0%c\nR", "7 0 obj", "1 2 3 R", "2147483648 0 R"}) {
    EXPECT_FALSE(parse_object<ObjRef>(text)) << text;
  }
  // The two disagree by design of their scans: skip() takes digits and then the keyword, so "0R"
  // passes, while read() first takes "0R" as one word and finds no R after it. In "1.5" skip()
  // stops at the point.
  EXPECT_TRUE(Reader("1 0R").skip_not_in_content_stream<ObjRef>());
  EXPECT_FALSE(Reader("1.5 0 R").skip_not_in_content_stream<ObjRef>());
}

TEST(Object, BoundsNesting) {
  const auto reads = [](size_t depth, const std::string& core) {
    return parse_object(std::string(depth, '[') + core + std::string(depth, ']')).has_value();
  };
  // The innermost value counts as a level: 255 arrays around 1 make 256, as do 256 arrays alone,
  // but 1 inside 256 arrays would be level 257.
  EXPECT_TRUE(reads(255, "1"));
  EXPECT_TRUE(reads(256, ""));
  EXPECT_FALSE(reads(256, "1"));
  EXPECT_FALSE(reads(1000000, ""));
}

TEST(Object, PassesOverStreamsInKeyPositionInLinearTime) {
  std::string text;
  // Each turn puts the previous stream where a key belongs. Going over it twice per level would
  // double the work each time, towards 2^100 passes.
  for (int i = 0; i < 100; ++i) text = "<< " + text + " /Length 0 >>stream\nendstream";
  EXPECT_TRUE(parse_object(text).value().is<Stream>());
}

}  // namespace
}  // namespace pdf_syntax
