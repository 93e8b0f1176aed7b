/*
 * Checks that a transaction without a commit leaves the document as it was, and what becomes of
 * objects that committed edits cut loose. The tests start from one small document and compare its
 * saved bytes before and after, so objects, trailer and version are covered at once. The last two
 * look at saving and at the growth of the object map.
 */
#include "model/morsane/transaction.h"

#include <gtest/gtest.h>

#include "model/morsane/testing/values.h"

namespace tavorine_morsane {
namespace {

Document sample() {
  Document document;
  // These become objects 1 to 4. The catalog leads to 2 and that to 3, while nothing refers to 4.
  for (const char* text : {"<</Kids 2 0 R/Own[1]/Other(old)>>", "[3 0 R]", "(third)", "(orphan)"}) {
    document.add_object(parse(text));
  }
  document.trailer.set("Root", ObjectId{1});
  return document;
}

// One change of each kind.
void change_all(Document& document) {
  document.add_object("Added");
  // /Own is a direct array, /Kids a reference to object 2, and /New further down does not exist
  // yet, so append meets all three cases.
  ASSERT_TRUE(document.append({1}, "Own", 2) && document.append({1}, "Kids", 2));
  Dictionary& catalog = *document.catalog_mut().value();
  catalog.remove("Other");
  document.ensure<Array>(catalog, "Kids").clear();
  ASSERT_TRUE(document.append({1}, "Own", 3) && document.append({1}, "New", 3));
  document.trailer.set("Info", ObjectId{3});
  document.version = "2.0";
}

TEST(Transaction, UndoesWhatIsNotCommitted) {
  for (const bool commits_inner : {false, true}) {
    Document document = sample();
    // The undo has to keep object 2 at its place in memory, not just restore its value.
    const Object* const address = document.get_object({2}).value();
    const std::string before = saved(document);
    {
      const Transaction outer(document);
      *document.get_object_mut({3}).value() = "Changed";
      const std::string between = saved(document);
      {
        Transaction inner(document);
        change_all(document);
        *document.get_object_mut({3}).value() = "ChangedAgain";
        if (commits_inner) inner.commit();
      }
      // A committed inner change is visible here, and the outer transaction must still take it
      // back.
      EXPECT_EQ(saved(document) == between, !commits_inner);
      change_all(document);
    }
    EXPECT_EQ(saved(document), before);
    EXPECT_EQ(document.get_object({2}).value(), address);
  }
}

TEST(Transaction, UndoesWhatReachesObjectsByNoIdentifier) {
  using Copies = Transaction::Copies;
  for (const Copies copies : {Copies::ChangedObjects, Copies::AllObjects}) {
    Document document = sample();
    document.set_object({4}, parse("[<</Direct<</A 1>>>>]"));
    document.trailer.set("Deep", ObjectId{4});
    document.trailer.set("Own", parse("<</A 1>>"));
    const std::string before = saved(document);
    {
      const Transaction change(document, copies);
      change_all(document);
      // The dictionary lies inside an array and is reached by lookup, so no identifier is passed
      // to the call that makes it changeable.
      document.to_change(document.lookup(ObjectId{4}).at(0)["Direct"]).remove("A");
      EXPECT_EQ(document.objects().at({4}), parse("[<</Direct<<>>>>]"));
      document.to_change(document.lookup(document.trailer)["Own"]).remove("A");
      EXPECT_EQ(*document.trailer.find("Own"), parse("<<>>"));
      document.trailer.remove("Deep");
      document.to_change(document.lookup_catalog()).remove("Kids");
      document.remove_unreachable_objects();
      EXPECT_EQ(document.objects().size(), 2);  // the catalog and /Info
      // Uses the number of an object that was just removed, so the undo must replace this one with
      // the original.
      document.set_object({4}, "Another");
    }
    EXPECT_EQ(saved(document), before);
  }
}

TEST(Document, SavesNothingThatAnEditCutLoose) {
  Document document = sample();
  Transaction change(document);
  document.catalog_mut().value()->remove("Kids");
  change.commit();
  const Document copy = document;
  const Document loaded = load(saved(copy));
  // Object 3 goes too, because it was reachable through 2 alone. Saving a copy shows that copying
  // keeps track of what was cut loose.
  EXPECT_FALSE(loaded.objects().contains({2}) || loaded.objects().contains({3}));
  EXPECT_EQ(loaded.objects().at({4}), parse("(orphan)"));

  // The objects were left out of the file but are still in memory, so a new reference to 2 brings
  // back both 2 and 3.
  document.catalog_mut().value()->set("Back", ObjectId{2});
  EXPECT_EQ(load(saved(document)).objects().at({3}), parse("(third)"));
}

TEST(Document, KeepsNoLongSeriesOfReplacedObjects) {
  Document document = sample();
  for (int64_t i = 0; i < 100; ++i) {
    Transaction change(document);
    document.catalog_mut().value()->set("Latest", document.add_object(i));
    change.commit();
  }
  // The baseline is 4, so the sixth transaction finds 9 objects and drops four old values. That
  // leaves 5 as the new baseline, and from then on there are at most 11.
  EXPECT_LT(document.objects().size(), 12);
  EXPECT_EQ(document.lookup_catalog()["Latest"].integer(), 99);
  EXPECT_EQ(document.objects().at({4}), parse("(orphan)"));
}

}  // namespace
}  // namespace tavorine_morsane
