/*
 * Checks the value types and helpers of the form tree: measurements, box sizes, occurrence limits,
 * truncation and displayed values.
 */
#include "xfa/xfa-layout-engine/form.h"

#include <gmock/gmock.h>

namespace xfa_layout_engine::form {
namespace {

using types::Measurement;

TEST(Measurement, ConvertsToPoints) {
  // A number without a unit counts as inches, so "10" gives 720 points. Blanks around the number
  // and the unit are accepted.
  const std::pair<std::string_view, double> cases[] = {
      {"0.5in", 36}, {" 2.54 cm ", 72}, {"-25.4mm", -72}, {".5pt", 0.5},
      {"10", 720},   {"1em", 12},       {"50%", 1.5}};
  for (const auto& [text, points] : cases) {
    EXPECT_DOUBLE_EQ(Measurement::parse(text).value().to_points(), points) << text;
  }
  for (const char* text : {"", "pt", "+3pt", "1e3pt", "12PT", "1.2.3", "-"}) {
    EXPECT_FALSE(Measurement::parse(text)) << text;
  }
  // A number of 308 nines, about 1e308, still fits a double, but 72 times as much does not.
  EXPECT_FALSE(Measurement::parse(std::string(308, '9') + "in"));
}

TEST(BoxModel, AddsItsSurroundWithinItsBounds) {
  types::BoxModel box;
  box.left_inset = 1;
  box.bottom_inset = 2;
  box.border_width = 3;
  box.caption.emplace().reserve = 20;
  // The width is 100 + 1 + 2 * 3 + 20 = 127, as the caption's reserve adds to it, and the height
  // is 50 + 2 + 2 * 3 = 58.
  EXPECT_EQ(box.outer_size({100, 50}), (types::Size{127, 58}));
  box.max_w = 80;
  box.min_h = 40;
  box.max_h = 30;
  // The minimum height of 40 wins over the smaller maximum of 30.
  EXPECT_EQ(box.outer_size({100, 50}), (types::Size{80, 40}));
}

TEST(Occur, LetsTheMaximumWin) {
  EXPECT_EQ(Occur::repeating(2, std::nullopt, 0).initial, 2u);
  // The initial count is first raised from 0 to 5, then lowered to 3.
  EXPECT_EQ(Occur::repeating(5, 3, 0).initial, 3u);
}

TEST(FormTree, ForgetsTruncatedNodes) {
  FormTree tree;
  for (const char* id : {"a", "a", "b"}) {
    FormNodeMeta meta;
    meta.xml_id = id;
    tree.add_node_with_meta({}, meta);
  }
  tree.nodes[0].children = {1, 2};
  EXPECT_EQ(tree.id_index.at("a"), 1u);

  tree.truncate(1);
  EXPECT_EQ(tree.metas.size(), 1u);
  EXPECT_THAT(tree.nodes.at(0).children, testing::IsEmpty());
  // The entry for "a" pointed to the dropped node 1, and must go back to node 0 and not vanish.
  EXPECT_THAT(tree.id_index, testing::ElementsAre(testing::Pair("a", 0)));
}

TEST(DisplayValue, DependsOnTheKindOfField) {
  using enum FieldKind;
  const struct {
    FieldKind kind;
    std::string_view saved, shown;
  } cases[] = {
      {ChoiceList, "1", "One"},
      {ChoiceList, "2", "2"},
      {DateTimeEdit, "2024-03-05T10:00:00", "2024-03-05"},
      {DateTimeEdit, "2024-3-5", "2024-3-5"},
      {NumericEdit, "12345678901234567890.10", "12345678901234567890.1"},
      {NumericEdit, "+00100", "100"},
      {NumericEdit, "-.50", "-0.5"},
      {NumericEdit, "0.00", "0"},
      {NumericEdit, "1e3", "1000"},
      {NumericEdit, "1,250", "1,250"},
      {TextEdit, "007", "007"},
  };
  FormNodeMeta meta;
  meta.save_items = {"1", "2"};
  // One item short on purpose: the saved "2" has no display item and is shown as it is.
  meta.display_items = {"One"};
  for (const auto& c : cases) {
    meta.field_kind = c.kind;
    EXPECT_EQ(resolve_display_value(c.saved, meta), c.shown);
  }
}

}  // namespace
}  // namespace xfa_layout_engine::form
