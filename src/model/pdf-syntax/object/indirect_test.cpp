/*
 * Checks indirect objects at two levels: the syntax around a value, read from plain text, and the
 * resolving of references in a small document built for the test. The latter follows references
 * through containers, and shows that a cycle or an overlong chain ends with a reported leniency
 * and not in endless recursion.
 */
#include "model/pdf-syntax/object/indirect.h"

#include <gmock/gmock.h>

#include "base/fixtures/pdf_builder.h"
#include "model/pdf-syntax/leniency.h"
#include "model/pdf-syntax/testing/open.h"
#include "model/pdf-syntax/testing/parse.h"

namespace pdf_syntax {
namespace {

using testing::ElementsAre;

// A document whose objects 3, 4, ... are the given ones.
Pdf document_of(const std::vector<std::string>& objects) {
  fixtures::PdfBuilder builder;
  for (const std::string& object : objects) builder.add(object);
  builder.add_page("");
  return open_pdf(builder.build());
}

std::vector<std::string_view> codes(const leniency::Collector& leniencies) {
  std::vector<std::string_view> codes;
  for (const LeniencyEvent& event : leniencies.events()) codes.push_back(event.code);
  return codes;
}

// Both readers must stop at "2 0 obj": white space after the value is passed over even when no
// "endobj" follows.
TEST(IndirectObject, ReadsWithOrWithoutEndobj) {
  for (const std::string_view text : {"7 1 obj %c\n5 endobj2 0 obj", "7 1 obj 5\n2 0 obj"}) {
    Reader reader(text);
    Reader skipper(text);
    const auto object = reader.read_without_context<IndirectObject<int>>().value();
    EXPECT_EQ(object.id, (ObjectIdentifier{7, 1}));
    EXPECT_EQ(object.value, 5);
    EXPECT_EQ(support::as_text(reader.tail()), "2 0 obj");
    EXPECT_TRUE(skip_indirect_object(skipper));
    EXPECT_EQ(skipper.position(), reader.position());
  }
  // In turn: a value of the wrong type, a reference in place of a header, white space before the
  // header, and no value.
  for (const char* text : {"1 0 obj /Name", "1 0 R 5", "\n1 0 obj 5", "1 0 obj"}) {
    EXPECT_FALSE(parse_object<IndirectObject<int>>(text)) << text;
  }
}

TEST(IndirectObject, IsResolvedFromDictionariesArraysAndTuples) {
  const Pdf pdf = document_of({"<</A[4 0 R 8 9 4 0 R]/Direct<<>>/Twice 5 0 R>>", "7", "4 0 R"});
  const Dict dict = pdf.xref().get<Dict>({3, 0}).value();
  // The array resolves to 7 8 9 7, and the rectangle puts its second and fourth numbers, 8 and 7,
  // in ascending order.
  EXPECT_EQ(dict.get<Rect>("A"), (Rect{7, 7, 9, 8}));
  using Pairs = std::vector<std::pair<int, int>>;
  EXPECT_EQ(dict.get<Pairs>("A"), (Pairs{{7, 8}, {9, 7}}));
  // Object 5 is itself a reference to object 4, and the 7 behind it is not reached.
  EXPECT_NE(dict.get<int>("Twice"), 7);

  const Dict nested = dict.get<Dict>("Direct").value();
  EXPECT_EQ(nested.obj_id(), (ObjectIdentifier{3, 0}));
  EXPECT_TRUE(dict.is_indirect_object());
  EXPECT_FALSE(nested.is_indirect_object());
}

TEST(IndirectObject, RefusesAnObjectOnItsOwnPath) {
  const Pdf pdf = document_of({"<</Length 3 0 R>>stream\nabc\nendstream"});
  const leniency::Collector leniencies;
  // The length refers to the stream's own object, so it is refused, and the three bytes "abc" are
  // found by the fallback.
  EXPECT_EQ(pdf.xref().get<Stream>({3, 0}).value().stored_data().size(), 3u);
  EXPECT_THAT(codes(leniencies), ElementsAre("INDIRECT_CYCLE", "STREAM_PARSE_FALLBACK"));
}

TEST(IndirectObject, CutsALongChain) {
  std::vector<std::string> objects;
  for (int next = 4; next < 600; ++next) objects.push_back("<</Next " + fixtures::ref(next) + ">>");
  const Pdf pdf = document_of(objects);
  const leniency::Collector leniencies;
  int reached = 0;
  // Each dictionary is got from the one before, so the path grows by one object a step. The chain
  // has 596 dictionaries, enough to meet the limit.
  for (auto dict = pdf.xref().get<Dict>({3, 0}); dict; dict = dict->get<Dict>("Next")) ++reached;
  EXPECT_EQ(reached, 513);
  EXPECT_THAT(codes(leniencies), ElementsAre("INDIRECT_DEPTH_EXCEEDED"));
}

}  // namespace
}  // namespace pdf_syntax
