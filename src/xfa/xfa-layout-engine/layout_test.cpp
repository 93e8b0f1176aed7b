#include "xfa/xfa-layout-engine/layout.h"

#include <fmt/core.h>
#include <gmock/gmock.h>

#include <cstdlib>
#include <limits>

#include "base/support/work.h"
#include "xfa/xfa-layout-engine/testing/sketch.h"

namespace xfa_layout_engine::layout {
namespace {

using namespace testing;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::SizeIs;
using Box = types::BoxModel;
using Meta = form::FormNodeMeta;
using enum types::LayoutStrategy;

// "name(x,y wxh)", then its lines in quotes or its children in braces.
std::string describe(const form::FormTree& tree, std::span<const LayoutNode> boxes) {
  std::string out;
  for (const LayoutNode& box : boxes) {
    // The `g` format keeps six significant digits, so rounding noise in a sum does not reach the
    // text.
    out += fmt::format("{}{}({:g},{:g} {:g}x{:g})", out.empty() ? "" : " ",
                       tree.nodes[box.form_node].name, box.x, box.y, box.width, box.height);
    // A box with other content, such as an image, shows by its name and size alone.
    if (const auto* text = std::get_if<WrappedText>(&box.content)) {
      for (const auto& line : text->lines) out.append("'").append(line.text).append("'");
    }
    if (!box.children.empty()) out += "{" + describe(tree, box.children) + "}";
  }
  return out;
}

// One text for each page, or the error.
std::vector<std::string> lay_out(const form::FormTree& tree, LayoutSwitches switches = {}) {
  // Children are added to a tree before their parent, so the root is the last node. The tree must
  // stay alive while the result is read, as the boxes borrow from it.
  const auto dom = LayoutEngine(tree, switches).layout(tree.nodes.size() - 1);
  if (!dom) return {dom.error().message()};
  std::vector<std::string> pages;
  for (const LayoutPage& page : dom->pages) pages.push_back(describe(tree, page.nodes));
  return pages;
}

std::vector<std::string> lay_out(const Sketch& root, LayoutSwitches switches = {}) {
  form::FormTree tree;
  root.add_to(tree);
  return lay_out(tree, switches);
}

// On pages with a content area of 200 by 100.
std::vector<std::string> lay_out_body(std::vector<Sketch> body) {
  return lay_out(document({page_area(200, 100)}, std::move(body)));
}

// The expected positions include the parent's margins. In the first case the bottom right corner
// of `a` is at (100,60), so the box starts at 100 - 50 + 2 = 52 and 60 - 20 + 2 = 42. A hidden box
// takes no room, while an invisible one keeps its room and loses its children. In a wrapping row,
// alignment applies line by line: `b` and `c` leave 200 - 170 = 30 points, so `b` starts at 15.
TEST(Layout, ArrangesChildrenByStrategy) {
  constexpr auto kCenter = types::TextAlign::Center;
  // Table columns that exceed the width shrink in proportion: 60, 100 and 240 in 200 become 30, 50
  // and 120. A column of -1 takes its width from its cells, and a span of -1 takes the columns
  // that are left, so the surplus cell after it is dropped. A fixed height of 50 grows to hold 60
  // points of children, but a maximum of 50 drops the block that does not fit.
  const struct {
    Sketch node;
    std::string expected;
  } cases[] = {
      {subform(
           "s", Positioned,
           {block("a", 50, 20).at(100, 60).with(&Meta::anchor_type, form::AnchorType::BottomRight),
            block("b", 20, 10).at(30, 5).with(&Meta::anchor_type, form::AnchorType::MiddleCenter)})
           .margins(2),
       "s(0,0 200x64){a(52,42 50x20) b(22,2 20x10)}"},
      {flow("s", {field("a", "x"), block("b", 40, 10).aligned(kCenter).times(2),
                  block("c", 9, 9).with(&Meta::presence, form::Presence::Hidden)})
           .margins(5),
       "s(0,0 200x42){a(5,5 190x12)'x' b(80,17 40x10) b(80,27 40x10)}"},
      {flow("s", {flow("a", {field("x", "x")}).with(&Meta::presence, form::Presence::Invisible),
                  block("b", 40, 10)}),
       "s(0,0 200x22){a(0,0 200x12) b(0,12 40x10)}"},
      {subform("s", LeftToRightTB,
               {block("a", 120, 10).aligned(kCenter), block("b", 120, 10).aligned(kCenter),
                block("c", 50, 15)}),
       "s(0,0 200x25){a(40,0 120x10) b(15,10 120x10) c(135,10 50x15)}"},
      {subform("s", RightToLeftTB, {block("a", 80, 10).times(3)}),
       "s(0,0 200x20){a(120,0 80x10) a(40,0 80x10) a(120,10 80x10)}"},
      {row("s", {block("a", 100, 10).times(3)}).with(&Box::width, 150),
       "s(0,0 150x10){a(0,0 100x10) a(100,0 100x10)}"},
      {flow("s", {block("a", 10, 30).times(2)}).with(&Box::height, 50),
       "s(0,0 200x60){a(0,0 10x30) a(0,30 10x30)}"},
      {flow("s", {block("a", 10, 30).times(2)}).with(&Box::max_h, 50),
       "s(0,0 200x50){a(0,0 10x30)}"},
      {table("t", {100, -1},
             {row("r", {block("a", 30, 10), block("b", 60, 20)}),
              row("r", {field("c", "x").span(-1), block("surplus", 0, 0).span(-1)})}),
       "t(0,0 200x32){r(0,0 200x20){a(0,0 100x20) b(100,0 60x20)} r(0,20 200x12){c(0,0 "
       "160x12)'x'}}"},
      {table("t", {60, 100, 240}, {row("r", {field("a", "aa bb cc"), field("b", "").span(2)})}),
       "t(0,0 200x24){r(0,0 200x24){a(0,0 30x24)'aa bb''cc' b(30,0 170x24)}}"},
      {table("t", {60, 100},
             {subform("r", RightToLeftRow, {block("a", 1, 10), block("b", 1, 10)})}),
       "t(0,0 200x10){r(0,0 200x10){a(100,0 60x10) b(0,0 100x10)}}"},
      {field("f", "aa bb cc")
           .with(&Box::width, 60)
           .with(&Box::caption,
                 [] {
                   types::Caption caption;
                   // Leaves 60 - 25 = 35 points for the value: "aa bb" needs 30 and fits, and "cc"
                   // wraps.
                   caption.reserve = 25;
                   return caption;
                 }()),
       "f(0,0 60x24)'aa bb''cc'"},
      {field("f", "007.50").with(&Meta::field_kind, form::FieldKind::NumericEdit),
       "f(0,0 200x12)'7.5'"},
      {field("f", "AAAA\nAAAA").with(&Meta::field_kind, form::FieldKind::ImageEdit),
       "f(0,0 200x0)"},
  };
  for (const auto& c : cases) EXPECT_THAT(lay_out_body({c.node}), ElementsAre(c.expected));
}

// The heights add up to 100.002 in a room of 100, and the widths to 200.001 in 200. Without a
// tolerance the third block would start a new page, or a second line that makes the row 120 high.
TEST(Layout, FitsWhatExceedsItsRoomOnlyByRounding) {
  EXPECT_THAT(lay_out_body({block("a", 5, 33.334).times(3)}), SizeIs(1));
  EXPECT_THAT(lay_out_body({subform("s", LeftToRightTB, {block("a", 66.667, 60).times(3)})}),
              SizeIs(1));
}

TEST(Layout, KeepsALineThatIsAHairTooWide) {
  // 30 points wide.
  EXPECT_THAT(lay_out_body({field("f", "aa aa").with(&Box::width, 29.75)}),
              ElementsAre("f(0,0 29.75x12)'aa aa'"));
}

// Below `a` 40 points are left, less 10 for the margins of `s`. Two lines take 24 of these 30 and
// a third would need 36, so the text is cut there. Both parts of `s` have their margins in full:
// 24 + 10 = 34.
TEST(Layout, CutsTextAtAnyDepthAndKeepsTheMarginsOnBothSides) {
  EXPECT_THAT(lay_out_body({block("a", 10, 60),
                            flow("s", {flow("t", {field("f", "1\n2\n3\n4")})}).margins(5)}),
              ElementsAre("a(0,0 10x60) s(0,60 200x34){t(5,5 190x24){f(0,0 190x24)'1''2'}}",
                          "s(0,0 200x34){t(5,5 190x24){f(0,0 190x24)'3''4'}}"));
}

// The children are taken by their position and not in the order of the form: `c` is listed first
// but lands on the last page. The part on a later page moves up to its first child, so the gap
// between 110 and 300 makes no empty pages, while `b` keeps its x of 7.
TEST(Layout, CutsPositionedContentBetweenChildren) {
  EXPECT_THAT(lay_out_body({subform(
                  "s", Positioned,
                  {block("c", 5, 50).at(0, 300), block("a", 5, 50), block("b", 5, 50).at(7, 60)})}),
              ElementsAre("s(0,0 200x50){a(0,0 5x50)}", "s(0,0 200x50){b(7,0 5x50)}",
                          "s(0,0 200x50){c(0,0 5x50)}"));
}

// The subform is 60 high and finds 50 points left, though it would fit a page of its own.
TEST(Layout, KeepsPositionedContentWholeUnlessItMayBeCut) {
  const Sketch form = subform("s", Positioned, {block("b", 5, 30), block("c", 5, 30).at(0, 30)});
  EXPECT_THAT(lay_out_body({block("a", 5, 50), flow("t", {form})}),
              ElementsAre("a(0,0 5x50)", "t(0,0 200x60){s(0,0 200x60){b(0,0 5x30) c(0,30 5x30)}}"));
  // With permission to cut, `b` ends at 50 + 30 = 80 and stays, and `c` would end at 110 and moves
  // on.
  EXPECT_THAT(lay_out_body({block("a", 5, 50), Sketch(form).with(&Meta::may_be_cut, true)}),
              ElementsAre("a(0,0 5x50) s(0,50 200x30){b(0,0 5x30)}", "s(0,0 200x30){c(0,0 5x30)}"));
}

// The text is 9 * 12 = 108 high, more than any page here. From 60 it has 40 points, room for three
// lines; inside `t` it starts at 35 and has 65, room for five. `b` would end at 120 and moves
// whole. It started at 90, so the next page begins there, and the cut texts resume at 100 - 90 =
// 10.
TEST(Layout, CutsWhatIsHigherThanAPageInsidePositionedContent) {
  const Sketch text = field("f", "1\n2\n3\n4\n5\n6\n7\n8\n9");
  EXPECT_THAT(lay_out_body({subform("s", Positioned,
                                    {block("a", 5, 50).at(9, 20), Sketch(text).at(0, 60),
                                     subform("t", Positioned, {Sketch(text).at(0, 5)}).at(20, 30),
                                     block("b", 5, 30).at(9, 90)})}),
              ElementsAre("s(0,0 200x96){a(9,20 5x50) f(0,60 6x36)'1''2''3' "
                          "t(20,30 6x65){f(0,5 6x60)'1''2''3''4''5'}}",
                          "s(0,0 200x82){f(0,10 6x72)'4''5''6''7''8''9' "
                          "t(20,10 6x48){f(0,0 6x48)'6''7''8''9'} b(9,0 5x30)}"));
}

// The height of 40 is fixed, so the text may run out of its box.
TEST(Layout, CarriesOnWhatOutgrowsAFixedHeightAndThePage) {
  const auto sheet = [](std::string_view text) {
    return subform("s", Positioned,
                   {block("a", 5, 10).at(9, 0), field("f", std::string(text)).at(0, 20)})
        .with(&Box::height, 40);
  };
  // Three lines end at 20 + 36 = 56, still on the page, so nothing is cut and `b` follows at 40,
  // over the text.
  EXPECT_THAT(lay_out_body({sheet("1\n2\n3"), block("b", 5, 5)}),
              ElementsAre("s(0,0 200x40){a(9,0 5x10) f(0,20 6x36)'1''2''3'} b(0,40 5x5)"));
  // Nine lines would end at 128. Six fit into the 80 points below the field's top, and the other
  // three continue in a box as high as they are.
  EXPECT_THAT(lay_out_body({sheet("1\n2\n3\n4\n5\n6\n7\n8\n9")}),
              ElementsAre("s(0,0 200x40){a(9,0 5x10) f(0,20 6x72)'1''2''3''4''5''6'}",
                          "s(0,0 200x36){f(0,0 6x36)'7''8''9'}"));
}

// The row is 120 high because of the nested table. It leaves the 95 points below `x` unused
// although its first nested row would fit, and is cut on the fresh page. The cell `a` is finished
// there and does not return, yet `u` stays at its column's x of 30.
TEST(Layout, CutsATableRowOnlyIfItIsHigherThanAPage) {
  const Sketch nested = table("u", {50}, {row("q", {block("c", 50, 60)}).times(2)});
  const std::string inner = "u(30,0 50x60){q(0,0 50x60){c(0,0 50x60)}}";
  EXPECT_THAT(
      lay_out_body({block("x", 5, 5), table("t", {30, 50}, {row("r", {field("a", "1"), nested})})}),
      ElementsAre("x(0,0 5x5)", "t(0,0 200x60){r(0,0 200x60){a(0,0 30x60)'1' " + inner + "}}",
                  "t(0,0 200x60){r(0,0 200x60){" + inner + "}}"));
}

TEST(Layout, KeepsNodesTogether) {
  const std::vector chain = {block("a", 5, 40),
                             block("b", 5, 40).with(&Meta::keep_next_content_area, true),
                             block("c", 5, 40)};
  // `a` and `b` would fill 80 points, but `c` no longer fits after them, so `b` moves along with
  // it. The same holds inside a flow.
  EXPECT_THAT(lay_out_body(chain), ElementsAre("a(0,0 5x40)", "b(0,0 5x40) c(0,40 5x40)"));
  EXPECT_THAT(lay_out_body({flow("s", chain)}),
              ElementsAre("s(0,0 200x40){a(0,0 5x40)}", "s(0,0 200x80){b(0,0 5x40) c(0,40 5x40)}"));

  // An intact subform moves to a fresh page, and is cut only if that is too small as well.
  EXPECT_THAT(
      lay_out_body(
          {block("a", 5, 10),
           flow("s", {block("b", 5, 60).times(2)}).with(&Meta::keep_intact_content_area, true)}),
      ElementsAre("a(0,0 5x10)", "s(0,0 200x60){b(0,0 5x60)}", "s(0,0 200x60){b(0,0 5x60)}"));
}

// A break deep inside nested flows ends each of them on the page, and each continues on the next
// with the height of its own part.
TEST(Layout, BreaksPages) {
  const Sketch breaking = block("b", 5, 5).with(&Meta::break_before_page, true);
  EXPECT_THAT(
      lay_out_body({flow("s", {flow("t", {block("a", 5, 5), breaking})}), block("c", 5, 5)}),
      ElementsAre("s(0,0 200x5){t(0,0 200x5){a(0,0 5x5)}}",
                  "s(0,0 200x5){t(0,0 200x5){b(0,0 5x5)}} c(0,5 5x5)"));
  // The first block breaks before anything is placed, which must not leave a blank page: 30 and
  // not 31.
  EXPECT_THAT(lay_out_body({Sketch(breaking).times(30)}), SizeIs(30));
}

// The first page is exactly full at 10 + 45 + 45. On the second the leader takes the top 10
// points, the table continues below it, and the trailer stands at the foot, at 100 - 8 = 92.
TEST(Layout, RepeatsTheLeaderAndTrailerOfATable) {
  const auto line = [](std::string name, double height) {
    return row(std::move(name), {block("a", 1, height), block("b", 1, height)});
  };
  // The leader is the table's own first row, found by its name; the trailer is a block of the
  // body.
  const Sketch list = table("t", {30, 50}, {line("head", 10), line("r", 45).times(3)})
                          .with(&Meta::overflow_leader, "head")
                          .with(&Meta::overflow_trailer, "foot");
  const std::string head = "head(0,0 200x10){a(0,0 30x10) b(30,0 50x10)}";
  const std::string cells = "200x45){a(0,0 30x45) b(30,0 50x45)}";
  EXPECT_THAT(lay_out_body({list, block("foot", 20, 8)}),
              ElementsAre("t(0,0 200x100){" + head + " r(0,10 " + cells + " r(0,55 " + cells + "}",
                          head + " foot(0,92 20x8) t(0,10 200x45){r(0,0 " + cells + "}"));

  // A table that starts on a later page has its heading once.
  EXPECT_THAT(lay_out_body({block("x", 5, 95), list}).at(1), ::testing::StartsWith("t(0,0"));
}

// Each field of 80 needs a page of its own. The last page area serves again once the areas run
// out, so the third page looks like the second.
TEST(Layout, UsesPageAreasInOrderWithTheirFixedContent) {
  Sketch logo = block("logo", 20, 20).at(3, 4);
  // An empty field would not be drawn, and the later checks depend on what counts as drawn.
  logo.node.node_type = form::Image{};
  const std::vector areas = {page_area(200, 100, {logo}), page_area(200, 100, {field("n", "2")})};
  EXPECT_THAT(lay_out(document(areas, {field("f", "x").with(&Box::height, 80).times(3)})),
              ElementsAre("logo(3,4 20x20) f(0,0 200x80)'x'", "n(0,0 6x12)'2' f(0,0 200x80)'x'",
                          "n(0,0 6x12)'2' f(0,0 200x80)'x'"));

  // Nothing that is drawn, and no break or cut, calls for the second page area.
  EXPECT_THAT(lay_out(document(areas, {block("a", 5, 80).times(3)})), SizeIs(1));
  // Here the same blocks sit in a flow that has to be cut, which does call for further pages.
  EXPECT_THAT(lay_out(document(areas, {flow("s", {block("a", 5, 80).times(3)})})), SizeIs(3));
  // A check button counts as drawn even when its value is empty.
  const Sketch box = block("a", 5, 80).with(&Meta::field_kind, form::FieldKind::CheckButton);
  EXPECT_THAT(lay_out(document(areas, {Sketch(box).times(3)})), SizeIs(3));
  // Two sheets of 80 do not fit one page. The switch decides whether the second gets its own.
  const Sketch sheets =
      document(areas, {subform("s", Positioned, {box}).with(&Box::height, 80).times(2)});
  EXPECT_THAT(lay_out(sheets), SizeIs(2));
  EXPECT_THAT(lay_out(sheets, {.overflow_static_body_continuation = false}), SizeIs(1));
}

// The two blocks need 110 points, more than the content area's 100 but less than the page's 120. A
// block at the top of the page leaves that extra room usable. One at 105 to 115 does not, even
// when it is nested in a subform that starts at the top.
TEST(Layout, FillsAPageDownToItsFootUnlessItHasAFooter) {
  const auto count_pages = [](std::vector<Sketch> fixed) {
    const Sketch page = page_area(200, 100, std::move(fixed)).with(&Box::height, 120);
    return lay_out(document({page}, {flow("s", {block("a", 5, 55).times(2)})})).size();
  };
  EXPECT_EQ(count_pages({block("head", 5, 10)}), 1);
  EXPECT_EQ(count_pages({subform("all", Positioned, {block("foot", 5, 10).at(0, 105)})}), 2);
}

TEST(Layout, LeavesPositionedSubformsInPlaceUnlessTheyWouldOverprint) {
  const Sketch part = subform("s", Positioned, {block("a", 5, 10)});
  // Boxes left in place are as wide as their content; those that are stacked below take the full
  // 200.
  EXPECT_THAT(lay_out_body({part, Sketch(part).at(0, 50)}),
              ElementsAre("s(0,0 5x10){a(0,0 5x10)} s(0,50 5x10){a(0,0 5x10)}"));
  EXPECT_THAT(lay_out_body({part, part}),
              ElementsAre("s(0,0 200x10){a(0,0 5x10)} s(0,10 200x10){a(0,0 5x10)}"));

  // The subform and `b` need 105 points, so the subform would be alone on a page with just 10 in
  // use. By default it is painted on the next page instead, after `b` and at the top.
  const Sketch tiny_first = document({page_area(200, 100)}, {part, block("b", 5, 95)});
  EXPECT_THAT(lay_out(tiny_first), ElementsAre("b(0,0 5x95) s(0,0 200x10){a(0,0 5x10)}"));
  EXPECT_THAT(lay_out(tiny_first, {.tiny_positioned_page_coalesce = false}), SizeIs(2));
}

// A letter page is 792 points high, so two blocks of 500 need two pages. In a positioned root, a
// child at 900 keeps its place beyond the foot and adds no page.
TEST(Layout, UsesLetterPagesWithoutPageAreas) {
  EXPECT_THAT(lay_out(flow("root", {block("a", 5, 500).times(2)})),
              ElementsAre("a(0,0 5x500)", "a(0,0 5x500)"));
  EXPECT_THAT(lay_out(subform("root", Positioned, {block("a", 5, 5).at(1, 900)})),
              ElementsAre("a(1,900 5x5)"));
}

// With a value the three instances appear; with an empty one they shrink to one.
TEST(Layout, ShowsABlankRepeatingSubformOnce) {
  for (const auto& [value, count] : {std::pair{"", 1}, std::pair{"x", 3}}) {
    Sketch repeated = flow("s", {field("f", value)});
    repeated.node.occur = form::Occur::repeating(0, 5, 3);
    form::FormTree tree;
    const auto root = document({page_area(200, 100)}, {repeated}).add_to(tree);
    EXPECT_THAT(LayoutEngine(tree).layout(root)->pages.at(0).nodes, SizeIs(count));
  }
}

TEST(Layout, EndsOnHostileForms) {
  // Refused by count, before the copies could exhaust memory. In the nested case 65536 * 65536 is
  // 2^32, which would wrap to 0 in 32 bits.
  const auto too_many = ElementsAre("General(\"form has over 1000000 nodes\")");
  EXPECT_THAT(lay_out_body({block("a", 5, 5).times(4294967295)}), too_many);
  EXPECT_THAT(lay_out_body({flow("s", {block("a", 5, 5).times(65536)}).times(65536)}), too_many);
  // The two spans add up to more than a signed 32-bit integer holds. The table has no columns, so
  // the first cell is 0 wide and the second is dropped.
  EXPECT_THAT(
      lay_out_body({table("t", {}, {row("r", {block("a", 5, 5).span(2147483647).times(2)})})}),
      ElementsAre("t(0,0 200x5){r(0,0 200x5){a(0,0 0x5)}}"));
  // Nothing fits a content area of no height, yet a field is placed on each page so that the
  // layout moves on.
  EXPECT_THAT(lay_out(document({page_area(200, 0)}, {field("f", "1\n2").times(3)})), SizeIs(3));

  const Sketch led = block("a", 5, 500).with(&Meta::overflow_leader, "lead").times(3);
  // The leader is higher than the page by itself and must not keep the body from advancing.
  EXPECT_THAT(lay_out_body({flow("lead", {}).with(&Box::height, 400), led}), SizeIs(3));
  // Comparisons with NaN are false, so a loop that waits for a position to pass a limit might
  // never end. It is enough here that some page comes back.
  const double nan = std::numeric_limits<double>::quiet_NaN();
  EXPECT_THAT(
      lay_out_body({subform("s", Positioned,
                            {block("a", nan, nan).at(0, nan).times(40), block("b", 5, 500)})}),
      ::testing::Not(::testing::IsEmpty()));

  const Sketch endless_leader = flow("lead", {flow("s", {block("b", 1, 1).times(4294967295)})});
  // Not passed to anything: it must be alive while the layout runs, so it needs a name. The
  // repeats inside the leader are stopped by it with an exception and not with an error text.
  const support::WorkLimit limit(1'000'000'000);
  EXPECT_THROW(lay_out_body({endless_leader, led}), support::WorkLimitExceeded);

  ::testing::internal::CaptureStderr();
  // Each block fills a page. The 99 beyond the limit are dropped with one warning, and the pages
  // before them are kept.
  EXPECT_THAT(lay_out_body({block("a", 5, 80).times(600)}), SizeIs(501));
  EXPECT_EQ(::testing::internal::GetCapturedStderr(),
            "WARNING: Page limit (501) reached, truncating layout overflow for root\n");
}

// Each wrapper holds the node added before it, so the number of nodes is also the depth. The field
// has 101 lines, 1212 points, and must still be cut over two letter pages at the greatest depth
// allowed. One more wrapper is refused.
TEST(Layout, RefusesNestingBeyondTheLimit) {
  form::FormTree tree;
  field("f", std::string(100, '\n')).add_to(tree);
  const auto wrap = [&] {
    form::FormNode parent;
    parent.children = {tree.nodes.size() - 1};
    tree.add_node_with_meta(std::move(parent));
  };
  while (tree.nodes.size() < kMaxDepth) wrap();
  EXPECT_THAT(lay_out(tree), SizeIs(2));
  wrap();
  EXPECT_THAT(lay_out(tree), ElementsAre("General(\"form is nested over 256 deep\")"));
}

TEST(Layout, ProfilesAndTracesPages) {
  form::FormTree tree;
  const auto root = document({page_area(200, 100)}, {block("a", 5, 70).times(2)}).add_to(tree);
  LayoutProfile profile;
  // The variables are set before the engine is built, because its switches are read once. They are
  // removed afterwards so that other tests stay silent.
  const auto trace_with = [&](const char* setting) {
    setenv("XFA_TRACE_DOC", setting, 1);
    setenv("XFA_OF_TRACE", setting, 1);
    ::testing::internal::CaptureStderr();
    profile = LayoutEngine(tree).layout_with_profile(root).value().second;
    unsetenv("XFA_TRACE_DOC");
    unsetenv("XFA_OF_TRACE");
    return ::testing::internal::GetCapturedStderr();
  };
  const std::string trace = trace_with("1");
  EXPECT_EQ(trace_with("0"), "");

  // The second block would end at 140, so it is the first one left over. The page number stays 0,
  // as the caller is to fill it in. These are the profiles of the untraced run, which replaced
  // those of the traced one.
  EXPECT_THAT(profile.pages, ElementsAre(::testing::FieldsAre("field#a (h=70.0)", 100, 70, 0, true),
                                         ::testing::FieldsAre(std::nullopt, 100, 70, 0, false)));
  EXPECT_THAT(trace, HasSubstr("XFA_OF_TRACE page_areas=1 content_queued=2 ca_h=Some(100.0) "));
  EXPECT_THAT(trace, HasSubstr("fn=layout_internal current_y=70.000 remaining_space=30.000 "));
  EXPECT_THAT(trace, HasSubstr("subform_path=root#root/subform#form/field#a\n"));
}

// Case and surrounding blanks do not matter, and a blank value is off. Other values, even "no" and
// "00", leave the switch on.
TEST(LayoutSwitches, AreOnUnlessClearlyOff) {
  constexpr const char* kVariable = "XFA_TINY_POSITIONED_PAGE_COALESCE";
  const std::pair<const char*, bool> cases[] = {{"no", true}, {"00", true},   {" ", false},
                                                {"0", false}, {"OFF", false}, {" False ", false}};
  for (const auto& [value, on] : cases) {
    setenv(kVariable, value, 1);
    EXPECT_EQ(LayoutSwitches::from_environment().tiny_positioned_page_coalesce, on) << value;
  }
  // An absent variable means on, and removing it restores the default for other tests.
  unsetenv(kVariable);
  EXPECT_TRUE(LayoutSwitches::from_environment().tiny_positioned_page_coalesce);
}

}  // namespace
}  // namespace xfa_layout_engine::layout
