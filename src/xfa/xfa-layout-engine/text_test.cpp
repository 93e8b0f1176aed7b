#include "xfa/xfa-layout-engine/text.h"

#include <gmock/gmock.h>

namespace xfa_layout_engine::text {
namespace {

using ::testing::ElementsAre;
using enum FontFamily;

FontMetrics font(FontFamily family) {
  FontMetrics metrics;
  metrics.family = family;
  return metrics;
}

std::vector<std::string_view> texts_of(const TextLayout& layout) {
  std::vector<std::string_view> texts;
  for (const TextLine& line : layout.lines) texts.push_back(line.text);
  return texts;
}

TEST(Text, ClassifiesTypefaces) {
  const std::pair<std::string_view, FontFamily> cases[] = {
      {"Courier New", Monospace}, {"DejaVu Sans Mono", Monospace}, {"Book Antiqua", Serif},
      {"PT Serif", Serif},        {"sans-serif", SansSerif},       {"", SansSerif}};
  for (const auto& [name, family] : cases) EXPECT_EQ(from_typeface(name), family) << name;
}

TEST(Text, MeasuresWithThePublishedWidths) {
  EXPECT_DOUBLE_EQ(font(SansSerif).measure_width("A@'`"), (667 + 1015 + 191 + 333) / 100.0);
  // The "é" is outside the ASCII table and counts as an "n", 556; the no-break space counts as a
  // space, 278.
  EXPECT_DOUBLE_EQ(font(SansSerif).measure_width("é\t\u00A0"), (556 + 278 + 278) / 100.0);
  EXPECT_DOUBLE_EQ(font(Serif).measure_width("Am 0"), (722 + 778 + 250 + 500) / 100.0);
  FontMetrics narrow;
  narrow.use_typeface("Arial Narrow");
  EXPECT_DOUBLE_EQ(narrow.measure_width("A"), 0.82 * 6.67);
  EXPECT_EQ(measure_text("a\nbb\n", font(Monospace)), (types::Size{12, 36}));
  EXPECT_EQ(measure_text("", font(Monospace)), types::Size{});
}

TEST(Text, PrefersTheMetricsOfARealFont) {
  FontMetrics real;
  // The table ends at code 65, "A". "Z" therefore gets the width of the space: (500 + 100) / 1000
  // * 10 = 6.
  real.widths.emplace(66, 500)[' '] = 100;
  real.units_per_em = 2000;
  real.ascender = 2400;
  real.descender = -600;
  EXPECT_EQ(measure_text("AZ", real), (types::Size{6, 15}));
}

TEST(Text, WrapsAtWhiteSpace) {
  const struct {
    std::string_view text;
    double width, indent;
    std::vector<std::string_view> lines;
  } cases[] = {
      {"", 10, 0, {}},
      {"aa bb cc", 30, 0, {"aa bb", "cc"}},
      {"aa bb cc", 29.9, 0, {"aa", "bb", "cc"}},
      {"aa bb cc", 30, 1, {"aa", "bb cc"}},
      {"unbroken word", 5, 0, {"unbroken", "word"}},
      {" a \t\u2003b \n \n", 100, 0, {" a \t\u2003b", "", ""}},
      {"yes     no", 60, 0, {"yes     no"}},
      {"yes     no", 59, 0, {"yes", "no"}},
      {"    aa bb", 36, 0, {"    aa", "bb"}},
  };
  for (const auto& c : cases) {
    const TextLayout wrapped = wrap_text(c.text, font(Monospace), c.width, c.indent);
    EXPECT_EQ(texts_of(wrapped), c.lines) << c.text;
  }

  // With the indent "aaa" reaches 1 + 18 = 19; "b" would reach 31 and wraps without an indent. The
  // blank line has none either, and four lines of 17 make 68.
  const TextLayout wrapped = wrap_text("aaa b\n\nc", font(Monospace), 20, 1, 17);
  std::vector<double> indents;
  for (const TextLine& line : wrapped.lines) indents.push_back(line.indent);
  EXPECT_THAT(indents, ElementsAre(1, 0, 0, 1));
  EXPECT_DOUBLE_EQ(wrapped.width, 19);
  EXPECT_DOUBLE_EQ(wrapped.height, 68);
}

TEST(Text, MeasuresEachRunInItsOwnFont) {
  // In 10-point Courier a letter is 6 points wide, and in 20-point Courier 12.
  const std::string_view text = "aa bbb\n\ncc";
  // The runs are "aa b", "bb\n" and "\ncc", so "bbb" crosses two fonts and takes 6 + 24 = 30
  // points. After "aa" and a blank, 18 points, the line reaches 48.
  TextRun small{text.substr(0, 4), font(Monospace)};
  TextRun large{text.substr(4, 3), small.font};
  large.font.font_size = 20;
  TextRun bold{text.substr(7), font(SansSerif)};
  bold.font.bold = true;
  bold.margin_left = 30;
  const TextRun runs[] = {small, large, bold};

  const TextLayout one = wrap_text(runs, 48);
  EXPECT_THAT(texts_of(one), ElementsAre("aa bbb", "", "cc"));
  EXPECT_EQ(one.width, 48);
  // The blank line ends with the second "\n", which is in the 10-point bold run, hence 12 and not
  // 24.
  EXPECT_EQ(one.height, 24 + 12 + 12);
  EXPECT_EQ(one.lines.back().indent, 30);
  const TextLayout two = wrap_text(runs, 47, 0, 15);
  EXPECT_THAT(texts_of(two), ElementsAre("aa", "bbb", "", "cc"));
  // The given 15 is below the size of the large font, so the line with "bbb" is 20 high.
  EXPECT_EQ(two.height, 15 + 20 + 15 + 15);

  const auto parts = runs_of(text.substr(3, 3), runs);
  ASSERT_EQ(parts.size(), 2);
  EXPECT_EQ(parts[0].text, "b");
  EXPECT_EQ(parts[1].text, "bb");
  EXPECT_DOUBLE_EQ(bold.font.measure_width("c"), 5.56);
}

}  // namespace
}  // namespace xfa_layout_engine::text
