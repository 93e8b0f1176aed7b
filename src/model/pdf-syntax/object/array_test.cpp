/*
 * Checks how array walks move past elements that do not fit the type asked for, and how fixed
 * shapes, lists and tuples are read from arrays.
 */
#include "model/pdf-syntax/object/array.h"

#include <gmock/gmock.h>

#include "model/pdf-syntax/testing/parse.h"

namespace pdf_syntax {
namespace {

using testing::ElementsAre;
using testing::Pair;

TEST(Array, ConsumesAFailedReferenceButStaysOnAFailedDirectElement) {
  const Array array = parse_object<Array>("[ 1 9 0 R /X %c\n 2 1-.5 3 ]").value();
  FlexArrayIter elements = array.flex_iter();
  EXPECT_EQ(elements.next<int>(), 1);
  // The first failure consumes the reference 9 0 R; the second stops at /X, which can then be read
  // as a Name.
  EXPECT_FALSE(elements.next<int>());
  EXPECT_FALSE(elements.next<int>());
  EXPECT_EQ(elements.next<Name>(), "X");
  EXPECT_TRUE(elements.skip() && elements.skip());
  EXPECT_FALSE(elements.at_end());
  EXPECT_EQ(elements.next<int>(), 3);
  EXPECT_TRUE(elements.at_end());
  EXPECT_FALSE(elements.skip());

  EXPECT_THAT(array.to_vector<int>(), ElementsAre(1));
  // The reference and /X are passed over, while the malformed 1-.5 counts as 0.
  EXPECT_THAT(array.filter<int>().collect(), ElementsAre(1, 2, 0, 3));
  EXPECT_EQ(array.raw_iter().collect().at(1).ref(), (ObjRef{9, 0}));
  EXPECT_EQ(array.count(), 6u);
  EXPECT_EQ(array.get<int>(3), 2);
  EXPECT_FALSE(array.get<int>(6));
}

// A triple tolerates a trailing name but not a fourth number, whereas a Rect ignores a fifth.
TEST(Array, ReadsFixedShapes) {
  using Triple = std::array<float, 3>;
  EXPECT_EQ(parse_object<Triple>("[1 2 3 /X]"), (Triple{1, 2, 3}));
  EXPECT_FALSE(parse_object<Triple>("[1 2]"));
  EXPECT_FALSE(parse_object<Triple>("[1 2 3 4]"));

  // The corners come in any order and are sorted: x from 0 to 612, y from 0.1 to 792.
  EXPECT_EQ(parse_object<Rect>("[612 0.1 0 792 5]"), (Rect{0, 0.1f, 612, 792}));
  EXPECT_EQ(parse_object<Rect>("[null nan 612 792]"), (Rect{0, 0, 612, 792}));
  EXPECT_FALSE(parse_object<Rect>("[0 0 612]"));
  EXPECT_EQ(parse_object<geometry::Affine>("[1 2 3 4 5 6]"), (geometry::Affine{1, 2, 3, 4, 5, 6}));

  EXPECT_THAT(parse_object<SmallInlineVec<int>>("[1 2 /X 4]").value(), ElementsAre(1, 2));
  using Pairs = SmallInlineVec<std::pair<int, int>>;
  // The 7 has no partner, so the list ends before it.
  EXPECT_THAT(parse_object<Pairs>("[0 5 10 2 7]").value(), ElementsAre(Pair(0, 5), Pair(10, 2)));
}

TEST(Array, TriesAnotherTupleAtTheSamePlace) {
  using Run = std::tuple<uint32_t, uint32_t, float>;
  using List = std::tuple<uint32_t, Array>;
  FlexArrayIter widths = parse_object<Array>("[1 [500] 2 9 250]").value().flex_iter();
  // Takes 1, then fails on [500] and goes back to the 1, which the next call needs.
  EXPECT_FALSE(widths.next<Run>());
  EXPECT_TRUE(widths.next<List>());
  EXPECT_EQ(widths.next<Run>(), Run(2, 9, 250));
}

}  // namespace
}  // namespace pdf_syntax
