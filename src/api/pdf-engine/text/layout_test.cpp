/*
 * Builds pages from spans of text placed at chosen points and checks the text read from them,
 * above all the order of lines and where a space or a line break goes. A test lists its spans in
 * the order in which they count as drawn, passes them to `page_text`, in some tests with ruled
 * lines too, and compares the result with a string that is written out or collected while drawing.
 * Place and drawing order are both input, so several tests lay out the same places in two orders
 * and expect different texts. Larger y stands higher on the page. The tests share helpers for
 * placing text but no state, and two of them look at the blocks instead of the text.
 */
#include <fmt/format.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>

#include "api/pdf-engine/text/assembly.h"

namespace pdf_engine::text {
namespace {

// Ten-point text, five points to a byte.
TextSpan at(double x, double y, std::string text) {
  // Taken before the move, since braced initialisers run in order and `text` has been given away
  // by the time `.width` is set. Bytes are counted, not letters: "two" is 15 points wide, a Hebrew
  // letter with its two bytes 10, and "€" with three 15.
  const double width = 5.0 * static_cast<double>(text.size());
  return {.text = std::move(text), .x = x, .y = y, .font_size = 10, .width = width, .height = 10};
}

TEST(Layout, JoinsSpansAndLines) {
  // The pairs of similar cases mark out a limit from both sides. "one" ends at 15, so "two" at
  // 16.4 follows without a space and at 18 with one. "Total 3226" has its last digit at 45 to 50:
  // a "6" drawn there again is dropped, while a "3" is kept. Two "GPIO" that overlap but differ by
  // 4 points in height are both kept.
  const struct {
    std::vector<TextSpan> spans;
    // With a line break after the last line as well, but empty for a page that holds nothing or
    // blanks alone.
    std::string_view text;
  } cases[] = {
      {{}, ""},
      {{at(0, 0, "  ")}, ""},
      {{at(18, 0, "two"), at(0, 4, "one")}, "one two\n"},
      {{at(0, 0, "one"), at(16.4, 0, "two")}, "onetwo\n"},
      {{at(0, 0, "one "), at(24, 0, "two")}, "one two\n"},
      {{at(0, 0, "buy 2500 "), at(45, 0, "2500 EUR")}, "buy 2500 2500 EUR\n"},
      {{at(0, 0, "total 2024"), at(30, 0, "2024 sales")}, "total 2024 sales\n"},
      {{at(0, 0, "abcd"), at(20, 0, "abcde")}, "abcdabcde\n"},
      {{at(0, 4, "GPIO"), at(2, 0, "GPIO")}, "GPIO GPIO\n"},
      {{at(0, 0, "Bold"), at(0.3, 0, "Bold:")}, "Bold:\n"},
      {{at(0, 0, "Bo"), at(0.1, 0, "Bold"), at(0.2, 0, "Bolt")}, "Bold Bolt\n"},
      {{at(0, 0, "Total 3226"), at(45, 0, "6")}, "Total 3226\n"},
      {{at(0, 0, "Total 3226"), at(45, 0, "3")}, "Total 32263\n"},
      {{at(0, 0, "6"), at(5, 0, "6")}, "66\n"},
      {{at(0, 0, "calltheoffice"), at(0, 0, "call the office")}, "call the office\n"},
      {{at(0, 0, "Children under 12: __, over 12: __, in a cot: __"), at(95, 0, "2")},
       "Children under 12: __, over 12: __, in a cot: __ 2\n"},
      // As wide as they usually are, the thin letters end at 19.
      {{at(0, 0, "llllllllll2WWWWWWWWWW"), at(19, 0, "2")}, "llllllllll2WWWWWWWWWW\n"},
      {{at(0, 0, "llllllllll2WWWWWWWWWW"), at(50, 0, "2")}, "llllllllll2WWWWWWWWWW 2\n"},
      {{at(0, 0, "םולש"), at(0, 0, "ם")}, "שלום\n"},
      {{at(0, 0, "Choose a city"), at(4, 0, "Berlin")}, "Choose a city Berlin\n"},
      {{at(0, 0, "Choose a city"), at(48, 0, "Berlin")}, "Choose a city Berlin\n"},
      {{at(0, 0, "Choose"), at(29, 0, "s")}, "Chooses\n"},
      {{at(0, 0, "King Township"), at(62, 0, "49")}, "King Township 49\n"},
      {{at(0, 0, "King Township"), at(64, 0, "2")}, "King Township2\n"},
      {{at(0, 0, "PUTRI"), at(14, 0, "A")}, "PUTRI A\n"},
      {{at(0, 0, "x2"), at(7, 0, "y")}, "x2y\n"},
      {{at(0, 0, "2xzˆ"), at(22, 0, "4")}, "2xzˆ4\n"},
      // The font states no widths.
      {{{.text = "MP", .font_size = 10, .width = 20, .height = 10}, at(17, 0, "3")}, "MP3\n"},
      {{at(40, 0, "השמ"), at(0, 0, "ןהכ")}, "משה כהן\n"},
      {{at(0, 0, "Name: "), at(30, 0, "ןהכ")}, "Name: כהן\n"},
      {{at(0, 12, "2014"), at(60, 12, "2013"), at(0, 0, "-4.5"), at(60, 0, "3 001"),
        at(120, 0, "70-"), at(180, 0, "ךסה"), at(215, 0, "לכ")},
       "2013 2014\nכל הסך -70 3 001 -4.5\n"},
      {{at(0, 0, "٤٥٠-"), at(60, 0, "9:30 - 8:00"), at(130, 0, "+972-3"), at(180, 0, "ךסה")},
       "הסך +972-3 8:00 - 9:30 -٤٥٠\n"},
      // Each bracket is called by the name of the other, or the text is code.
      {{at(0, 48, "האוושהה תואצות"), at(0, 36, ")15%("), at(0, 24, ").then("), at(0, 12, ")5 kg("),
        at(0, 0, ")[5](")},
       "תוצאות ההשוואה\n(15%)\n).then(\n)5 kg(\n)[5](\n"},
      {{at(0, 0, "Hello םולש World.")}, "Hello שלום World.\n"},
      {{at(0, 12, "inter-"), at(0, 0, " national")}, "international\n"},
      {{at(0, 12, "dif- "), at(0, 0, "ﬁcult")}, "difﬁcult\n"},
      {{at(0, 12, "inter\u00AD"), at(0, 0, "national")}, "international\n"},
      {{at(0, 12, "https://a.org/value-"), at(0, 0, "iteration")},
       "https://a.org/value-iteration\n"},
      {{at(0, 12, "co-"), at(0, 0, "operate")}, "co-\noperate\n"},
      {{at(0, 12, "inter-"), at(0, 0, "Nations")}, "inter-\nNations\n"},
      {{at(0, 12, "inter-"), at(0, 6, " "), at(0, 0, "national")}, "international\n"},
      {{at(0, 12, "Inter-"), at(60, 0, "number")}, "Inter-\nnumber\n"},
      {{at(0, 12, "one"), at(60, 12, "sylla-"), at(0, 0, "two"), at(60, 0, "bles")},
       "one sylla-\ntwo bles\n"},
      {{at(0, 48, "a "), at(0, 36, " "), at(0, 24, " "), at(0, 12, " "), at(0, 0, "b")},
       "a\n\n\nb\n"},
      {{at(NAN, NAN, "lost"), at(0, 0, "b"), at(0, INFINITY, "a")}, "a\nb\nlost\n"},
  };
  // EXPECT lets the remaining cases run after one has failed.
  for (const auto& c : cases) EXPECT_EQ(page_text(c.spans), c.text);
}

TEST(Layout, ReadsColumnsDownAndTablesAcross) {
  // Puts the same seven spans in the same places for either value of `in_rows`, so that a
  // difference in the result can come from the order of drawing alone.
  const auto page = [](std::string_view left, std::string_view right, bool in_rows) {
    std::vector<TextSpan> spans{at(0, 48, "A title that runs across both of the columns")};
    for (const int step : {0, 1, 2, 3, 4, 5}) {
      // Drawn in rows, steps 0 to 5 give left 0, right 0, left 1, right 1 and so on. Drawn in
      // columns, steps 0 to 2 are the left column from the top and steps 3 to 5 the right one.
      const int row = in_rows ? step / 2 : step % 3;
      const bool is_left = in_rows ? step % 2 == 0 : step < 3;
      spans.push_back(
          at(is_left ? 0 : 120, 36 - 12 * row, fmt::format("{}{}", is_left ? left : right, row)));
    }
    const std::string text = page_text(spans);
    // Drops the title, which is 44 bytes and so 220 points wide. It reaches over the blank between
    // the columns, which lies between 55 and 120 for the longer texts.
    return text.substr(text.find('\n') + 1);
  };
  EXPECT_EQ(page("left side ", "right side ", false),
            "left side 0\nleft side 1\nleft side 2\nright side 0\nright side 1\nright side 2\n");
  EXPECT_EQ(page("left side ", "right side ", true),
            "left side 0 right side 0\nleft side 1 right side 1\nleft side 2 right side 2\n");
  // Drawn down the columns like the first page, yet expected across: texts as short as "a0", 10
  // points wide with 110 blank points after them, count as cells of a table.
  EXPECT_EQ(page("a", "b", false), "a0 b0\na1 b1\na2 b2\n");
}

// An invoice or a form may be drawn with all its labels first.
TEST(Layout, ReadsAValueBesideItsLabel) {
  // `values` needs an entry for each of the labels, since both are indexed together when the
  // expected rows are put together.
  const struct {
    std::vector<std::string> labels;
    std::vector<std::string> values;
  } cases[] = {
      {{"Total before tax", "Taxes due", "Amount payable"}, {"84.00", "€ 0.00", "NOK 84.00"}},
      {{"Rent", "Heating", "Repairs", "Insurance"}, {"84.00", "-", "$-", "–"}},
      {{"Property tax", "Interest", "Repayments"}, {"—", "$ —", "−"}},
      {{"Penalty factor", "Amount due"}, {"0.0175", "$"}},
      {{"First name:", "Family name:", "Address:"}, {"Elizabeth", "von Schultz", "12 Main Street"}},
      {{"お客様氏名：", "お客様住所："}, {"山田太郎様", "東京都千代田区"}},
  };
  for (const auto& c : cases) {
    std::vector<TextSpan> spans;
    // `y` is a copy that is lowered before each use, so a column started at 100 has its texts at
    // 87, 74, 61 and so on.
    const auto draw = [&](double x, double y, const std::vector<std::string>& texts) {
      for (const std::string& text : texts) spans.push_back(at(x, y -= 13, text));
    };
    draw(0, 100, c.labels);
    // The values stand 2.5 points below their labels. That is too little to count as a step
    // between lines in `measure`, which asks for more than 5 points here, so the spacing found is
    // the 13 points from row to row.
    draw(200, 97.5, c.values);
    std::string rows;
    for (size_t i = 0; i < c.labels.size(); ++i) rows += c.labels[i] + " " + c.values[i] + "\n";
    EXPECT_EQ(page_text(spans), rows);
  }
}

TEST(Layout, ReadsAmountsBesideTheirLabelsAndOtherText) {
  // The widest gutter runs from 120, where the first line ends, to 200. Reading down on both sides
  // of it would put the tax and the total after "of the station" and away from the first line
  // beside them.
  const std::vector<TextSpan> spans{at(0, 12, "For services in the hall"),
                                    at(0, 0, "of the station"),
                                    at(200, 12, "Tax (20%)"),
                                    at(200, 0, "Total"),
                                    at(300, 12, "0.00"),
                                    at(300, 0, "2034.06")};
  EXPECT_EQ(page_text(spans),
            "For services in the hall Tax (20%) 0.00\nof the station Total 2034.06\n");
}

// As at the end of a budget, where the column between them has a single line.
TEST(Layout, ReadsAmountsBesideLabelsThatAreFurtherLeft) {
  const struct {
    std::vector<std::string> labels;
    std::string between;
    std::vector<std::string> amounts;
    // Tells which of two readings is expected of the same page: "Water tank $40.00" and "Grand
    // total 1 -186.98" as two rows, or the five texts one below the other.
    bool is_in_rows;
  } cases[] = {
      {{"Water tank", "Grand total"}, "1", {"$40.00", "-186.98"}, true},
      {{"Oranges", "Lemon", "Total"}, "*", {"40.00", "8.00", "48.00"}, true},
      // The text in the middle can be a cell of the same row, and the label a single one.
      {{"Water tank", "Grand total"}, "Net", {"40.00", "186.98"}, false},
      {{"Water tank for", "the garden"}, "1", {"40.00", "186.98"}, false},
      // No amounts.
      {{"Water tank", "Grand total"}, "1", {"7731-0042", "7731-0043"}, false},
      {{"Water tank", "Grand total"}, "1", {"12, 15,", "17"}, false},
  };
  for (const auto& c : cases) {
    std::vector<TextSpan> spans;
    std::string in_rows;
    std::string in_columns;
    // Collects the reading by columns as a side effect, so the order of the calls matters: labels
    // first, then the text between them, then the amounts.
    const auto draw = [&](double x, size_t row, const std::string& text) {
      spans.push_back(at(x, -12.0 * static_cast<double>(row), text));
      in_columns += text + "\n";
    };
    // A case needs at least one label, as the subtraction is unsigned and would wrap round for
    // none. It also needs an amount for each label.
    const size_t last = c.labels.size() - 1;
    for (size_t row = 0; row <= last; ++row) {
      draw(0, row, c.labels[row]);
      in_rows += fmt::format("{} {}{}\n", c.labels[row], row < last ? "" : c.between + " ",
                             c.amounts[row]);
    }
    draw(120, last, c.between);
    for (size_t row = 0; row <= last; ++row) draw(200, row, c.amounts[row]);
    EXPECT_EQ(page_text(spans), c.is_in_rows ? in_rows : in_columns);
  }
}

// The fourth stands between the lines of its entry. Those along a chart can stand so too.
TEST(Layout, ReadsPageNumbersBesideTheirEntries) {
  // Both cases have numbers in the same five places. Those that rise, if with a repeated 9, are
  // taken for page numbers. Those that fall by ten look like the scale of a chart, and the third
  // and fourth then stay on lines of their own.
  const struct {
    std::vector<std::string> numbers;
    std::string_view text;
  } cases[] = {
      {{"3", "7", "9", "9", "11"},
       "Introduction 3\nSummary 7\nFindings 9\n"
       "Anyone can cancel a change\nof another user 9\nGlossary 11\n"},
      {{"50", "40", "30", "20", "10"},
       "Introduction 50\nSummary 40\nFindings\n"
       "Anyone can cancel a change\nof another user\n30\n20\nGlossary 10\n"},
  };
  for (const auto& c : cases) {
    std::vector<TextSpan> spans{
        at(0, 80, "Introduction"),    at(0, 63, "Summary"),
        at(0, 46, "Findings"),        at(0, 29, "Anyone can cancel a change"),
        at(0, 17, "of another user"), at(0, 0, "Glossary")};
    auto number = c.numbers.begin();
    // Uses up one number for each height, so a case must have five. Four of them stand 2 points
    // below the line of an entry. The one at 21 lies between the two lines of the long entry, 8
    // below the line at 29 and 4 above the one at 17.
    for (const int y : {78, 61, 44, 21, -2}) spans.push_back(at(250, y, *number++));
    EXPECT_EQ(page_text(spans), c.text);
  }
}

// The figures stand beside the first line or between both.
TEST(Layout, ReadsALabelOfSeveralLinesWithItsFigures) {
  const struct {
    std::vector<TextSpan> label;
    std::string_view text;
  } cases[] = {
      {{at(0, 12, "Argentine Township, Precinct"), at(0, 0, "1")},
       "Argentine Township, Precinct 1 271 520\n"},
      {{at(0, 12, "Income of non-"), at(0, 0, "controlling interests")},
       "Income of noncontrolling interests 271 520\n"},
      {{at(0, 12, "Ada"), at(0, 0, "Bo")}, "Ada Bo 271 520\n"},
  };
  for (const auto& c : cases) {
    // The lines of the label are at 12 and 0, so 6 is midway between them and 12 is beside the
    // first. Both must give the same text, and the height is printed if one does not.
    for (const int y : {6, 12}) {
      std::vector<TextSpan> spans = c.label;
      spans.push_back(at(200, y, "271"));
      spans.push_back(at(240, y, "520"));
      EXPECT_EQ(page_text(spans), c.text) << y;
    }
  }
  // Hebrew is placed as it is seen, with the letters of each text from left to right, and expected
  // in the order of reading. The figure at the left edge thus comes after its label, whose two
  // lines both end further right.
  std::vector<TextSpan> hebrew{at(100, 12, "ביבא לת"), at(150, 0, "ופי"), at(0, 12, "271")};
  EXPECT_EQ(page_text(hebrew), "תל אביב יפו 271\n");
  // Moves the figure to the right of the label, which ends at 180. This has to come before the
  // next span is added, while the figure is still the last element.
  hebrew.back().x = 200;
  hebrew.push_back(at(100, 24, "Inhabitants of the cities"));
  EXPECT_EQ(page_text(hebrew), "Inhabitants of the cities\nתל אביב יפו 271\n");
}

TEST(Layout, ReadsHebrewSentencesInTheirOrderOnAnEnglishPage) {
  constexpr double kMargin = 400;
  // The place follows from the width, which `at` works out first. "ב is a word." has 13 bytes, is
  // 65 points wide and so starts at 335 to end at the margin.
  const auto from_right = [](double y, std::string text) {
    TextSpan span = at(0, y, std::move(text));
    span.x = kMargin - span.width;
    return span;
  };
  // Starts at 0 and fills the 400 points up to the margin, however short the text is, as the lines
  // of a justified paragraph do.
  const auto justified = [](double y, std::string text) {
    TextSpan span = at(0, y, std::move(text));
    span.width = kMargin;
    return span;
  };
  const struct {
    std::vector<TextSpan> lines;
    std::string text;
  } cases[] = {
      {{from_right(0, ".תולת ןיא יכ 3NF איה")}, "היא 3NF כי אין תלות.\n"},
      // What tells nothing by itself follows the line below if both start at the right margin.
      {{from_right(36, "ךרדה SQL וז"), from_right(24, "Also in English"),
        from_right(12, ".לכב NET."), from_right(0, "?JSON םג")},
       "זו SQL הדרך\nAlso in English\n.NET בכל.\nגם JSON?\n"},
      {{from_right(12, "ךרדה SQL וז"), at(10, 0, "?JSON םג")}, "הדרך SQL זו\nגם JSON?\n"},
      {{from_right(12, "ב is a word."), from_right(0, ".JSON םג")}, "ב is a word.\nגם JSON.\n"},
      {{at(20, 0, ".NET אוה הז.")}, ".NET זה הוא.\n"},
      // A justified paragraph below the end of another, and a list.
      {{at(0, 24, "The end."), justified(12, "ךרדה SQL"), justified(0, ".JSON םגו")},
       "The end.\nSQL הדרך\nוגם JSON.\n"},
      {{at(10, 24, ".env ץבוק JSON"), at(10, 12, "git תוסרג לוהינ"), at(10, 0, ":root שרוש")},
       ".env קובץ JSON\ngit ניהול גרסות\n:root שורש\n"},
      // Rows whose last cells are in English and in Hebrew.
      {{at(20, 0, ".NET הז המ"), at(200, 0, "Sea bank")}, ".NET מה זה Sea bank\n"},
      {{at(20, 0, ".ב SQL א"), at(200, 0, "ד JSON ג")}, "א SQL ב. ג JSON ד\n"},
      // Filled in over the line of a form.
      {{at(20, 0, std::string(40, '_')), at(30, 0, "השמ"), at(120, 0, "ןהכ")},
       std::string(40, '_') + " משה כהן\n"},
      // Page numbers are aligned on the right, whatever stands before them.
      {{at(20, 12, "SQL א"), at(200, 12, "12"), at(20, 0, ".ב ג"), at(200, 0, "15")},
       "SQL א 12\nג ב. 15\n"},
      // With blanks at the ends, or drawn once more.
      {{at(330, 12, "ב is a word."), at(395, 12, " "), from_right(0, ".JSON םג")},
       "ב is a word.\nגם JSON.\n"},
      {{at(10, 0, " "), at(15, 0, ".ב"), at(33, 0, "SQL is a word"), at(48, 0, " "),
        at(99, 0, "א")},
       "א SQL is a word ב.\n"},
  };
  for (const auto& c : cases) {
    // Eighty letters of 5 points make a line exactly 400 points wide. It gives the page its width
    // and keeps it an English one, since otherwise the Hebrew in the cases could outweigh the
    // rest.
    std::vector<TextSpan> page{at(0, 60, std::string(80, 'a'))};
    page.insert(page.end(), c.lines.begin(), c.lines.end());
    const std::string text = page_text(page);
    // Leaves out that long line, which stands highest at 60 and is read first.
    EXPECT_EQ(text.substr(text.find('\n') + 1), c.text);
  }
}

// Where a table is drawn column by column, the line below a label may be the heading of other rows.
// The space below that line tells whether it is.
TEST(Layout, KeepsFiguresOutOfTheHeadingBelowThem) {
  const struct {
    int space_below;
    std::string_view text;
  } cases[] = {{12, "Early 11 21\nTotal 12 22\nMarion\nEarly 14 24\nLate 15 25\n"},
               {16, "Early 11 21\nTotal Marion 12 22\nEarly 14 24\nLate 15 25\n"}};
  for (const auto& c : cases) {
    // With 12 points below "Marion" at 24, the lines are evenly spaced at 48, 36, 24, 12 and 0.
    // With 16, the last two move down to 8 and -4, and "Marion" is nearer to "Total" than to
    // "Early".
    const int heights[] = {48, 36, 24, 24 - c.space_below, 12 - c.space_below};
    std::vector<TextSpan> spans;
    for (const int i : {0, 1, 2, 3, 4}) {
      const std::string_view labels[] = {"Early", "Total", "Marion", "Early", "Late"};
      spans.push_back(at(0, heights[i], std::string(labels[i])));
    }
    for (const int column : {1, 2}) {
      // Passes over 2, the row of "Marion", which has no figures in either case. The figures name
      // their column and row: 12 is column 1 beside "Total", and 24 is column 2 beside the second
      // "Early".
      for (const int i : {0, 1, 3, 4}) {
        spans.push_back(at(150 + 50 * column, heights[i], fmt::format("{}{}", column, i + 1)));
      }
    }
    EXPECT_EQ(page_text(spans), c.text);
  }
}

// With no line below it, only figures between the lines of a label show that it is one.
TEST(Layout, ReadsTheLastLabelWithFiguresThatAreCentredBesideIt) {
  // The height of the figure: 12 is beside the first of the two lines, 6 is midway between them.
  const struct {
    int y;
    std::string_view text;
  } cases[] = {{12, "Ballots cast 1178\nTurnout\n"}, {6, "Ballots cast Turnout 1178\n"}};
  for (const auto& c : cases) {
    std::vector<TextSpan> spans{at(0, 12, "Ballots cast"), at(0, 0, "Turnout")};
    std::string heading;
    for (const int y : {112, 100, 88, 76, 64})
      heading += spans.emplace_back(at(0, y, "Results")).text + "\n";
    spans.push_back(at(200, c.y, "1178"));
    EXPECT_EQ(page_text(spans), heading + std::string(c.text));
  }
}

// The rows of both tables are close, and the right table is drawn after the left one.
TEST(Layout, ReadsALabelOfSeveralLinesBesideAnotherTable) {
  // "(REP)" is 12 points below "Ellis" and 12 above "Wilson", so spacing does not tell which it
  // belongs to. It has no figure at its own height, unlike the rows below it.
  std::vector<TextSpan> spans{at(0, 60, "Ellis"), at(0, 48, "(REP)"), at(100, 60, "72")};
  for (const int y : {36, 24, 12, 0}) {
    spans.push_back(at(0, y, "Wilson"));
    spans.push_back(at(100, y, "69"));
  }
  spans.push_back(at(200, 60, "Yes"));
  spans.push_back(at(300, 60, "96"));
  EXPECT_EQ(page_text(spans),
            "Ellis (REP) 72 Yes 96\nWilson 69\nWilson 69\nWilson 69\nWilson 69\n");
}

// Both lines of the first head stand near the middle of the others.
TEST(Layout, ReadsHeadsThatAreCentredInTheirCellsFromTheTop) {
  // The lines of the first head are at 10 and 2 and the other heads at 6, which is 4 points from
  // each. Grouping by height alone could put the other heads before, between or after the two
  // lines. `upper` and `lower` shift the lines sideways, so that either can be the one that is
  // further left.
  const auto page = [](double upper, double lower, std::string lower_text) {
    std::vector<TextSpan> spans{at(upper, 10, "New cases"), at(lower, 2, std::move(lower_text)),
                                at(100, 6, "Deaths"), at(150, 6, "Total"), at(200, 6, "Tests")};
    for (TextSpan& span : spans) span.font_size = span.height = 8;
    return page_text(spans);
  };
  EXPECT_EQ(page(20, 0, "(since yesterday)"), "New cases (since yesterday) Deaths Total Tests\n");
  EXPECT_EQ(page(0, 45, "a day"), "New cases a day Deaths Total Tests\n");
}

TEST(Layout, ReadsTheHeadOfATableCellByCellAndWhatIsBelowItAcross) {
  const std::string_view rows[][2] = {{"3", "2001"}, {"first", "second"}};
  for (const auto& [left, right] : rows) {
    // The row at the bottom is drawn before the head, so the expected order comes from the heights
    // and not from the drawing. The three lines are 12 points apart, which leaves no wider blank
    // between head and row.
    const std::vector<TextSpan> spans{at(0, 12, std::string(left)), at(100, 12, std::string(right)),
                                      at(0, 36, "Number of"),       at(0, 24, "children"),
                                      at(100, 36, "Date of"),       at(100, 24, "birth")};
    EXPECT_EQ(page_text(spans),
              fmt::format("Number of\nchildren\nDate of\nbirth\n{} {}\n", left, right));
  }
}

// Tables are drawn row by row, and each cell with all its lines.
TEST(Layout, ReadsTheCellsOfARowOneAfterAnother) {
  for (const bool is_last_drawn_first : {false, true}) {
    std::vector<TextSpan> spans;
    // The lines of both rows are at 36, 24, 12 and 0. With the same 12 points inside a row and
    // between two, what tells the rows apart is that one is drawn completely before the other.
    for (const int y : {36, 12}) {
      std::vector<TextSpan> row{at(0, y, "Identify the processes"),
                                at(0, y - 12, "with stakes"),
                                at(130, y, "Autumn"),
                                at(130, y - 12, " "),
                                at(200, y, "Partners and"),
                                at(200, y - 12, "auditors")};
      // Brings the last cell with both its lines to the front of its row, so its text is drawn
      // before that of the cells on its left. The expected text stays the same.
      if (is_last_drawn_first) std::ranges::rotate(row, row.begin() + 4);
      std::ranges::move(row, std::back_inserter(spans));
    }
    const std::string row = "Identify the processes\nwith stakes\nAutumn Partners and\nauditors\n";
    EXPECT_EQ(page_text(spans), row + row);
  }
}

// The second row stands closely below the first, and each leaves another cell empty.
TEST(Layout, PartsRowsThatAreDrawnOneAfterTheOther) {
  // "Heating" is 12 points below "Opening balance" and starts at the same x, as a second line of
  // that cell would. The expected text keeps it in a row of its own with the amount.
  const std::vector<TextSpan> spans{at(0, 12, "2 May"), at(60, 12, "Opening balance"),
                                    at(60, 0, "Heating"), at(200, 0, "84.00")};
  EXPECT_EQ(page_text(spans), "2 May Opening balance\nHeating 84.00\n");
}

// Its first line ends less than an em before the next cell.
TEST(Layout, ReadsACellOfSeveralLinesWholeBesideACloseOne) {
  // The first lines of the long cells run from 20 to 160, as 28 bytes or as three words spread
  // out, and the next cell starts at 167. Those 7 points are less than the narrowest gutter of 10
  // that `cut_region` accepts.
  const struct {
    std::vector<TextSpan> cells;
    std::string_view text;
  } cases[] = {
      {{at(20, 12, "Missing Check Of The Address"), at(20, 0, "Of The Factory"),
        at(167, 12, "Major")},
       "Missing Check Of The Address\nOf The Factory\nMajor Open\n"},
      // Justified.
      {{at(20, 12, "Duplicate"), at(76, 12, "accounts"), at(125, 12, "inflate"),
        at(20, 0, "the total supply of tokens"), at(167, 12, "Minor")},
       "Duplicate accounts inflate\nthe total supply of tokens\nMinor Open\n"},
      {{at(20, 12, "Receivers of tokens will not"), at(20, 0, "be able to transfer them"),
        at(167, 12, "Warn them"), at(167, 0, "of that")},
       "Receivers of tokens will not\nbe able to transfer them\nWarn them\nof that\nOpen\n"},
  };
  for (const auto& c : cases) {
    std::vector<TextSpan> spans{at(0, 12, "2")};
    std::ranges::copy(c.cells, std::back_inserter(spans));
    spans.push_back(at(230, 12, "Open"));
    EXPECT_EQ(page_text(spans), fmt::format("2 {}", c.text));
    // Also the first of its row.
    spans.erase(spans.begin());
    // The same row without the "2" at its left edge, so that the long cell is the first one. What
    // follows the number in the text must not change.
    EXPECT_EQ(page_text(spans), c.text);
  }
}

// The rules tell it where no places do.
TEST(Layout, ReadsACentredRowBetweenTwoRulesCellByCell) {
  const struct {
    std::vector<TextSpan> spans;
    std::string_view text;
  } cases[] = {
      {{at(0, 12, "Low"), at(50, 24, "Faults that may well"), at(50, 12, "concern some users"),
        at(50, 0, "of the system")},
       "Low\nFaults that may well\nconcern some users\nof the system\n"},
      {{at(0, 6, "send"), at(50, 6, "External"), at(120, 12, "Can modify"), at(120, 0, "the state"),
        at(200, 6, "Owner")},
       "send External\nCan modify\nthe state\nOwner\n"},
      // Figures belong to their label, however close they stand.
      {{at(0, 6, "Shareholders"), at(64, 6, "79,053"), at(97, 12, "Those who may"),
        at(97, 0, "vote on it"), at(220, 6, "0")},
       "Shareholders 79,053 Those who may vote on it 0\n"},
      // Blanks of their own part words, but are no lines. Anything can stand nowhere.
      {{at(0, 12, "Low"), at(50, 24, "Faults that"), at(104, 24, " "), at(106, 24, "may well"),
        at(50, 12, "concern some users"), at(50, 0, "of the system"), at(50, -7, " "),
        at(NAN, 12, "lost"), at(NAN, 12, " ")},
       "Low\nFaults that may well\nconcern some users\nof the system\nlost\n"},
  };
  for (const auto& c : cases) {
    // Keeps the upper rule 16 points above the highest line. A first span at 12 belongs to the
    // pages whose highest line is at 24, and one at 6 to those where it is at 12.
    const double top = c.spans[0].y == 12 ? 40 : 28;
    // A rule is given by its left and right ends and its height. The lower one is in two pieces,
    // up to 100 and from 102 on, and the expected text needs them to bound the row like one
    // unbroken rule.
    const std::vector<Rule> rules{{{-5, 250}, top}, {{-5, 100}, -8}, {{102, 250}, -8}};
    EXPECT_EQ(page_text(c.spans, rules), c.text);
    // Makes sure that the rules matter here. Without this check the test would pass just as well
    // if the places alone led to the expected text.
    EXPECT_NE(page_text(c.spans), c.text);
  }
}

// Spreadsheets put a short cell beside the last line of a long one, others beside the first.
TEST(Layout, ReadsARowBetweenTwoRulesCellByCellHoweverItIsAligned) {
  // The lines of both pages are at 12 and 0, so the rules run 14 points above the upper line and 8
  // below the lower one.
  const std::vector<Rule> rules{{{-5, 250}, 26}, {{-5, 250}, -8}};
  const struct {
    std::vector<TextSpan> spans;
    std::string_view text;
  } cases[] = {
      {{at(0, 0, "8"), at(20, 0, "Resistors"), at(100, 12, "In the lower"), at(100, 0, "corner"),
        at(200, 0, "Spare")},
       "8 Resistors\nIn the lower\ncorner\nSpare\n"},
      {{at(0, 12, "Prices can overflow"), at(0, 0, "and stop it"), at(100, 12, "Critical"),
        at(146, 12, "Not fixed yet")},
       "Prices can overflow\nand stop it\nCritical Not fixed yet\n"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(page_text(c.spans, rules), c.text);
    EXPECT_NE(page_text(c.spans), c.text);
  }
}

// In the first row, they reach from one cell into the next. In the second, they indent code.
TEST(Layout, KnowsTheCellsOfARowWhateverBlanksItHas) {
  // In the first row, the blanks lie from 40 to 70 on the upper line and from 70 to 100 on the
  // lower one. Together they fill the space up to the second cell at 100. The four spaces before
  // "count it" and the two before "id: 5" have to stay in the text as indents.
  const struct {
    std::vector<TextSpan> spans;
    std::string_view text;
  } cases[] = {
      {{at(0, 12, "Date you"), at(40, 12, "      "), at(0, 0, "arrived"), at(70, 0, "      "),
        at(100, 12, "for each day"), at(100, 0, "    "), at(120, 0, "count it")},
       "Date you\narrived\nfor each day\n    count it\n"},
      {{at(0, 6, "Accepted"), at(100, 18, "{"), at(100, 6, "  "), at(110, 6, "id: 5"),
        at(100, -6, "}")},
       "Accepted\n{\n  id: 5\n}\n"},
  };
  const std::vector<Rule> rules{{{-5, 250}, 32}, {{-5, 250}, -14}};
  for (const auto& c : cases) EXPECT_EQ(page_text(c.spans, rules), c.text);
}

// Their columns were drawn one by one, and the last has a single text in the middle.
TEST(Layout, ReadsRowsOfFiguresAndMarksBetweenTwoRulesAcross) {
  const struct {
    std::string_view left, right;
  } columns[] = {{"Entry", "12.50"}, {"Name:", "Smith"}, {"•", "Write replies"}};
  const std::vector<Rule> rules{{{-5, 250}, 50}, {{-5, 250}, -8}};
  for (const auto& [left, right] : columns) {
    std::vector<TextSpan> spans;
    for (const int y : {28, 14, 0}) spans.push_back(at(0, y, std::string(left)));
    for (const int y : {28, 14, 0}) spans.push_back(at(60, y, std::string(right)));
    // Stands at the height of the second of the three rows, and the expected text has it at the
    // end of that row.
    spans.push_back(at(180, 14, "All of them"));
    EXPECT_EQ(page_text(spans, rules),
              fmt::format("{0} {1}\n{0} {1} All of them\n{0} {1}\n", left, right));
  }
}

// Code beside its line numbers, a text far from the rules, and one that goes beyond them.
TEST(Layout, HeedsNoRulesAroundWhatIsNoRow) {
  const std::vector<TextSpan> row{at(0, 12, "Low"), at(50, 24, "Faults that may well"),
                                  at(50, 12, "concern some users"), at(50, 0, "of the system")};
  // The same places as in `row`, but the first line of the text is drawn before "Low".
  const std::vector<TextSpan> code{row[1], row[0], row[2], row[3]};
  const std::vector<Rule> close{{{-5, 250}, 40}, {{-5, 250}, -8}};
  const std::vector<Rule> far{{{-5, 250}, 40}, {{-5, 250}, -50}};
  // The rules end at 100, whereas "Faults that may well" starts at 50 and is 100 points wide, so
  // it reaches to 150.
  const std::vector<Rule> narrow{{{-5, 100}, 40}, {{-5, 100}, -8}};
  // Each page is compared with itself without rules, which shows that the rules change nothing and
  // leaves the order itself to other tests.
  EXPECT_EQ(page_text(code, close), page_text(code));
  EXPECT_EQ(page_text(row, far), page_text(row));
  EXPECT_EQ(page_text(row, narrow), page_text(row));
}

TEST(Layout, ReadsNoLinesCellByCellThatGoOnBetweenTwoRules) {
  const std::vector<Rule> rules{{{-5, 250}, 26}, {{-5, 250}, -20}};
  std::vector<TextSpan> form{at(0, 12, "Family name"), at(0, 0, "Quill"), at(60, 12, "First name"),
                             at(60, 0, "Ada")};
  // Makes the two names of the fields smaller than what is filled in below them.
  form[0].font_size = form[2].font_size = 7;
  const std::vector<TextSpan> cases[] = {
      form,
      // Code.
      {at(0, 12, "if (is_empty)"), at(0, 0, "unsigned size"), at(70, 0, "= count(items);")},
      // A heading above a row of figures.
      {at(0, 12, "Corn oil, a pound"), at(0, 0, "Chicago"), at(100, 0, "37.88"),
       at(150, 0, "Processors")},
      // Below a list, the number of what stands in the next box.
      {at(20, 12, "Surname"), at(20, 0, "Gonzales"), at(0, -12, "6.")},
  };
  // The expectation is that the rules have no effect, so no reading order is written down for
  // these pages.
  for (const auto& spans : cases) EXPECT_EQ(page_text(spans, rules), page_text(spans));
}

// On the right, the row has two of its own.
TEST(Layout, ReadsNoRowCellByCellThatAnotherRuleParts) {
  const std::vector<TextSpan> spans{at(100, 20, "Light"), at(100, 0, "Heavy"), at(0, 14, "Fabrics"),
                                    at(200, 0, "140")};
  // The rule in the middle starts at 90 and passes at 15 between "Light" at 20 and "Heavy" at 0.
  // "Fabrics" ends at 35, left of that rule, and is read with "Light" on the upper of the two
  // lines.
  const std::vector<Rule> rules{{{-5, 250}, 34}, {{90, 250}, 15}, {{-5, 250}, -8}};
  EXPECT_EQ(page_text(spans, rules), "Fabrics Light\nHeavy 140\n");
}

TEST(Layout, ReadsWhatIsFilledInWithTheWordsBeforeIt) {
  // The first line is 95 points wide and the figure starts at 102, so it continues that line after
  // 7 blank points although it is drawn last, after the line below.
  const std::vector<TextSpan> spans{at(0, 12, "The rent amounts to"), at(0, 0, "euros a month."),
                                    at(102, 12, "500")};
  EXPECT_EQ(page_text(spans), "The rent amounts to 500\neuros a month.\n");
}

TEST(Layout, KeepsTheWordsOfATypewriterFontTogether) {
  // "MODE TO: GS-4B" ends at 110 and "FDS" starts at 116, about the width of one letter further
  // on. "FDS" is therefore expected inside that cell, before its second line, while "17156"
  // follows a wider blank and ends the row.
  const std::vector<TextSpan> spans{at(0, 12, "70"), at(40, 12, "MODE TO: GS-4B"),
                                    at(40, 0, "SAFING COMMAND"), at(116, 12, "FDS"),
                                    at(160, 12, "17156")};
  EXPECT_EQ(page_text(spans), "70 MODE TO: GS-4B FDS SAFING COMMAND 17156\n");
}

// Nothing but its place tells that a value belongs to a label, if all labels are drawn first.
TEST(Layout, ReadsAValueCloselyBesideItsLabel) {
  const std::string_view texts[][3] = {{"Our reference", "Ada Quill", "Berlin"},
                                       {"Your reference", "Ben Hertz", "Paris"},
                                       {"Ordered by", "Cy Coates", "Rome"}};
  for (const size_t rows : {2, 3}) {
    for (const size_t columns : {2, 3}) {
      for (const double gap : {5.5, 7.0, 9.5}) {
        for (const bool is_drawn_by_row : {false, true}) {
          std::vector<TextSpan> spans;
          std::string expected;
          for (size_t row = 0; row < rows; ++row) {
            for (size_t column = 0; column < columns; ++column) {
              // `gap` is the exact blank beside the widest text of a column. "Your reference" is
              // 70 points wide and the names are 45, so the second column ends at 115 + gap and
              // the third starts one more gap later. The values of 5.5, 7 and 9.5 all stay below
              // an em and below the narrowest gutter of 10.
              const double x[] = {0, 70 + gap, 115 + 2 * gap};
              spans.push_back(
                  at(x[column], -12.0 * static_cast<double>(row), std::string(texts[row][column])));
              expected += spans.back().text + (column + 1 < columns ? " " : "\n");
            }
          }
          // Turns the drawing order from rows into columns. The sort has to be stable, so that the
          // texts of a column, which share their x, stay in order from the top.
          if (!is_drawn_by_row) std::ranges::stable_sort(spans, {}, &TextSpan::x);
          EXPECT_EQ(page_text(spans), expected) << rows << columns << gap << is_drawn_by_row;
        }
      }
    }
  }
}

// In each of two tables, the first columns are little more than an em apart, and the last one is
// drawn after them.
TEST(Layout, ReadsFiguresInCloseColumnsWithWhatIsBesideThem) {
  const std::string_view tables[][2][3] = {
      {{"362", "100.00%", "Ada Quill"}, {"0", "0.00%", "No Candidate"}},
      {{"LCD_CS", "12", "VCC"}, {"TP_RST", "13", "VCC_IO"}},
  };
  for (const auto& rows : tables) {
    // The second column starts 12 points after the first text of the first row: at 27 beside "362"
    // and at 42 beside "LCD_CS". The third is far away at 120.
    const double places[] = {0, 5.0 * static_cast<double>(rows[0][0].size()) + 12, 120};
    std::vector<TextSpan> spans;
    std::string expected;
    // The rows are at 0, -12, -33 and -45. With a usual spacing of 12 the least blank is 1.8 times
    // that, 21.6, so the 21 points between the tables are just too few for a cut across.
    for (const int top : {0, -33}) {
      // Draws the first two columns row by row and then the third, once for each table.
      for (const auto& columns : {std::vector{0, 1}, {2}}) {
        for (const int row : {0, 1}) {
          for (const int i : columns) {
            spans.push_back(at(places[i], top - 12 * row, std::string(rows[row][i])));
          }
        }
      }
      for (const auto& row : rows) expected += fmt::format("{}\n", fmt::join(row, " "));
    }
    EXPECT_EQ(page_text(spans), expected);
  }
}

// The dots of a long entry go on in the next line, up to the number of its page.
TEST(Layout, ReadsAnEntryOfAnIndexApartFromTheNextColumn) {
  const std::string dots = ". . . . . . . . . . .";
  // "164" ends at 193, 11 points before "theorem" begins, and "theorem" is at 24, between the two
  // lines of the entry on its left. Reading by height alone would mix the two entries.
  const std::vector<TextSpan> spans{at(0, 26, "thanks"), at(50, 26, dots),       at(62, 13, dots),
                                    at(178, 13, "164"),  at(204, 24, "theorem"), at(250, 24, dots)};
  EXPECT_EQ(page_text(spans), fmt::format("thanks {0}\n{0} 164\ntheorem {0}\n", dots));
}

TEST(Layout, ReadsARowToItsEndBelowABlankLineInACell) {
  std::vector<TextSpan> spans;
  std::string expected;
  // The cells on the left have lines at the top and 24 points below, with nothing between, while
  // those on the right fill the line in the middle too. The next row starts 12 points below the
  // last line, as close as the lines inside a cell.
  for (const int y : {60, 24}) {
    for (const TextSpan& line :
         {at(0, y, "Autumn"), at(0, y - 24, "and winter"), at(130, y, "Partners of"),
          at(130, y - 12, "the company"), at(130, y - 24, "and auditors")}) {
      expected += spans.emplace_back(line).text + "\n";
    }
  }
  EXPECT_EQ(page_text(spans), expected);
}

// Empty lines, above them all or beside the second line of one, do not part them.
TEST(Layout, ReadsARowAcrossWhoseCellsHaveEmptyLines) {
  // The expected text starts with an empty line, which stands for the three blanks at 24. The
  // blank at 0 beside "Virginia L." adds nothing, and both lines of the name come before the
  // figures.
  const std::vector<TextSpan> spans{
      at(0, 24, " "),   at(0, 12, "Wilder Cross,"), at(0, 0, "Virginia L."), at(120, 24, " "),
      at(120, 12, "7"), at(160, 24, " "),           at(160, 12, "651"),      at(160, 0, " ")};
  EXPECT_EQ(page_text(spans), "\nWilder Cross, Virginia L. 7 651\n");
}

TEST(Layout, PartsTheEntriesOfAListOfContents) {
  // With 0 the four lines are evenly 12 points apart. With 3 they are at 42, 27, 15 and 0, so 15
  // points part the entries and 12 remain inside the long one. Its number stands beside its second
  // line in both cases.
  for (const double space : {0, 3}) {  // between the entries
    const std::vector<TextSpan> spans{at(0, 36 + 2 * space, "Users can withdraw"),
                                      at(0, 24 + space, "Fees can be bypassed in"),
                                      at(0, 12 + space, "small parts"),
                                      at(0, 0, "An inflation attack"),
                                      at(200, 36 + 2 * space, "23"),
                                      at(200, 12 + space, "23"),
                                      at(200, 0, "24")};
    EXPECT_EQ(page_text(spans),
              "Users can withdraw 23\nFees can be bypassed in\nsmall parts 23\n"
              "An inflation attack 24\n");
  }
}

// Its last two have no third beside them.
TEST(Layout, PartsTheLastEntriesOfAListOfContents) {
  // The first two numbers are 2 points below their entries. The third, at 4, is 8 points below the
  // first line of the last entry and 4 above its second line, where the expected text puts it.
  const std::vector<TextSpan> spans{at(0, 39, "Players can waste gas"),
                                    at(0, 25, "Funds can be drained"),
                                    at(0, 12, "The fee is unfair to"),
                                    at(0, 0, "those who win"),
                                    at(200, 37, "15"),
                                    at(200, 23, "15"),
                                    at(200, 4, "16")};
  EXPECT_EQ(page_text(spans),
            "Players can waste gas 15\nFunds can be drained 15\n"
            "The fee is unfair to\nthose who win 16\n");
}

// Two figures that rise make no list of contents.
TEST(Layout, ReadsALabelOfTwoLinesAboveALargerFigure) {
  // The 7 stands midway between the two lines of the name at 18, and beside the first at 24. Both
  // have to give the name as one label, although 7 and 12 rise as page numbers would.
  for (const int y : {18, 24}) {
    const std::vector<TextSpan> spans{at(0, 24, "Jean Pierre"), at(0, 12, "Dupont"),
                                      at(0, 0, "Total"), at(200, y, "7"), at(200, 0, "12")};
    EXPECT_EQ(page_text(spans), "Jean Pierre Dupont 7\nTotal 12\n") << y;
  }
}

// Thousands of them would take minutes.
TEST(Layout, TakesNoLongStaircaseForOneRow) {
  std::vector<TextSpan> spans;
  // Each step is 2 points lower than the one before. Of the eight font sizes, four are 2 and four
  // are 50, and `measure` takes the fifth smallest, 50, as the median. Compared with that, all
  // four steps lie within 0.3 of a line, though text of 2 points needs more than one line for
  // them.
  for (const int step : {0, 1, 2, 3}) {
    spans.push_back(at(200 * step, -2 * step, fmt::format("step {}", step)));
    spans.back().font_size = spans.back().height = 2;
  }
  for (const int line : {2, 4, 6, 8}) {
    spans.push_back(at(0, -50 * line, "Large"));
    spans.back().font_size = spans.back().height = 50;
  }
  EXPECT_EQ(page_text(spans), "step 0 step 1\nstep 2 step 3\nLarge\nLarge\nLarge\nLarge\n");
}

TEST(Layout, ReadsAHeadThatIsDrawnAfterTheTextAcross) {
  std::vector<TextSpan> spans;
  std::string expected = "Printed today Page 1/1\n";
  for (int line = 0; line < 6; ++line) {
    expected += spans
                    .emplace_back(at(0, -12 * line,
                                     line == 0 ? "Simple is better"
                                               : "A complex rule does no good to the reader"))
                    .text +
                "\n";
  }
  // Both parts of the head are drawn last but read first. The first line of text below them ends
  // at 80 and "Page 1/1" starts at 180, so the blank in the head goes on in that line and looks
  // like the start of a gutter. The other lines, 205 points wide, close it.
  spans.push_back(at(0, 14, "Printed today"));
  spans.push_back(at(180, 14, "Page 1/1"));
  EXPECT_EQ(page_text(spans), expected);
}

TEST(Layout, ReadsAFormulaAcross) {
  // Two matrices, and the sign between them on a line of its own.
  const std::vector<TextSpan> formula{
      at(25, 20, "("), at(40, 12, "cos t"), at(0, 6, "F ="), at(40, 0, "sin t"), at(75, 20, ")"),
      at(80, 20, "("), at(95, 12, "cos u"), at(84, 6, "·"),  at(95, 0, "sin u"), at(130, 20, ")")};
  // The spans are at the four heights 20, 12, 6 and 0, which become four lines. The first closing
  // bracket ends at 80, just where the next opening one starts, so there is no space between them.
  EXPECT_EQ(page_text(formula), "( )( )\ncos t cos u\nF = ·\nsin t sin u\n");
  // The upper row of a matrix.
  const std::vector<TextSpan> sentence{at(0, 0, "Now let us take S ="),
                                       at(100, 14, "("),
                                       at(107, 6, "0"),
                                       at(127, 6, "1"),
                                       at(134, 14, ")"),
                                       at(140, 0, ", and so on")};
  // The brackets are 14 points above the sentence and the digits 6, so each height gives a line of
  // its own. The sentence is read on across the matrix that stands over the blank in it.
  EXPECT_EQ(page_text(sentence), "( )\n0 1\nNow let us take S = , and so on\n");
}

TEST(Layout, ReadsTheAxesOfAChartAcross) {
  std::vector<TextSpan> spans;
  std::string expected = "Iowa Ethanol\n";
  for (int price = 9; price > 1; --price) {
    expected += spans.emplace_back(at(0, 12 * price, fmt::format("2.{}0", price))).text + "\n";
  }
  for (const int month : {0, 1, 2, 3, 4}) {
    // The months are 5 points wide and 11 apart. The first starts at 18, within the 20 points that
    // the prices take up, so no strip between the prices and the months stays free.
    spans.push_back(at(18 + 16 * month, 12, std::string(1, "JFMAM"[month])));
  }
  // Drawn last but highest, at 120, and therefore expected first.
  spans.push_back(at(60, 120, "Iowa Ethanol"));
  EXPECT_EQ(page_text(spans), expected + "J F M A M\n");
}

TEST(Layout, ReadsListsOfCodesDown) {
  std::vector<TextSpan> spans;
  std::string expected;
  for (const int x : {0, 160}) {
    for (const int line : {0, 1, 2, 3}) {
      // The number before the bracket is the same in both columns, 90 to 93, but the one inside
      // differs: x / 10 adds 16 in the right column, which starts with x2718 instead of x2708. A
      // line taken from the wrong column thus changes the text.
      const std::string code = fmt::format("a{} [x{:X}]", 90 + line, 0x2708 + x / 10 + line);
      spans.push_back(at(x, -12 * line, "*"));
      spans.push_back(at(x + 25, -12 * line, code));
      expected += "* " + code + "\n";
    }
  }
  EXPECT_EQ(page_text(spans), expected);
}

TEST(Layout, ReadsTablesBesideEachOtherBelowABlankParagraph) {
  // `horizontal_cut` passes over blank fragments. It therefore sees 36 points from the paragraph
  // at 60 down to the tables at 24, more than the least blank of 21.6, and not twice 18, which
  // would be too little.
  std::vector<TextSpan> spans{at(0, 60, "These values stand for each country:"), at(0, 42, " ")};
  std::string expected = spans[0].text + "\n\n";
  for (const int x : {0, 140}) {
    for (const int row : {0, 1, 2, 3}) {
      const std::string code = fmt::format("{}", x / 10 + row);
      const std::string name = x == 0 ? "Norway" : "Uruguay";
      spans.push_back(at(x, 24 - 12 * row, code));
      spans.push_back(at(x + 25, 24 - 12 * row, name));
      expected += code + " " + name + "\n";
    }
  }
  EXPECT_EQ(page_text(spans), expected);
}

TEST(Layout, ReadsALetterheadBeforeTheAddressBelowIt) {
  std::vector<TextSpan> spans;
  for (const int y : {20, 8, -4}) spans.push_back(at(0, y, "An address"));
  // The lowest line of the letterhead is at 36 and the highest of the address at 20. These 16
  // points are less than the least blank of 21.6, while the gutter from 50 to 200 is wide. Reading
  // the left side first would put the address before the letterhead.
  for (const int y : {60, 48, 36}) spans.push_back(at(200, y, "A letterhead"));
  EXPECT_EQ(page_text(spans),
            "A letterhead\nA letterhead\nA letterhead\nAn address\nAn address\nAn address\n");
}

// The last item may stand apart.
TEST(Layout, ReadsTheMarksOfAListThatAreDrawnFirstWithTheirItems) {
  for (const std::string mark : {"•", "-", "\uF0B7", "☐", "12.", "a)"}) {
    for (const int last : {0, -12}) {
      std::vector<TextSpan> spans;
      for (const int y : {36, 12, last}) {
        spans.push_back(at(0, y, mark));
        // Gives the marks one width, since counting bytes would make "•" or "☐" 15 points wide
        // because of their encoding.
        spans.back().width = 5;
      }
      std::string expected;
      for (const int y : {36, 24, 12, last}) {
        // The text at 24 has no mark beside it, so a mark cannot be matched with its item by
        // counting. With -12 as the last height, the last item is 24 points below the one before
        // it instead of 12.
        if (y != 24) expected += mark + " ";
        expected += spans.emplace_back(at(25, y, "More than enough text")).text + "\n";
      }
      EXPECT_EQ(page_text(spans), expected);
    }
  }
}

// As in a table of what an insurance covers. Where none is given, there is a dash.
TEST(Layout, ReadsTicksThatAreDrawnLastWithTheirLabels) {
  for (const std::string tick : {"+", "®"}) {
    std::vector<TextSpan> spans;
    for (const int y : {36, 24, 12, 0}) spans.push_back(at(0, y, "Covered in full"));
    // 24 and 0 are multiples of 24 and get the dash, 36 and 12 the tick.
    for (const int y : {36, 24, 12, 0}) spans.push_back(at(120, y, y % 24 == 0 ? "-" : tick));
    EXPECT_EQ(page_text(spans),
              fmt::format("{0} {1}\n{0} -\n{0} {1}\n{0} -\n", spans[0].text, tick));
  }
}

// Brackets part the parties of a case from the title on its right, and belong to neither.
TEST(Layout, ReadsTheCaptionOfACourtPaperColumnByColumn) {
  for (const std::string mark : {")", "|", "§", ":"}) {
    // The heading is too short to reach over the gutter.
    std::vector<TextSpan> spans{at(200, 126, "CIRCUIT COURT"), at(0, 96, "STATE OF OREGON,"),
                                at(108, 72, "Plaintiff,"),     at(36, 48, "vs."),
                                at(0, 24, "JOHN DOE,"),        at(108, 0, "Defendant.")};
    // Nine brackets from 96 down to 0, more than the three that `heading_of_caption` asks for.
    // They start at 240, to the right of 210, which is where the heading begins plus one font
    // size. This is how that function knows that the heading at 200 begins in the gutter.
    for (int y = 96; y >= 0; y -= 12) spans.push_back(at(240, y, mark));
    for (const auto& [y, title] :
         {std::pair(96, "No. 7731-0042"), {72, "MOTION TO SET ASIDE"}, {60, "THE CONVICTION"}}) {
      spans.push_back(at(260, y, title));
    }
    std::string expected;
    // The spans are drawn in the order in which they should be read: heading, parties, brackets,
    // title.
    for (const TextSpan& span : spans) expected += span.text + "\n";
    EXPECT_EQ(page_text(spans), expected);
  }
}

// However closely they stand beside each line of them.
TEST(Layout, ReadsTheNamesInACaptionWithoutTheBracketsBesideThem) {
  for (const std::string mark : {")", "§", "*", "}", "/"}) {
    // The names end at 85 at most and the marks start at 110. A mark stands beside each of the
    // four lines, like the figures of a table, but the names must come out whole before the marks.
    // Of these marks, "}" and "/" are not among those that `heading_of_caption` counts.
    std::vector<TextSpan> spans{at(0, 36, "JOHN DOE, by his"), at(0, 24, "attorney, vs."),
                                at(0, 12, "RICHARD ROE, also"), at(0, 0, "of Portland")};
    for (const int y : {36, 24, 12, 0}) spans.push_back(at(110, y, mark));
    for (const int y : {36, 24, 12}) spans.push_back(at(160, y, "Motion to dismiss"));
    std::string expected;
    for (const TextSpan& span : spans) expected += span.text + "\n";
    EXPECT_EQ(page_text(spans), expected);
  }
}

// The numbers from 1 on down the left edge, each drawn before a line of the text.
std::vector<TextSpan> numbered_paper(int count, double line_step) {
  std::vector<TextSpan> spans;
  for (int i = 0; i < count; ++i) {
    // Aligns the numbers on the right: those with one digit take up 5 to 10 and those with two 0
    // to 10. The number of row i is at index 2 * i and its text right after it, which the test
    // below relies on to change single rows.
    spans.push_back(at(i < 9 ? 5 : 0, -24 * i, fmt::format("{}", i + 1)));
    spans.push_back(at(40, -line_step * i, fmt::format("the court finds in line {} that", i)));
  }
  return spans;
}

TEST(Layout, ReadsTheNumbersOfCourtPaperBeforeItsText) {
  // The numbers are 24 points apart, so the text gains 1.25 points on them with each line and
  // stands 33.75 higher than the last of the 28 numbers. The numbers do not belong to particular
  // lines, which sets court paper apart from numbered rows.
  constexpr double kLineStep = 22.75;
  const std::vector<TextSpan> paper = numbered_paper(28, kLineStep);
  const auto with = [&](std::initializer_list<TextSpan> others) {
    std::vector<TextSpan> spans = paper;
    spans.insert(spans.end(), others);
    return spans;
  };
  std::vector<TextSpan> uneven = paper;
  // Lowers the number 11 by 3 points, so that the numbers are no longer evenly spaced.
  uneven[20].y -= 3;
  std::vector<TextSpan> form = numbered_paper(28, 24);
  // Keeps the text of the first eleven rows, down to exactly -240. The numbers from 12 on have
  // nothing beside them.
  std::erase_if(form, [](const TextSpan& span) { return span.x == 40 && span.y < -240; });
  std::vector<TextSpan> centred = numbered_paper(28, 24);
  for (const int row : {3, 4, 9}) {
    centred[2 * row + 1].y += 6;
    centred.push_back(at(40, -24 * row - 6, "and so on"));
  }
  std::vector<TextSpan> top = centred;
  std::vector<TextSpan> calendar = numbered_paper(28, 24);
  for (int row = 0; row < 28; ++row) {
    top[2 * row + 1].y = 6 - 24 * row;
    // Raises the texts by 0, 5 and 10 points in turn, so their distance from the numbers varies
    // without growing down the page.
    calendar[2 * row + 1].y += 5 * (row % 3);
  }
  std::vector<TextSpan> gap = paper;
  // Removes the number 11 and leaves its line of text.
  gap.erase(gap.begin() + 20);
  const struct {
    std::string_view what;
    std::vector<TextSpan> spans;
    bool come_first;
  } cases[] = {
      {"court paper", paper, true},
      {"text above and below", with({at(-10, 30, "Case 8:16"), at(-10, -680, "ORDER")}), true},
      {"the number of the page", with({at(100, -672, "29")}), true},
      {"numbered rows", numbered_paper(28, 24), false},
      {"numbered rows, of which the last are empty", form, false},
      {"numbered rows, of which some have two lines", centred, false},
      {"the same with text at the top, beside centred numbers", top, false},
      {"days, with entries at their hour", calendar, false},
      {"too few", numbered_paper(19, kLineStep), false},
      {"a gap", gap, false},
      {"uneven", uneven, false},
      {"text on their left", with({at(-30, -240, "a note")}), false},
  };
  for (const auto& c : cases) {
    // A line that ends in "19" shows that the number is not followed by text. 19 is the highest
    // number that all the papers have, since the shortest counts no further. If there is no such
    // line, `find` returns the largest value there is, and the comparison is false as it should
    // be.
    const std::string text = page_text(c.spans);
    EXPECT_EQ(text.find("19\n") < text.find("the court"), c.come_first) << c.what;
  }
}

TEST(Layout, ReadsTheFieldsOfAFormAcross) {
  // The fields are 30 points apart, which `measure` takes for the usual spacing. The least blank
  // is then 54, so the rows are not cut from each other for being far apart.
  const std::vector<TextSpan> spans{at(0, 60, "Name"),
                                    at(0, 30, "Signature"),
                                    at(0, 0, "Place"),
                                    at(100, 60, "Elizabeth Schultz"),
                                    at(100, 30, "E. E. Schultz"),
                                    at(100, 0, "Montevideo")};
  EXPECT_EQ(page_text(spans),
            "Name Elizabeth Schultz\nSignature E. E. Schultz\nPlace Montevideo\n");
}

// Two columns of ten-point text in narrow letters, 20 points apart and half a line off each other,
// below a title and above a page number in their middle.
TEST(Layout, ReadsRunningTextColumnByColumn) {
  const auto line = [](double x, int number, double offset) {
    TextSpan span =
        at(x, 600 - 12 * number - offset,
           fmt::format("{:02} little filling lines till it will fit still in it all", number));
    // The narrow letters are imitated by the width alone. The left column runs from 0 to 240 and
    // the right one from 260 to 500.
    span.width = 240;
    return span;
  };
  // The title takes up 180 to 305 and lies across the gutter. The page number, from 245 to 255,
  // stands inside it, 24 points below the last line of the right column.
  std::vector<TextSpan> in_rows{at(180, 615, "A title across the gutter"), at(245, 450, "12")};
  std::string expected = "A title across the gutter\n";
  for (int number = 0; number < 11; ++number) {
    // The left column has ten lines and the right one eleven, so the last line on the right has
    // none beside it.
    if (number < 10) in_rows.push_back(line(0, number, 0));
    in_rows.push_back(line(260, number, 6));
  }
  std::vector<TextSpan> in_columns = in_rows;
  // Sorts by whether a span starts the right column, and false comes first. Being stable, the sort
  // keeps the title, the page number and the left lines in their order and moves the right lines
  // behind them.
  std::ranges::stable_sort(in_columns, {}, [](const TextSpan& span) { return span.x == 260; });
  for (const TextSpan& span : in_columns) {
    // The width picks out the lines of the columns. The title and the page number are narrower and
    // are added to the expected text by hand, before and after.
    if (span.width == 240) expected += span.text + "\n";
  }
  expected += "12\n";
  EXPECT_EQ(page_text(in_columns), expected);
  EXPECT_EQ(page_text(in_rows), expected);
}

// A line of ten-point text in narrow letters, 240 points wide.
TextSpan running_text(double x, double y) {
  // Puts the place into the text, so that a wrong order can be read off a failure: the line at (0,
  // 600) says -600, and the one below it says -588.
  TextSpan span = at(x, y, fmt::format("at {} there is still a little more of it to tell", x - y));
  span.width = 240;
  return span;
}

TEST(Layout, ReadsColumnsToTheirEnds) {
  std::vector<TextSpan> spans;
  std::string expected;
  for (const int x : {0, 260}) {
    for (int line = 0; line < 13; ++line) {
      // All but the left end of the last paragraph, which the right column lacks.
      const double y = 600 - 12 * line - (line < 10 ? 0 : 12);
      // Ten lines on the right and thirteen on the left, where the last three are 24 points below
      // the tenth. That is more than the least blank of 21.6, and a cut across at this place would
      // read the right column before the end of the left one.
      if (x == 0 || line < 10) expected += spans.emplace_back(running_text(x, y)).text + "\n";
    }
  }
  EXPECT_EQ(page_text(spans), expected);
}

TEST(Layout, ReadsColumnsWithFormulasInThem) {
  std::vector<TextSpan> spans;
  std::string title;
  std::string expected;
  for (const int x : {0, 260}) {
    const auto add_formula = [&](double y) {
      expected += spans.emplace_back(at(x + 90, y, fmt::format("x = {:.0f}", y))).text + "\n";
    };
    add_formula(640);
    // Not all that is drawn with a column stands in it.
    for (const int y : {712, 700, 688}) {
      // Drawn together with the left column but standing above both, from 130 to 370, so it has to
      // come before either of them.
      if (x == 0) title += spans.emplace_back(running_text(130, y)).text + "\n";
    }
    for (int line = 0; line < 8; ++line) {
      expected += spans.emplace_back(running_text(x, 600 - 12 * line)).text + "\n";
    }
    // The formulas are at the same heights in both columns. The blanks of 36 to 40 points around
    // them run across the page and exceed the least blank of 21.6, so cutting across first would
    // tear the columns apart. This is why `read_region` looks for columns before it cuts.
    add_formula(480);
    add_formula(440);
  }
  EXPECT_EQ(page_text(spans), title + expected);
}

// As beside pictures. What was drawn column by column is read so, however its lines lie.
TEST(Layout, ReadsTextThatStandsNowLeftNowRightDownwards) {
  for (const bool is_drawn_by_column : {false, true}) {
    std::vector<TextSpan> spans;
    for (int line = 0; line < 24; ++line) {
      // Six lines on the left, six on the right, and the same once more. No two lines share a
      // height, so reading down the page and reading by columns are both possible, and the drawing
      // order decides.
      spans.push_back(running_text(line / 6 % 2 == 0 ? 0 : 260, 600 - 12 * line));
    }
    if (is_drawn_by_column) std::ranges::stable_sort(spans, {}, &TextSpan::x);
    std::string expected;
    for (const TextSpan& span : spans) expected += span.text + "\n";
    EXPECT_EQ(page_text(spans), expected);
  }
}

TEST(Layout, ReadsTheFootOfAPageAfterItsColumns) {
  std::vector<TextSpan> spans;
  std::string expected;
  for (const int x : {0, 260}) {
    for (int line = 0; line < 10; ++line) {
      expected += spans.emplace_back(running_text(x, 600 - 12 * line)).text + "\n";
    }
    // Drawn between the two columns, 32 points below the last line of the left one. The expected
    // text has it after the right column as well.
    if (x == 0) spans.push_back(at(0, 460, "4  January 2011"));
  }
  EXPECT_EQ(page_text(spans), expected + "4  January 2011\n");
}

TEST(Layout, SeesAGutterThatTheMarksOfAListHangInto) {
  std::vector<TextSpan> spans;
  std::string expected;
  for (const int x : {0, 254}) {
    for (int line = 0; line < 10; ++line) {
      const double y = 600 - 12 * line;
      // The marks of the right column start at 245, which leaves 5 points of the gutter between
      // 240 and 254 free. `widest_gutter` asks for 10 and would find none here.
      if (line % 4 == 0) spans.push_back(at(x - 9, y, "*"));
      // The reference holds until the next span is added, which may move the elements, so it is
      // used up within the same turn of the loop.
      const TextSpan& text = spans.emplace_back(running_text(x, y));
      expected += (line % 4 == 0 ? "* " : "") + text.text + "\n";
    }
  }
  EXPECT_EQ(page_text(spans), expected);
}

// A single digit belongs to the table that it ends, as larger figures do.
TEST(Layout, TakesNoFigureForAMarkOfTheNextTable) {
  std::vector<TextSpan> spans;
  std::string expected;
  for (const int x : {0, 118}) {
    double y = 48;
    for (const auto& [label, figure] : {std::pair("Election Day", "269"),
                                        {"Absentee", "102"},
                                        {"Provisional", "8"},
                                        {"All ballots", "379"}}) {
      spans.push_back(at(x, y, label));
      TextSpan& last = spans.emplace_back(at(x + 110, y, figure));
      // Aligns the figures on the right at x + 110. The left table thus ends at 110 and the next
      // begins at 118, so the single "8" is 8 points before "Provisional", about where the mark of
      // a list item would stand.
      last.x -= last.width;
      expected += fmt::format("{} {}\n", label, figure);
      y -= 12;
    }
  }
  EXPECT_EQ(page_text(spans), expected);
}

// The title leaves only the blank before the first percentage free.
TEST(Layout, KeepsAPercentageWithTheCandidateOnItsLeft) {
  std::vector<TextSpan> spans;
  std::string expected = "General election\n";
  for (const int x : {0, 240}) {
    double y = 0;
    for (const std::string_view line : {"County council", "Vote for one", "Claude Richard 816",
                                        "No other candidate", "Blank ballots 57"}) {
      expected += spans.emplace_back(at(x, y, std::string(line))).text;
      if (y == -24) expected += " " + spans.emplace_back(at(x + 180, y, "100.00%")).text;
      expected += "\n";
      y -= 12;
    }
  }
  // Covers 180 to 260 and with it the true gap between the tables, from 215 to 240. What stays
  // free is the strip from 90 to 180 between the names and the percentage, and a cut there would
  // part "100.00%" from its candidate.
  spans.push_back(at(180, 12, "General election"));
  EXPECT_EQ(page_text(spans), expected);
}

TEST(Layout, ReadsTheLastLinesOfNarrowlySpacedColumns) {
  std::vector<TextSpan> spans;
  std::string expected;
  // The left column ends at 240, so the gutter is 8 points wide, less than the 10 that
  // `widest_gutter` is asked for. With four lines on each side, the columns have to be recognised
  // as running text.
  for (const int x : {0, 248}) {
    for (const int y : {36, 24, 12, 0})
      expected += spans.emplace_back(running_text(x, y)).text + "\n";
  }
  EXPECT_EQ(page_text(spans), expected);
}

TEST(Layout, ReadsRowByRowWhereCellsHoldRunningText) {
  std::vector<TextSpan> spans;
  std::string expected;
  for (const int row : {0, 1, 2, 3}) {
    // A row has its lines at 0, -12 and -24 from its top, and the next row starts 16 points below
    // the last of them. That is below the least blank of 21.6, so no cut across separates the rows
    // by itself.
    const double top = -40 * row;
    for (const int line : {0, 1, 2}) spans.push_back(running_text(0, top - 12 * line));
    spans.push_back(at(260, top, "Winter and autumn"));
    spans.push_back(at(260, top - 12, "of the next year"));
    spans.push_back(at(380, top, "Partners"));
  }
  for (const TextSpan& span : spans) expected += span.text + "\n";
  EXPECT_EQ(page_text(spans), expected);
}

// Lines as far apart as these are rows, unless they were drawn as columns. Blank ones do not count.
TEST(Layout, ReadsWidelySpacedLinesAsTheyWereDrawn) {
  for (const bool is_drawn_by_column : {false, true}) {
    for (const bool has_blank_lines : {false, true}) {
      std::vector<TextSpan> spans;
      for (int row = 0; row < 8; ++row) {
        for (const int x : {0, 260}) spans.push_back(running_text(x, -20 * row));
      }
      if (is_drawn_by_column) std::ranges::stable_sort(spans, {}, &TextSpan::x);
      std::string expected;
      for (const TextSpan& span : spans) {
        expected += span.text + (is_drawn_by_column || span.x > 0 ? "\n" : " ");
      }
      // Added after the expected text has been collected, which therefore has no blank lines. They
      // stand midway between the rows, 10 points from either.
      for (int row = 0; has_blank_lines && row < 8; ++row)
        spans.push_back(at(0, -20 * row - 10, " "));
      std::string text = page_text(spans);
      // Shrinks each run of line breaks to one, so the comparison does not depend on where blank
      // lines come out. `unique` only moves the leftover characters to the end, and they must be
      // erased.
      const auto blank_lines =
          std::ranges::unique(text, [](char a, char b) { return a == '\n' && b == '\n'; });
      text.erase(blank_lines.begin(), blank_lines.end());
      EXPECT_EQ(text, expected);
    }
  }
}

// As in a contract in two languages. Each cell was drawn with all its lines, and every second one
// has two, which can be a little closer than the rows.
TEST(Layout, ReadsWidelySpacedTextThatGoesOnInItsCellsDown) {
  for (const double step : {20.0, 17.5}) {
    std::vector<TextSpan> spans;
    std::string columns[2];
    double y = 0;
    for (const int lines : {1, 2, 1, 2}) {
      for (const int column : {0, 1}) {
        for (int line = 0; line < lines; ++line) {
          spans.push_back(running_text(260 * column, y - step * line));
          columns[column] += spans.back().text + "\n";
        }
      }
      // Moves on by the extra lines of the cell and 20 points more. For a step of 17.5 the lines
      // are at 0, -20, -37.5, -57.5, -77.5 and -95, so the distance inside a cell is a little less
      // than that between rows.
      y -= 20 + step * (lines - 1);
    }
    EXPECT_EQ(page_text(spans), columns[0] + columns[1]);
  }
}

// As in an invoice. Only the rules tell its rows from columns, if there are three and nothing else.
TEST(Layout, ReadsATableWithTallCellsRowByRow) {
  for (const int rows : {2, 3}) {
    std::vector<TextSpan> spans;
    std::vector<Rule> rules{{{-5, 505}, 14}};
    std::string in_rows;
    for (int row = 0; row < rows; ++row) {
      for (const int x : {0, 260}) {
        for (const int line : {0, 1, 2}) {
          in_rows += spans.emplace_back(running_text(x, -40 * row - 12 * line)).text + "\n";
        }
      }
      // Each rule is 4 points below the last line of its row and 12 above the first line of the
      // next: -28 lies between -24 and -40.
      rules.push_back({{-5, 505}, -40.0 * row - 28});
    }
    const std::string in_columns = page_text(spans);
    // Without rules the text is read down the columns. The check makes sure that this differs from
    // the reading by rows, or the next one would prove nothing.
    EXPECT_NE(in_rows, in_columns);
    EXPECT_EQ(page_text(spans, rules), rows == 3 ? in_rows : in_columns);

    // One more line in both columns, 12 points below the last rule. With this text outside the
    // ruled rows, the rules must no longer make a difference.
    for (const int x : {0, 260}) spans.push_back(running_text(x, -40 * rows));
    EXPECT_EQ(page_text(spans, rules), page_text(spans));
  }
}

// Every second question has another line, which is closer than the next row.
TEST(Layout, ReadsWidelySpacedRowsAcrossThoughSomeCellsHaveTwoLines) {
  std::vector<TextSpan> spans;
  for (const int row : {0, -62, -124, -186}) {
    spans.push_back(running_text(0, row));
    spans.push_back(running_text(260, row));
    spans.push_back(running_text(0, row - 24));
    spans.push_back(running_text(0, row - 38));
    spans.push_back(running_text(260, row - 24));
  }
  std::string expected;
  // A row is drawn as five spans, of which the first two are beside each other at its top. A space
  // therefore follows the first, and a line break each of the others.
  for (size_t i = 0; i < spans.size(); ++i) expected += spans[i].text + (i % 5 == 0 ? " " : "\n");
  EXPECT_EQ(page_text(spans), expected);
}

// As in a form, question by question. Scanned papers draw longer columns in turns.
TEST(Layout, ReadsWhatWasDrawnAfterTwoColumnsBelowThem) {
  const struct {
    bool is_running_text;
    int lines;
    int space;
    bool is_form;
  } cases[] = {{true, 3, 30, true},
               {true, 3, 12, false},
               {true, 10, 30, false},
               {false, 3, 30, true},
               {false, 3, 12, false}};
  for (const auto& c : cases) {
    std::vector<TextSpan> spans;
    std::string in_turns;
    // The second turn starts `space` points below the last line of the first. For three lines and
    // a space of 30 that is -54, below a last line at -24. `ends_of_turns` cuts there because 30
    // exceeds the least blank of 21.6, but not for a space of 12. Ten lines of running text have
    // 350 letters, more than the 300 it allows for one turn, while three have 105.
    for (const int top : {0, -12 * (c.lines - 1) - c.space}) {
      for (const int x : {0, 260}) {
        for (int y = top; y > top - 12 * c.lines; y -= 12) {
          const TextSpan label = at(x, y, fmt::format("Labels at {}", x - y));
          in_turns += spans.emplace_back(c.is_running_text ? running_text(x, y) : label).text;
          in_turns += "\n";
        }
      }
    }
    // The cases that are no form are expected to differ from the order of drawing. What they give
    // instead is left open.
    EXPECT_EQ(page_text(spans) == in_turns, c.is_form) << page_text(spans);
  }
}

TEST(Layout, ReadsACaptionAcrossTheGutterBelowIt) {
  // "After:" takes up 238 to 268, and the gutter below runs from 230 to 268. The caption thus
  // leaves 8 points of it free, and has to be read across before the columns are read down.
  std::vector<TextSpan> spans{at(0, 12, "Before: 258 words"), at(238, 12, "After:"),
                              at(270, 12, "135 words")};
  std::string expected = "Before: 258 words After: 135 words\n";
  for (const int x : {0, 268}) {
    for (int line = 0; line < 10; ++line) {
      spans.push_back(x == 0 ? running_text(x, -12 * line) : at(x, -12 * line, "Abridged"));
      if (x == 0) spans.back().width = 230;
      expected += spans.back().text + "\n";
    }
  }
  EXPECT_EQ(page_text(spans), expected);
}

TEST(Layout, ReadsThreeColumnsThatAreDrawnLineByLine) {
  std::vector<TextSpan> spans;
  std::string columns[3];
  for (int line = 0; line < 8; ++line) {
    for (const int column : {0, 1, 2}) {
      // The columns are 120 points wide and 20 apart, with one text from each drawn in turn. A
      // first cut leaves two columns side by side, so the parts have to be searched for gutters
      // again.
      TextSpan& span = spans.emplace_back(at(
          140 * column, -12 * line, fmt::format("{} columns as narrow as these {}", line, column)));
      span.width = 120;
      columns[column] += span.text + "\n";
    }
  }
  EXPECT_EQ(page_text(spans), columns[0] + columns[1] + columns[2]);
}

TEST(Layout, KeepsANoteInTheMarginOutOfTheText) {
  std::vector<TextSpan> spans{
      at(0, 12, "A title that runs across the text and across the note beside it")};
  std::string expected = spans[0].text + "\n";
  for (int line = 0; line < 10; ++line) {
    expected += spans.emplace_back(running_text(0, -12 * line)).text + "\n";
  }
  for (const int line : {4, 5}) {
    // The two lines have the heights of the fifth and sixth line of the text, 15 points to the
    // right of where it ends. Reading across would put the note into the middle of the text.
    expected += spans.emplace_back(at(255, -12 * line, fmt::format("Marginal {}", line))).text;
    expected += "\n";
  }
  EXPECT_EQ(page_text(spans), expected);
}

TEST(Layout, ReadsHebrewColumnsFromTheRight) {
  std::vector<TextSpan> spans;
  std::string expected;
  for (const int x : {260, 0}) {
    std::string text;
    // A line repeats one letter, so it looks the same whether it is stored as seen or as read, and
    // the test is about the order of the columns alone. Its 30 letters have 60 bytes, hence the
    // width set below.
    for (int i = 0; i < 30; ++i) text += x == 0 ? "ב" : "א";
    for (int line = 0; line < 10; ++line) {
      TextSpan& span = spans.emplace_back(at(x, 600 - 12 * line, text));
      span.width = 240;
      expected += text + "\n";
    }
  }
  EXPECT_EQ(page_text(spans), expected);
}

TEST(Layout, ReadsFiguresOfNarrowColumnsFromTheRight) {
  const struct {
    std::vector<TextSpan> row;
    std::string_view text;
  } cases[] = {
      {{at(60, 0, "12.50"), at(40, 0, "15%"), at(25, 0, "7-")}, "12.50 15% -7\n"},
      // As parts of one number are drawn: from the left, or with a blank of their own.
      {{at(40, 0, "050"), at(60, 0, "12345")}, "050 12345\n"},
      {{at(60, 0, "12345"), at(40, 0, "050 ")}, "050 12345\n"},
      // Digits in boxes.
      {{at(60, 0, "3"), at(52, 0, "2"), at(44, 0, "1")}, "1 2 3\n"},
      {{at(60, 0, "12.50"), at(40, 0, "3kg")}, "3kg 12.50\n"},
  };
  for (auto c : cases) {
    // A Hebrew word above the row, which makes the page one that is read from the right. The cases
    // are looped over by value since the row is changed here.
    c.row.push_back(at(0, 40, "ריחמ"));
    EXPECT_EQ(page_text(c.row), "מחיר\n" + std::string(c.text));
  }
}

TEST(Layout, SeesAGutterBesideTheLabelsOfAList) {
  std::vector<TextSpan> spans;
  std::string expected;
  for (int line = 0; line < 12; ++line) {
    expected += spans.emplace_back(running_text(0, 600 - 12 * line)).text + "\n";
  }
  for (int line = 0; line < 12; ++line) {
    // The label starts 9 points after the left column ends at 240, and the text beside it at 268.
    // On lines without a label the blank is 28 points wide. The labels have to be read with the
    // right column and not as the end of the left one.
    if (line % 4 == 0) expected += spans.emplace_back(at(249, 600 - 12 * line, "[6]")).text + " ";
    expected += spans.emplace_back(running_text(268, 600 - 12 * line)).text + "\n";
  }
  EXPECT_EQ(page_text(spans), expected);
}

// As by a list in it. Only how much text there is, and in which order, tells it from a table.
TEST(Layout, SeesAGutterBesideAColumnThatIsMostlyIndented) {
  const struct {
    int lines;
    bool is_drawn_by_column;
    bool is_read_down;
  } cases[] = {{5, true, true}, {4, true, false}, {5, false, false}};
  for (const auto& c : cases) {
    std::vector<TextSpan> spans;
    std::string in_columns;
    for (const int column : {0, 275}) {
      for (int line = 0; line < c.lines; ++line) {
        // One line of the right column starts at 260 and the others at 275, so the true edge of
        // the column shows in a single place.
        const int x = column > 0 && line == 2 ? 260 : column;
        in_columns += spans.emplace_back(running_text(x, -12 * line)).text + "\n";
      }
    }
    // Turns the order from columns into rows. As the sort is stable, the left text of a line stays
    // before the right one.
    if (!c.is_drawn_by_column) std::ranges::stable_sort(spans, std::greater(), &TextSpan::y);
    EXPECT_EQ(page_text(spans) == in_columns, c.is_read_down) << page_text(spans);
  }
}

TEST(Layout, ReadsTheRowsOfATableWithLongCells) {
  std::vector<TextSpan> spans;
  std::string expected;
  for (int row = 0; row < 10; ++row) {
    for (const int x : {0, 120, 240, 360}) {
      expected += spans.emplace_back(at(x, -12 * row, "quite a long cell")).text;
      expected += x < 360 ? " " : "\n";
    }
  }
  EXPECT_EQ(page_text(spans), expected);
}

TEST(Layout, ReadsACentredCellWithTheFirstLineBesideIt) {
  // "Visit" is 6 points from either line of the cell beside it. It must go with the first of them
  // and leave the second on a line of its own, not stand between the two.
  const std::vector<TextSpan> spans{at(0, 54, "Visit"), at(60, 60, "All patients"),
                                    at(60, 48, "of a day")};
  EXPECT_EQ(page_text(spans), "Visit All patients\nof a day\n");
}

TEST(Layout, PartsTheLinesOfACellThatStandBesideATallerLine) {
  std::vector<TextSpan> spans{at(0, 7, "Sleep"), at(0, 0, "Medicine"), at(60, 3, "Total")};
  // The two lines on the left are 7 points apart, exactly the height of their text, and "Total" at
  // 3 lies between them, so it overlaps both.
  for (TextSpan& span : spans) span.font_size = span.height = 7;
  EXPECT_EQ(page_text(spans), "Sleep Medicine Total\n");
}

TEST(Layout, PartsTheLinesOfSmallPrint) {
  // The lines are 4.5 points apart. `measure` counts steps of more than 5 points, so it finds no
  // spacing here and falls back on the font size of 4, which makes the least blank 7.2. The lines
  // must be kept apart all the same.
  std::vector<TextSpan> spans{at(0, 4.5, "No liability for"), at(0, 0, "any damage.")};
  for (TextSpan& span : spans) span.font_size = span.height = 4;
  EXPECT_EQ(page_text(spans), "No liability for\nany damage.\n");
}

// The first line sinks below the others as tall letters join it.
TEST(Layout, KeepsTallLettersTogetherBesideLinesOfTinyPrint) {
  std::vector<TextSpan> spans;
  for (const int y : {10, 8, 6, 4}) {
    spans.push_back(at(0, y, fmt::format("at {:02}", y)));
    spans.back().font_size = spans.back().height = 1;
  }
  // Changes the height alone. The tiny lines keep a font size of 1 and the letters below one of
  // 10, so height and font size disagree on purpose.
  spans.front().height = 8;
  spans.push_back(at(30, 0, "T"));
  spans.back().height = 40;
  spans.push_back(at(40, 0, "all"));
  spans.back().height = 18.5;
  EXPECT_EQ(page_text(spans), "at 08\nat 06\nat 04\nat 10 T all\n");
}

TEST(Layout, KeepsLinesInOrderWhereALargeWordIsPrintedOverThem) {
  std::vector<TextSpan> spans;
  for (const int line : {0, 1, 2, 3}) {
    spans.push_back(at(0, -12 * line, fmt::format("a line with number {}", line)));
  }
  // Not marked as slanted, so `lay_out` leaves the word in the text instead of reading it last.
  // Nor is it taken for an initial, as it has more than one letter. It has to join one line and
  // leave the order of the four intact.
  spans.push_back(at(50, -30, "DRAFT"));
  spans.back().font_size = spans.back().height = 100;
  EXPECT_EQ(page_text(spans),
            "a line with number 0 DRAFT\na line with number 1\n"
            "a line with number 2\na line with number 3\n");
}

TEST(Layout, ReadsAWordThatIsSlantedAcrossColumnsAfterThem) {
  std::vector<TextSpan> spans;
  std::string expected;
  for (const int x : {0, 260}) {
    for (int line = 0; line < 12; ++line) {
      expected += spans.emplace_back(running_text(x, 600 - 12 * line)).text + "\n";
    }
  }
  // Reaches from 150 to 450 and so across the gutter between 240 and 260. As it is slanted and
  // larger than twice the median of 10, `lay_out` sets it apart before it looks for columns.
  TextSpan& stamp = spans.emplace_back(at(150, 500, "DRAFT"));
  stamp.font_size = stamp.height = 100;
  stamp.width = 300;
  stamp.is_slanted = true;
  EXPECT_EQ(page_text(spans), expected + "DRAFT\n");
}

TEST(Layout, KeepsWhatIsFilledInOverAForm) {
  // "25" begins at the sixth byte of the first text, at 25 points, so the second span covers the
  // same figure. It is dropped as a repetition at the same size, and kept once its font size is 8.
  std::vector<TextSpan> spans{at(0, 0, "5 of 25 pages"), at(25, 0, "25")};
  EXPECT_EQ(page_text(spans), "5 of 25 pages\n");
  spans[1].font_size = 8;
  EXPECT_EQ(page_text(spans), "5 of 25 pages 25\n");
}

TEST(Layout, KeepsSmallPrintOnTheLineThatItFollows) {
  // Starts at 55, where the first span ends, but 6 points higher. It must stay on that line, and
  // the block must still report the height at which it was drawn.
  TextSpan end = at(55, 6, "rd");
  end.font_size = end.height = 7;
  const std::vector<TextSpan> spans{at(0, 0, "end of the "), end, at(65, 0, " grade")};
  EXPECT_EQ(page_text(spans), "end of the rd grade\n");
  EXPECT_EQ(group_spans_into_blocks(spans).at(0).spans.at(1).y, 6);
}

// Whether it is drawn before the lines beside it or after them.
TEST(Layout, ReadsALargeInitialWithItsWord) {
  const struct {
    TextSpan initial;
    std::vector<TextSpan> lines;
    std::string_view text;
  } cases[] = {{at(0, 12, "T"),
                {at(22, 24, "he domestic cat"), at(22, 12, "hunts at night.")},
                "The domestic cat\nhunts at night.\n"},
               {at(182, 12, "ח"),
                {at(100, 24, ",תיבה לות"), at(105, 12, "הלילב דצ")},
                "חתול הבית,\nצד בלילה\n"},
               {at(0, 12, "L"), {at(22, 24, "’ÉTÉ"), at(22, 12, "arrive.")}, "L’ÉTÉ\narrive.\n"},
               // Two that are no part of the next word.
               {at(0, 12, "В"), {at(22, 24, "Москве"), at(22, 12, "снег.")}, "В Москве\nснег.\n"},
               {at(0, 12, "J"), {at(22, 24, "• Use"), at(22, 12, "this")}, "J • Use\nthis\n"},
               // Two that begin no word: one above how it is read, and a sum.
               {at(0, 12, "仲"), {at(22, 24, "ちゆう"), at(22, 0, "よし")}, "ちゆう\n仲\nよし\n"},
               {at(0, 12, "Σ"), {at(22, 24, "2"), at(22, 0, "3")}, "2\nΣ\n3\n"},
               // Beside an ideographic space.
               {at(0, 12, "T"), {at(22, 24, "\u3000"), at(22, 0, "two")}, "T\ntwo\n"},
               {at(182, 12, "ח"), {at(165, 24, "\u3000"), at(165, 0, "םולש")}, "ח\nשלום\n"}};
  for (const auto& c : cases) {
    std::vector<TextSpan> spans = c.lines;
    // Takes the reference from what `insert` returns, since inserting may move the elements.
    TextSpan& initial = *spans.insert(spans.begin(), c.initial);
    initial.font_size = initial.height = 30;
    // The initial now ends 2 points before the line beside it, within the 7.5 that
    // `take_in_initials` allows for a size of 30. It is moved to the line at 24 and ends where
    // "he" starts, which gives "The". Before "Москве", which begins a word of its own, it ends 4
    // points earlier, 0.4 of the font size, and a space appears.
    initial.width = 20;
    EXPECT_EQ(page_text(spans), c.text);
    // Moves the initial from the front to the end, so that it is drawn after its lines.
    std::ranges::rotate(spans, spans.begin() + 1);
    EXPECT_EQ(page_text(spans), c.text);
  }
}

TEST(Layout, CutsAtAGutterBeforeANarrowerBlankStretch) {
  std::vector<TextSpan> spans;
  for (const int y : {60, 48, 12, 0}) spans.push_back(at(0, y, fmt::format("left at {:02}", y)));
  for (const int y : {60, 48, 12, 0}) spans.push_back(at(100, y, fmt::format("right at {:02}", y)));
  const std::vector<TextBlock> blocks = group_spans_into_blocks(spans);
  // Stops the test if the number is wrong, since the blocks are indexed below. The gutter is 50
  // points wide, from 50 to 100, and the blank from 48 down to 12 is 36. `cut_region` prefers the
  // gutter when it is at least as wide, so the left column comes first as a whole.
  ASSERT_EQ(blocks.size(), 8U);
  EXPECT_EQ(blocks[3].text, "left at 00");
  EXPECT_EQ(blocks[4].text, "right at 60");
}

TEST(Layout, JoinsAWordAcrossColumns) {
  std::vector<TextSpan> spans;
  // The last line on the left ends in "sylla-" and the first on the right starts with "bles". The
  // word can come out whole only if the right column directly follows the left one.
  for (const int x : {0, 100}) {
    for (const int y : {60, 48, 12, 0})
      spans.push_back(at(x, y, x == 0 ? "one sylla-" : "bles more"));
  }
  const std::string text = page_text(spans);
  EXPECT_TRUE(text.find("syllables") != std::string::npos) << text;
}

TEST(Layout, KeepsEveryRowOfAVeryLongTable) {
  std::vector<TextSpan> spans;
  for (int row = 0; row < 50'000; ++row) {
    for (const int x : {0, 100}) spans.push_back(at(x, -12.0 * row, "7"));
  }
  // Compares the lengths, 200,000 for 50,000 rows of four characters, so that a failure prints two
  // numbers instead of both texts. A lost row or a missing space would change the length.
  EXPECT_EQ(page_text(spans).size(), 50'000 * std::string_view("7 7\n").size());
}

}  // namespace
}  // namespace pdf_engine::text
