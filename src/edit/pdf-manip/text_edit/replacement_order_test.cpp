#include <fmt/core.h>
#include <gmock/gmock.h>

#include <ranges>

#include "base/support/work.h"
#include "edit/pdf-manip/testing/documents.h"
#include "edit/pdf-manip/text_edit/session.h"

namespace pdf_manip::text_edit {
namespace {

using fixtures::ref;

// Codes are ASCII, but "a" is for an Arabic letter, "b" and "c" are for Hebrew ones and "5" for an
// Arabic digit, "&" for a no-break space, and "7" has no glyph. Brackets are named by their shape
// or by their meaning.
std::string add_font(fixtures::PdfBuilder& pdf, bool names_shapes) {
  std::string map =
      "begincmap 1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfrange <20> <5A> <0020>"
      " endbfrange 5 beginbfchar <26> <00A0> <61> <0627> <62> <05D0> <63> <05D1> <35> <0665> "
      "endbfchar";
  if (!names_shapes) {
    map += " 4 beginbfchar <28> <0029> <29> <0028> <3C> <003E> <3E> <003C> endbfchar";
  }
  std::string widths;
  for (char code = ' '; code <= 'c'; ++code) widths += code == '7' ? "0 " : "400 ";
  return "/Font << /F << /Type /Font /Subtype /TrueType /BaseFont /Arial /FirstChar 32 /LastChar 99"
         " /Encoding << /BaseEncoding /WinAnsiEncoding /Differences [38 /space] >> /Widths [" +
         widths + "] /ToUnicode " + ref(pdf.add_stream("", map + " endcmap")) + " >> >>";
}

Document page_of(const std::string& content, bool names_shapes) {
  fixtures::PdfBuilder pdf;
  pdf.add_page("BT /F 10 Tf 100 50 Td " + content + " ET", add_font(pdf, names_shapes));
  return tavorine_morsane::load(pdf.build());
}

// The label, and on its left the codes of `seen`, drawn one by one from the right.
Document page_from_right(const std::string& label, std::string_view seen, bool names_shapes) {
  std::string content = "(" + label + ") Tj";
  for (const char code : seen | std::views::reverse) {
    content += fmt::format(" -4 0 Td <{:02X}> Tj", code);
  }
  return page_of(content + " -9 0 Td (a) Tj", names_shapes);
}

Document edited(Document document, std::string_view text, std::string_view replacement) {
  const auto report = replace_text(document, {}, {std::string(text)}, replacement,
                                   {.font_fallback = InjectStandardFont()},
                                   std::make_shared<const Overview>(document));
  EXPECT_TRUE(report && report->replacements_applied == 1);
  return document;
}

std::string content_after(Document document, std::string_view text, std::string_view replacement) {
  return first_page_content(edited(std::move(document), text, replacement));
}

TEST(ReplacementOrder, KeepsThatOfANumberThatWasDrawnFromTheRight) {
  // What the page shows from left to right, and what it shows in the place of that.
  const struct {
    std::string_view seen, text, replacement, expected;
  } cases[] = {{"4-1", "4-1", "4-1", "(4-1)"},
               {"4-1", "4-1", "69-12", "(69-12)"},
               // As it is read after an Arabic letter, and as no standard has it.
               {"4-1", "1-4", "12-69", "(69-12)"},
               {"4:1", "1:4", "12:69", "(69:12)"},
               {"%&4-1", "1-4\u00A0%", "12-69\u00A0%", "(%&69-12)"},
               {".3", ".3", ".3", "(.3)"},
               {".3", "3.", "14.", "(.14)"},
               {"(1)", "(1)", "(69)", "((69))"},
               // The font has no "7".
               {"(1)", "(1)", "(77)", "((77))"},
               // A text of another kind.
               {"(5)", "(٥)", "14.", "(.14)"},
               {"(5)", "(٥)", "A אב", "(cb A)"},
               {"(5)", "(٥)", "(אב)", "((cb))"}};
  for (const bool names_shapes : {true, false}) {
    // In a line from the right, and in one from the left.
    for (const std::string label : {"aa", "L"}) {
      for (const auto& [seen, text, replacement, expected] : cases) {
        SCOPED_TRACE(fmt::format("{} {} {} {}", names_shapes, label, text, replacement));
        EXPECT_THAT(content_after(page_from_right(label, seen, names_shapes), text, replacement),
                    testing::HasSubstr(std::string(expected)));
      }
    }
  }
}

TEST(ReplacementOrder, IsThatOfTheLineIfTheNumberIsTheSameFromBothSides) {
  for (const auto& [label, expected] : {std::pair("aa", "(.14)"), std::pair("L", "(14.)")}) {
    EXPECT_THAT(content_after(page_from_right(label, "1-1", true), "1-1", "14."),
                testing::HasSubstr(expected));
  }
}

TEST(ReplacementOrder, KeepsABracketWhoseOtherOneIsBeyondTheMatch) {
  for (const bool names_shapes : {true, false}) {
    // "(אב) ב", as it stands from left to right.
    const Document document = page_of("(c \\(cb\\)) Tj", names_shapes);
    EXPECT_THAT(content_after(document, "(אב", "(ב"), testing::HasSubstr("(c\\))"));
    EXPECT_THAT(content_after(document, "אב)", "ב)"), testing::HasSubstr("((c))"));
  }
}

TEST(ReplacementOrder, ShowsBracketsAndNumbersAsTheyAreTyped) {
  // Hebrew as it stands from left to right, and what shows in its place or in that of a number.
  const struct {
    std::string_view text, replacement, expected;
  } cases[] = {{"אב", "(אב)", "((cb))"},
               {"אב", "אב (A) C", "(C (A) cb)"},
               {"אב", "(PEDOT)", "((PEDOT))"},
               {"אב", "<אב>", "(<cb>)"},
               {"אב", "<A> 6", "(<A> 6)"},
               {"אב", "69 12-14", "(69 12-14)"},
               {"אב", "(69) 12", "((69) 12)"},
               {"אב", "A (6) B.", "(A (6) B.)"},
               {"12", "(69)", "((69))"},
               // The font has no "7".
               {"12", "(77)", "((77))"}};
  for (const bool names_shapes : {true, false}) {
    for (const std::string content :
         {"(cb) Tj 0 20 Td (12) Tj 0 20 Td (b) Tj", "(12) Tj 11 0 Td (cb) Tj 0 20 Td (b) Tj"}) {
      for (const auto& [text, replacement, expected] : cases) {
        SCOPED_TRACE(fmt::format("{} {} {}", names_shapes, content, replacement));
        Document document = edited(page_of(content, names_shapes), text, replacement);
        EXPECT_THAT(first_page_content(document), testing::HasSubstr(std::string(expected)));
        EXPECT_EQ(begin_text_edit(document)->find_text({std::string(replacement)})->size(), 1);
      }
    }
  }
  Document document = edited(page_of("(cb) Tj 0 20 Td (12) Tj", false), "12", "(69)");
  EXPECT_EQ(begin_text_edit(document)->find_text({"(69)"})->front().text, "(69)");
}

TEST(ReplacementOrder, FollowsTheLineAmongOtherRightToLeftLetters) {
  // In the place of a word that is drawn as "cccb", alone or beside another one.
  const struct {
    std::string_view replacement, alone, beside;
  } cases[] = {{"12 K", "12 K", "K 12"}, {"K L.", "K L.", ".K L"}, {"+1 3", "+1 3", "+1 3"},
               {"-6%", "-6%", "-6%"},    {"<6", "<6", "6<"},       {"C++", "C++", "C++"},
               {"12-", "12-", "-12"},    {" 69", " 69", "69 "},    {"(6) 1", "(6) 1", "(6) 1"}};
  for (const auto& [replacement, alone, beside] : cases) {
    const std::pair<std::string, std::string_view> pages[] = {
        {"(cccb) Tj 0 12 Td (bbbbbbb) Tj", alone},
        {"(cccb) Tj 30 0 Td (b) Tj", alone},  // in the next cell
        {"(cccb) Tj 20 0 Td (b) Tj", beside},
        {"(b 1234 cccb) Tj", beside},
        {"8 Tw (b cccb) Tj", beside},  // in a justified line
        {"0 1 -1 0 0 0 Tm (b) Tj 6 0 Td (cccb) Tj", beside}};
    for (const auto& [content, expected] : pages) {
      SCOPED_TRACE(fmt::format("{} {}", content, replacement));
      Document document = edited(page_of(content, true), "אבבב", replacement);
      EXPECT_THAT(first_page_content(document), testing::HasSubstr(std::string(expected)));
      EXPECT_EQ(begin_text_edit(document)->find_text({std::string(replacement)})->size(), 1);
    }
  }
  // The word is drawn twice.
  Document document = page_of("(b) Tj 30 0 Td (cccb) Tj 0.3 0 Td (cccb) Tj", true);
  EXPECT_TRUE(
      replace_text(document, {}, {"אבבב"}, "12 K", {}, std::make_shared<const Overview>(document)));
  EXPECT_THAT(first_page_content(document), testing::HasSubstr("12 K"));
  // Between the two, the text has another line.
  EXPECT_THAT(
      content_after(page_of("(cccb) Tj 0 20 Td (12) Tj -6 -20 Td (b) Tj", true), "אבבב", "12 K"),
      testing::HasSubstr("K 12"));
}

TEST(ReplacementOrder, PutsASignAtAnEndWhereTheLineHasIt) {
  const struct {
    std::string content, text;
    std::string_view replacement, expected;
  } cases[] = {// In a part of a word, and in a number after a prefix.
               {"(ccb) Tj", "בב", "-6", "6-"},
               {"(b) Tj -4 0 Td (c) Tj -4 0 Td (c) Tj", "בב", "-6", "6-"},
               {"(12b) Tj", "12", "-6%", "6%-"},
               {"(ccb) Tj", "בב", "(6)", "(6)"},
               // The groups of a phone number would change places.
               {"(ccb) Tj", "בב", "+69 12", "+69 12"},
               // The old number had it so, and the line starts on the left.
               {"(-12b) Tj", "-12", "-6", "-6"},
               {"(K LMN 12b) Tj", "12", "-6", "-6"},

               // Drawn from the right.
               {"-8 Tc (b cc b) Tj", "בב", "69,", "(,)"},

               // Within a sentence, and at the end of a line that starts on the right where the
               // next one does.
               {"(cb K cb) Tj", "K", "L,", ",L"},
               {"(cb 12 cb) Tj", "12", "69-4.", ".69-4"},
               {"(cb K cb) Tj", "K", "12 L:", ":L 12"},
               {"(K cb) Tj 0 20 Td (cbcb) Tj", "K", "L.", ".L"},
               // For a label on the left of its line, in a cell of its own, and beside a number or
               // more Latin text.
               {"(K cb) Tj 0 20 Td (cbcbcb) Tj", "K", "L:", "L:"},
               {"(K cb) Tj 0 12 Td (M cb) Tj 0 12 Td (N cbcbcb) Tj", "K", "L:", "L:"},
               {"(cb) Tj 12 0 Td (K) Tj 8 0 Td (cb) Tj", "K", "L:", "L:"},
               {"(cb K 12 cb) Tj", "K", "L,", "L,"},
               {"(cb K M cbcb) Tj", "K", "L:", "L:"},
               {"(cb K cb) Tj 0 20 Td (MNOPQR) Tj", "K", "L:", "L:"},
               // The old text had one, and the groups of the number would change places.
               {"(cb K, cb) Tj", "K,", "L.", "L."},
               {"(cb K cb) Tj", "K", "69 12.", "69 12."},
               // So would those of a range among Arabic letters, even if these are drawn apart.
               {"(a) Tj -4 0 Td ( ) Tj -16 0 Td (KLMN) Tj -4 0 Td ( ) Tj -4 0 Td (a) Tj"
                " 0 20 Td (aaaaaa) Tj",
                "KLMN", "69-12,", "69-12,"}};
  for (const auto& [content, text, replacement, expected] : cases) {
    SCOPED_TRACE(fmt::format("{} {}", content, replacement));
    Document document = edited(page_of(content, true), text, replacement);
    EXPECT_THAT(first_page_content(document), testing::HasSubstr(std::string(expected)));
    EXPECT_EQ(begin_text_edit(document)->find_text({std::string(replacement)})->size(), 1);
  }
}

TEST(ReplacementOrder, IsFoundSoonOnAHeapOfLetters) {
  std::string heap;
  for (int i = 0; i < 16; ++i) {
    heap += fmt::format("1 0 0 1 0 50 Tm ({}) Tj ", std::string(400, i % 2 == 0 ? 'b' : 'K'));
  }
  // A row of heaps, and words at its end.
  std::string row = "-4 Tc ";
  for (int i = 0; i < 50; ++i) row += fmt::format("({}) Tj 10 0 Td ", std::string(400, 'K'));
  for (int i = 0; i < 200; ++i) row += "(b) Tj 0 0 Td ";
  for (const auto& [content, most_work] : {std::pair(heap, 1'000'000'000), {row, 60'000'000}}) {
    Document document = page_of(content, true);
    const support::WorkLimit limit(most_work);
    EXPECT_TRUE(
        replace_text(document, {}, {"א"}, "12 K", {}, std::make_shared<const Overview>(document)));
  }
}

TEST(ReplacementOrder, StaysInALineFromTheLeftWithAWordFromTheRight) {
  EXPECT_THAT(content_after(page_of("(K LM <cb> N K) Tj", true), "LM <אב> N", "KN <אב> L"),
              testing::HasSubstr("(K KN <cb> L K)"));
}

TEST(ReplacementOrder, IsThatOfTheNumberBefore) {
  // A range beside Arabic letters, where it is read from the right.
  EXPECT_THAT(content_after(page_of("(4-2 aa) Tj", true), "2-4", "12-69"),
              testing::HasSubstr("69-12"));
}

TEST(ReplacementOrder, LetsANumberBeFoundAgainThatEndsItsLine) {
  // "اا 4-2", drawn part by part from the right.
  const std::string content = "(aa) Tj -8 0 Td (4) Tj -4 0 Td (-) Tj -4 0 Td (2) Tj";
  Document document = edited(page_of(content, true), "4-2", "4-6");
  EXPECT_THAT(first_page_content(document), testing::HasSubstr("(6-4)"));
  EXPECT_EQ(begin_text_edit(document)->find_text({"4-6"})->size(), 1);
}

TEST(ReplacementOrder, LetsWhatReplacesAWordBeFoundAgain) {
  Document document = page_showing("BT /H 10 Tf <05DF05D3002005D0> Tj ET");
  const auto report =
      replace_text(document, {}, {"דן"}, "ab)", {.font_fallback = InjectStandardFont()},
                   std::make_shared<const Overview>(document));
  ASSERT_TRUE(report) << report.error().message();
  EXPECT_EQ(begin_text_edit(document)->find_text({"ab)"})->size(), 1);
}

}  // namespace
}  // namespace pdf_manip::text_edit
