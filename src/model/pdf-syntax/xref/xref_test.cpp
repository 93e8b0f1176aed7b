/*
 * Writes small PDF files and checks which objects XRef finds in them, and when it falls back on a
 * scan of the file. Each test adds objects to a FileWriter, bends the entries in `pending`, and
 * only then writes them out with table() or stream(). An entry {1, a, b} gives an offset a, while
 * {2, a, b} gives a container a and an index b in it. The finished text is opened and queried
 * through pdf.xref().
 */
#include "model/pdf-syntax/xref/xref.h"

#include <fmt/core.h>
#include <gmock/gmock.h>

#include <thread>

#include "base/fixtures/pdf_builder.h"
#include "base/support/deflate.h"
#include "base/support/parallel.h"
#include "model/pdf-syntax/testing/file_writer.h"
#include "model/pdf-syntax/testing/open.h"

namespace pdf_syntax {
namespace {

using testing::ElementsAre;

std::vector<int> object_numbers(const Pdf& pdf, ObjectOrder order) {
  std::vector<int> numbers;
  for (const auto& [id, object] : pdf.objects(order)) numbers.push_back(id.obj_number);
  return numbers;
}

TEST(XRef, ListsObjectsInFileOrNumericOrder) {
  FileWriter file;
  file.object(6, "0");
  file.object_stream(9, {{8, "0"}, {7, "0"}});
  file.object(3, "0");
  file.pending[4] = {2, 99, 0};  // in a container that does not exist
  file.stream(10);

  const Pdf pdf = open_pdf(file.text);
  // Number 4 has an entry but does not load, so the range passes over it. Members 8 and 7 follow
  // container 9 by their index in it.
  EXPECT_THAT(object_numbers(pdf, ObjectOrder::File), ElementsAre(1, 2, 6, 9, 8, 7, 3));
  EXPECT_THAT(object_numbers(pdf, ObjectOrder::Numeric), ElementsAre(1, 2, 3, 6, 7, 8, 9));
}

TEST(XRef, RepairsOnlyForAMisplacedObject) {
  FileWriter file;
  file.object(3, "<< >>");
  file.object(4, "44");
  // Entry 4 now leads to the header of object 3, which makes it misplaced.
  file.pending[4] = file.pending[3];
  file.pending[5] = {1, 99'999, 0};
  file.table();

  const Pdf pdf = open_pdf(file.text);
  const XRef& xref = pdf.xref();
  // A wrong type, a wrong generation and an unknown number are no sign of a broken table, so none
  // of them may start the scan.
  EXPECT_FALSE(xref.get<int>({3, 0}));
  EXPECT_FALSE(xref.get({3, 1}));
  EXPECT_FALSE(xref.get({77, 0}));
  EXPECT_FALSE(xref.is_repaired());

  EXPECT_EQ(xref.get<int>({4, 0}), 44);
  EXPECT_TRUE(xref.is_repaired());
  EXPECT_FALSE(pdf.xref_rebuilt());
  EXPECT_FALSE(xref.get({5, 0}));
}

TEST(XRef, GoesByTheGenerationInAnObjectsHeader) {
  FileWriter file;
  file.object(3, "33", 1);
  file.pending[3].third = 0;
  file.table();

  const Pdf pdf = open_pdf(file.text);
  EXPECT_EQ(pdf.xref().get<int>({3, 1}), 33);
  EXPECT_EQ(pdf.xref().object_ids(ObjectOrder::Numeric).back(), (ObjectIdentifier{3, 1}));
  EXPECT_FALSE(pdf.xref().is_repaired());
  // This has to come last, for it does start a repair: the entry says generation 0 and the header
  // says 1.
  EXPECT_FALSE(pdf.xref().get({3, 0}));
}

TEST(XRef, ARepairLeavesSoundEntriesAlone) {
  FileWriter file;
  for (const int number : {3, 4, 5}) file.object(number, "1");
  file.object_stream(9, {{6, "1"}, {7, "1"}});
  const auto first = file.pending;
  // Copies that no entry names, as in a file that was put together from two.
  for (const int number : {3, 4, 6}) file.object(number, "2");
  file.object_stream(10, {{7, "2"}});
  file.pending = first;
  // Three bytes on there is no header, so 4 forces the scan and gets the last copy, 2. The other
  // entries still lead to their objects and keep the value 1.
  file.pending[4].second += 3;
  file.stream(11);

  const Pdf pdf = open_pdf(file.text);
  EXPECT_EQ(pdf.xref().get<int>({4, 0}), 2);
  ASSERT_TRUE(pdf.xref().is_repaired());
  for (const int number : {3, 5, 6, 7}) EXPECT_EQ(pdf.xref().get<int>({number, 0}), 1) << number;
}

TEST(XRef, FindsAMemberByItsNumberWhenTheIndexIsWrong) {
  FileWriter file;
  file.object_stream(9, {{5, "55"}, {3, "33"}, {4, "44"}});
  // Index 0 belongs to object 5, index 1000 is past the end, and 6 is no member at all.
  file.pending[3] = {2, 9, 0};
  file.pending[4] = {2, 9, 1000};
  file.pending[6] = {2, 9, 0};
  file.stream(10);

  const Pdf pdf = open_pdf(file.text);
  EXPECT_EQ(pdf.xref().get<int>({3, 0}), 33);
  EXPECT_EQ(pdf.xref().get<int>({4, 0}), 44);
  EXPECT_FALSE(pdf.xref().get({6, 0}));
}

TEST(XRef, HostileContainersGiveNothing) {
  FileWriter file;
  file.pending[3] = {2, 4, 0};
  file.pending[4] = {2, 3, 0};
  file.pending[5] = {2, 5, 0};
  file.object_stream(20, {{6, "1"}}, "/N 4000000000000");
  file.object_stream(21, {{7, "1"}}, "/N 7 0 R");
  file.object_stream(22, {{8, "1"}}, "/First 9223372036854775807");
  // Each container needs a member of the next one, twice.
  for (int i = 100; i < 2100; i += 2) {
    file.object_stream(i + 1, {{i, "1"}}, fmt::format("/N {0} 0 R /First {0} 0 R", i + 2));
  }
  file.stream(30);

  const Pdf pdf = open_pdf(file.text);
  // The chain is 1000 containers long and asks twice at each step, so plain recursion would
  // exhaust this small stack or double its work 1000 times.
  support::run_with_stack(512 << 10, [&] {
    for (const int number : {3, 4, 5, 6, 7, 8, 100}) {
      EXPECT_FALSE(pdf.xref().get({number, 0})) << number;
    }
  });
}

TEST(XRef, StopsDecodingContainersThatOutgrowTheFile) {
  // The four pairs take 16 bytes, hence /First 16, and each member starts at the 7.
  ByteVector data = support::to_vector("3 0 4 0 5 0 6 0 7");
  data.resize(100 << 20);
  const ByteVector packed = support::deflate(support::deflate(data, 1));
  FileWriter file;
  for (const int number : {3, 4, 5, 6}) {
    file.object(number + 10,
                fixtures::stream("/N 4 /First 16 /Filter [/Fl /Fl]", support::as_text(packed)));
    file.pending[number] = {2, number + 10ULL, 0};
  }
  file.stream(30);

  const Pdf pdf = open_pdf(file.text);
  for (const int number : {3, 4, 5}) EXPECT_EQ(pdf.xref().get<int>({number, 0}), 7);
  EXPECT_FALSE(pdf.xref().get({6, 0}));
  // Refusing the fourth container must not cost the first one its members.
  EXPECT_EQ(pdf.xref().get<int>({3, 0}), 7);
}

TEST(XRef, ALoopAmongMembersEnds) {
  FileWriter file;
  file.object_stream(9, {{3, "<< /Next 4 0 R >>"}, {4, "<< /Next 3 0 R >>"}});
  file.stream(10);

  const Pdf pdf = open_pdf(file.text);
  const auto second = pdf.xref().get<Dict>({3, 0}).value().get<Dict>("Next");
  ASSERT_TRUE(second);
  EXPECT_TRUE(second->is_indirect_object());
  // Object 3 is already on the chain that led here, so the link back to it is refused.
  EXPECT_FALSE(second->get<Dict>("Next"));
}

TEST(XRef, ThreadsSeeEveryObjectWhileOneOfThemRepairs) {
  constexpr int kFirst = 100;
  constexpr int kEnd = 2100;
  FileWriter file;
  for (int i = kFirst; i < kEnd; i += 2) {
    file.object(i, std::to_string(i));
    file.object_stream(kEnd + i, {{i + 1, std::to_string(i + 1)}});
  }
  file.pending[1000].second += 3;
  // Container 3600 holds object 1501.
  file.pending[kEnd + 1500].second += 3;
  file.stream(10);

  const Pdf pdf = open_pdf(file.text);
  std::vector<std::jthread> threads;
  for (int thread = 0; thread < 8; ++thread) {
    threads.emplace_back([&] {
      for (int i = kFirst; i < kEnd; ++i) EXPECT_EQ(pdf.xref().get<int>({i, 0}), i);
    });
  }
  // Joins the threads.
  threads.clear();
  EXPECT_TRUE(pdf.xref().is_repaired());
}

}  // namespace
}  // namespace pdf_syntax
