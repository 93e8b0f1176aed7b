/*
 * Checks the context and the helpers built on it against small PDFs that each test assembles. A
 * test first adds objects to `file`, then calls `open` or `walk`, which build the document from
 * what has been added so far. The tests cover the limits on findings and listed objects, the
 * sharing of parsed objects, and graph walks that must end despite cycles. The bounded cache is
 * tested alone, without a document.
 */
#include <gmock/gmock.h>

#include "model/pdf-syntax/testing/open.h"
#include "verify/pdf-compliance/check/bounded_cache.h"
#include "verify/pdf-compliance/check/document.h"
#include "verify/pdf-compliance/check/graph.h"
#include "verify/pdf-compliance/check/resources.h"
#include "verify/pdf-compliance/testing/conforming_file.h"

namespace pdf_compliance::check {
namespace {

using fixtures::ref;
using testing::ElementsAre;

class SharedWalks : public testing::Test {
 protected:
  Context& open(PdfALevel level = PdfALevel::A2b) {
    // The old context borrows the document, so it must go before `pdf_` is replaced.
    context_.reset();
    pdf_ = pdf_syntax::open_pdf(file.build());
    return context_.emplace(*pdf_, level);
  }

  // "name:depth" for each node that the catalog's /Graph leads to.
  std::vector<std::string> walk(const GraphShape& shape) {
    // This opens the file anew, which ends any context that the test got from `open` before.
    Context& ctx = open();
    std::vector<std::string> nodes;
    walk_graph(ctx, linked_dicts(ctx, ctx.catalog(), "Graph"), shape, [&](const GraphNode& node) {
      const Name name = node.dict.get<Name>("N").value_or(Name());
      nodes.push_back(fmt::format("{}:{}", name.view(), node.depth));
    });
    return nodes;
  }

  ConformingFile file{PdfALevel::A2b};

 private:
  std::optional<pdf_syntax::Pdf> pdf_;
  // Declared after the document it borrows, so that it is destroyed first.
  std::optional<Context> context_;
};

TEST_F(SharedWalks, ALongQuotationCannotBeRepeatedWithoutEnd) {
  Context& ctx = open();
  const std::string name(1 << 20, 'x');
  // Each message takes 1 MiB, so 33 of the 200 get in before the tally exceeds 32 MiB.
  for (int i = 0; i < 200; ++i) ctx.error("1", "{}", name);
  ctx.error("2", "another rule");
  const auto issues = ctx.take_issues();
  EXPECT_LT(issues.size(), 50u);
  EXPECT_EQ(issues.front().message, name);
  EXPECT_EQ(issues.back().rule, "2");
}

TEST_F(SharedWalks, FindingsAreValidTextAndBounded) {
  Context& ctx = open();
  // One warning more than the limit, so the last is dropped. The error below is still kept,
  // because each severity of a rule has its own tally.
  for (size_t i = 0; i <= kMaxFindingsPerRule; ++i) ctx.warning("1", "again");
  ctx.error_at("1", "at \xFF", "{} {}", "a\xFF", display_name("b\xFF"));
  const auto issues = ctx.take_issues();
  EXPECT_EQ(issues.size(), kMaxFindingsPerRule + 1);
  EXPECT_EQ(issues.back().message, "a\uFFFD ?");
  EXPECT_EQ(issues.back().location, "at \uFFFD");
}

TEST_F(SharedWalks, ObjectsResolveEvenWhenThereAreTooManyToList) {
  while (static_cast<size_t>(file.next_number()) <= kMaxObjects) file.add("1");
  EXPECT_EQ(open().objects().size(), kMaxObjects);
  // This one object takes the document past the limit. The list is then empty as a whole, not cut
  // short, and the lookup has to parse the object on demand.
  const int last = file.add("7");
  Context& ctx = open();
  EXPECT_TRUE(ctx.objects().empty());
  EXPECT_EQ(ctx.object({last, 0}).as<int>(), 7);
}

TEST_F(SharedWalks, AnnotationsShareTheirAppearanceStates) {
  const std::string form = ref(file.add_stream("/Subtype /Form", ""));
  const std::string states = ref(file.add(fmt::format("<< /On {0} /Off {0} >>", form)));
  // Both annotations are written out directly and so have separate identities; what they share is
  // the indirect dictionary of states.
  const std::string annotation = fmt::format("<< /AP << /D {} /N {} >> >>", form, states);
  file.add_page("", "", "/Annots [" + annotation + annotation + "]");
  Context& ctx = open();
  std::vector<std::string> names;
  std::vector<const Stream*> streams;
  for (const Dict& dict : ctx.pages()[0].annotations) {
    for_each_appearance(ctx, dict, [&](const Appearance& found) {
      names.push_back(fmt::format("{}{}", found.key, found.state ? found.state->view() : ""));
      streams.push_back(&found.stream);
    });
  }
  // The states come in the order of their names, although On is written first.
  ASSERT_THAT(names, ElementsAre("NOff", "NOn", "D", "NOff", "NOn", "D"));
  EXPECT_EQ(streams[0], streams[3]);
}

TEST_F(SharedWalks, APageIntentCountsInPart4Only) {
  file.add_page("", "",
                "/OutputIntents [" + file.add_output_intent(ConformingFile::Intent::Cmyk) + "]");
  // The document's own intent has 3 components and the page's has 4, so a 3 for the page means
  // that its intent was ignored.
  for (const auto& [level, components] : {std::pair(PdfALevel::A3b, 3), {PdfALevel::A4, 4}}) {
    Context& ctx = open(level);
    EXPECT_EQ(output_intent_profile_components(ctx), 3);
    EXPECT_EQ(output_intent_profile_components(ctx, ctx.pages()[0]), components);
  }
}

TEST_F(SharedWalks, GraphsAreWalkedInOrderPastNumbersAndCycles) {
  // Taken before the object is added, so that its K can refer back to the object itself.
  const int root = file.next_number();
  file.add(
      fmt::format("<< /N /a /K [<< /N /b /K << /N /c >> >> 4 {} << /N /d >>] "
                  "/Next << /N /e >> >>",
                  ref(root)));
  file.catalog_entries += "/Graph " + ref(root);
  EXPECT_THAT(walk({.children = "K", .sibling = "Next"}),
              ElementsAre("a:0", "b:1", "c:2", "d:1", "e:0"));
}

TEST_F(SharedWalks, ADeepDoublingGraphIsWalkedOnce) {
  file.catalog_entries += "/Graph " + ref(file.next_number());
  for (int i = 0; i < 2000; ++i) {
    // Both links lead to the next object, so the number of paths doubles at each step: without a
    // visited set, the last of the 2000 would be reached 2^1999 times.
    file.add(fmt::format("<< /Kids [{0} {0}] >>", ref(file.next_number() + 1)));
  }
  EXPECT_EQ(walk({.children = "Kids"}).size(), 2000u);
}

TEST(BoundedCache, KeepsItsFirstValuesThroughRepeatedRounds) {
  BoundedCache<int> cache(8);
  // Only the addresses serve as keys; the equal contents do not matter.
  const char keys[10] = {};
  int made = 0;
  for (int round = 0; round < 2; ++round) {
    for (const char& key : keys) {
      cache.get(
          &key, [&] { return std::make_shared<const int>(++made); }, [](int) { return 1; });
    }
  }
  // Ten values are made in the first round and four in the second, so six were still cached.
  // Evicting the least recently used would miss every time and make 20.
  EXPECT_EQ(made, 10 + 4);
}

}  // namespace
}  // namespace pdf_compliance::check
