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

TEST(Text, ClassifiesTypefaces) {
  const std::pair<std::string_view, FontFamily> cases[] = {
      {"Courier New", Monospace}, {"DejaVu Sans Mono", Monospace}, {"Book Antiqua", Serif},
      {"PT Serif", Serif},        {"sans-serif", SansSerif},       {"", SansSerif}};
  for (const auto& [name, family] : cases) EXPECT_EQ(from_typeface(name), family) << name;
}

TEST(Text, MeasuresWithThePublishedWidths) {
  EXPECT_DOUBLE_EQ(font(SansSerif).measure_width("A@'`"), (667 + 1015 + 191 + 333) / 100.0);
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
    EXPECT_EQ(wrap_text(c.text, font(Monospace), c.width, c.indent).lines, c.lines) << c.text;
  }

  const TextLayout wrapped = wrap_text("aaa b\n\nc", font(Monospace), 20, 0, 7);
  EXPECT_THAT(wrapped.line_flags, ElementsAre(true, false, true, true));
  EXPECT_DOUBLE_EQ(wrapped.width, 18);
  EXPECT_DOUBLE_EQ(wrapped.height, 28);
}

}  // namespace
}  // namespace xfa_layout_engine::text
