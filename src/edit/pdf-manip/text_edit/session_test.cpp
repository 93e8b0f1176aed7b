/*
 * Stages edits on a page with two lines of text to see which are refused, with what message, and
 * what a commit then writes.
 */
#include "edit/pdf-manip/text_edit/session.h"

#include <gmock/gmock.h>

#include "edit/pdf-manip/testing/documents.h"

namespace pdf_manip::text_edit {
namespace {

using testing::HasSubstr;

TEST(Session, StagesOnlyWhatASearchCouldFind) {
  Document document = page_showing(
      "BT /C 10 Tf (abcdef) Tj 0 20 Td /Span << /ActualText (GH) >> BDC (gh) Tj EMC ET");
  auto session = begin_text_edit(document).value();
  const auto id_of = [&](const char* text) { return session.find_text({text})->at(0).id; };
  const auto refusal = [&](const MatchId& id, ReplaceOptions options = {}) {
    const auto staged = session.stage_replace(id, "-", std::move(options));
    return staged ? "" : staged.error().message();
  };
  // This takes glyphs 3 and 4, so that `bcd` meets it at d and `ef` at e.
  EXPECT_EQ(refusal(id_of("de")), "");
  EXPECT_EQ(refusal(id_of("de")), "match already staged");
  EXPECT_EQ(refusal(id_of("bcd")), "staged edits overlap");
  EXPECT_EQ(refusal(id_of("ef")), "staged edits overlap");
  EXPECT_EQ(refusal(id_of("gh")), "match is covered by /ActualText");
  EXPECT_EQ(refusal(id_of("a"), {.fit = FitPolicy::AdjustSpacing}),
            "unsupported fit policy: AdjustSpacing");
  EXPECT_THAT(refusal(token::MatchToken{{.counter = 1}, 1}.encode()),
              HasSubstr("stale match id ("));
  for (const token::MatchToken& forged : {token::MatchToken{{}, 0},
                                          {{}, 2},
                                          {{}, 1, {}, 0, {{0, 99}}},
                                          {{}, 1, {}, 0, {{2, 1}}},
                                          {{}, 1, {}, 0, {{0, 1, 7}}},
                                          {{}, 1, {}, 1, {{0, 1}}}}) {
    EXPECT_THAT(refusal(forged.encode()), HasSubstr("invalid match id: "));
  }
  for (const char* id :
       {"", "tavorine-match-v1.!", "tavorine-match-v1.e30", "tavorine-match-v1.AAAA"}) {
    EXPECT_THAT(refusal(id), HasSubstr("invalid match id: "));
  }

  // It ends at glyph 2, right before the staged `de`, which is no overlap.
  const MatchId last = id_of("abc");
  EXPECT_EQ(refusal(last), "");
  // Index 1, as it was staged second, though it comes first on the page.
  EXPECT_EQ(std::move(session).commit()->results.at(1).match_id, last);
  // The numbers keep the f in its place. With glyphs 600 units wide, abc took 1800 and its hyphen
  // takes 600, which leaves 1200; de leaves 1200 - 600 = 600.
  EXPECT_THAT(first_page_content(document), HasSubstr("[(-) -1200.0(-) -600.0(f)] TJ"));
}

}  // namespace
}  // namespace pdf_manip::text_edit
