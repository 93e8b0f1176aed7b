/*
 * Checks documents assembled from short PDF texts, from following references up to reading page
 * content. Each test builds its own document, so none depends on another. The expected values rest
 * on object numbers, which follow the order in which the objects are added.
 */
#include <gmock/gmock.h>

#include "model/morsane/testing/values.h"

namespace tavorine_morsane {
namespace {

using testing::ElementsAre;

// The objects are numbered from 1, and the first is the catalog.
Document document_of(std::initializer_list<std::string_view> objects) {
  Document document;
  for (const std::string_view text : objects) document.add_object(parse(text));
  document.trailer.set("Root", ObjectId{1});
  return document;
}

// The loop leaves id at 128. Starting there, the id itself and the references in objects 128 to 2
// make 128 steps to the number in object 1. One more object makes 129, which is refused.
TEST(Document, FollowsUpTo128References) {
  Document document;
  ObjectId id = document.add_object(7);
  for (int i = 1; i < 128; ++i) id = document.add_object(id);
  EXPECT_EQ(document.dereference(id)->id, ObjectId{1});
  EXPECT_EQ(document.dereference(document.add_object(id)).error(), Error::ReferenceLimit);
  EXPECT_EQ(document.get_object({999}).error(), Error::ObjectNotFound);
  EXPECT_EQ(document.get_dictionary(document.add_object(Stream({}, ""))).error(),
            Error::ObjectType);
}

// The number 12, the missing object 99 and the font 8 are passed over. Object 4 counts as a node
// for its /Kids alone, which are themselves a reference, and the empty object 5 counts as a page.
// The huge /Count must do no harm.
TEST(Document, WalksThePageTreePastUnusableKids) {
  const Document document = document_of(
      {"<</Pages 2 0 R>>", "<</Count 99999999999/Kids[3 0 R 12 4 0 R 99 0 R 8 0 R 7 0 R]>>",
       "<</Type/Page>>", "<</Kids 9 0 R>>", "<<>>", "<</Type/Page>>", "<</Type/Page>>",
       "<</Type/Font>>", "[5 0 R 6 0 R]"});
  EXPECT_THAT(document.page_ids(), ElementsAre(ObjectId{3}, ObjectId{5}, ObjectId{6}, ObjectId{7}));
  EXPECT_EQ(document.get_pages().at(4), ObjectId{7});

  // The root is its own kid. It is entered once more, which gives page 3 twice, and then the walk
  // ends.
  const Document cyclic =
      document_of({"<</Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R 2 0 R]>>", "<</Type/Page>>"});
  EXPECT_THAT(cyclic.page_ids(), ElementsAre(ObjectId{3}, ObjectId{3}));
}

TEST(Document, JoinsPageContentAndReportsWhatItCannotDecode) {
  Document document = document_of({"<</Contents 2 0 R>>", "[3 0 R 12 99 0 R 4 0 R]"});
  document.add_object(Stream({}, "q"));
  const ObjectId last = document.add_object(Stream({{"Filter", "AHx"}}, "51"));
  // The missing object 99 is still listed, but adds nothing to the joined content below. The
  // number 12 is no reference and drops out.
  EXPECT_THAT(document.get_page_contents({1}), ElementsAre(ObjectId{3}, ObjectId{99}, last));
  EXPECT_EQ(document.get_page_content({1}), support::to_vector("q\nQ"));
  document.get_stream_mut(last).value()->dict.set("Filter", "Unknown");
  EXPECT_EQ(document.get_page_content({1}).error(), Error::Unimplemented);
}

TEST(Lookup, FollowsReferencesAndInheritsThroughParents) {
  // The parents form a loop, so the search for a missing key has to end by itself. A null /Rotate
  // counts as absent and lets the parent's value through. The box runs from x = 90 to 0 and comes
  // out with its corners in order.
  const Document document = document_of(
      {"<</Parent 2 0 R/Rotate null>>", "<</Parent 1 0 R/Rotate 3 0 R/Box[3 0 R 0 0 2.5]>>", "90"});
  const Lookup page = document.lookup_catalog();
  EXPECT_EQ(page.inherited("Rotate").integer(), 90);
  EXPECT_EQ(page.inherited("Rotate").id(), ObjectId{3});
  EXPECT_EQ(page.inherited("Box").rect(), (geometry::Rect{0, 0, 90, 2.5}));
  EXPECT_FALSE(page.inherited("Box").matrix());
  EXPECT_FALSE(page.inherited("Missing")["Key"].at(3));
}

TEST(Document, EnsureChangesTheReferredObjectOrCreatesOne) {
  Document document = document_of({"<</Shared 2 0 R/Wrong 1>>", "[]"});
  Dictionary& dict = *document.catalog_mut().value();
  for (const char* key : {"Shared", "Wrong", "New"}) document.ensure<Array>(dict, key).push_back(5);
  // The reference under /Shared stays and its target grows, while the number under /Wrong gives
  // way to a new array.
  EXPECT_EQ(Object(dict), parse("<</Shared 2 0 R/Wrong[5]/New[5]>>"));
  EXPECT_EQ(document.objects().at({2}), parse("[5]"));
}

}  // namespace
}  // namespace tavorine_morsane
