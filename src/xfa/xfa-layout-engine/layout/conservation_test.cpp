// However a growable form is cut into pages, nothing is lost, repeated, reordered or overprinted.
#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "xfa/xfa-layout-engine/layout.h"
#include "xfa/xfa-layout-engine/testing/sketch.h"

namespace xfa_layout_engine::layout {
namespace {

using namespace testing;
using enum types::LayoutStrategy;
using Words = std::vector<std::string>;

// Comes off the page height to give the lowest point a box may reach: on a page 300 high that is
// 300 - 72 + 3 = 231.
constexpr double kPageMargin = 72;
// Positioned content may run a point over the end of a page, with its bottom margin.
constexpr double kOverrun = 3;

// Every word of its forms is different, and everything that cannot be cut fits a page.
class FormGenerator {
 public:
  // All choices are drawn from this one generator, so a failing seed can be run again in the same
  // build.
  explicit FormGenerator(unsigned seed) : random_(seed) {}

  Sketch make() {
    return document(several(3, [&] { return page_area(200 + below(200), 200 + below(200)); }),
                    several(6, [&] { return flowed(3); }));
  }

 private:
  // Gives 0 to `limit` - 1, so `limit` must not be zero.
  unsigned below(unsigned limit) { return random_() % limit; }

  template <typename Make>
  std::vector<Sketch> several(unsigned most, Make make) {
    // Makes between one and `most` items, calling `make` anew for each so that they differ.
    std::vector<Sketch> made(1 + below(most));
    std::ranges::generate(made, make);
    return made;
  }

  // Words are consecutive numbers, from one to `most_words` of them, and about one gap in six is a
  // line break. Starting at 7, three words may read "7 8\n9".
  Sketch text(unsigned most_words) {
    std::string value = std::to_string(next_word_++);
    for (unsigned n = below(most_words); n > 0; --n) {
      value += (below(6) == 0 ? "\n" : " ") + std::to_string(next_word_++);
    }
    return field("", value);
  }

  Sketch content(int depth) {
    const auto cell = [&] { return text(4); };
    const auto line = [&] { return row("", several(3, cell)).times(1 + below(3)); };
    const auto tile = [&] { return text(5).with(&types::BoxModel::width, 40 + below(60)); };
    // At depth 0 only the two kinds of text can be drawn, which ends the recursion. Above that, a
    // nested flow takes three of the eight draws.
    switch (below(depth == 0 ? 2 : 8)) {
      case 0: return text(3);
      case 1: return text(150);
      case 2: return table("", {60, -1, 50}, several(8, line));
      case 3: return subform("", below(2) == 0 ? LeftToRightTB : RightToLeftTB, several(20, tile));
      // Holds a single child, as positioned siblings could cover each other and fail the check for
      // overlaps.
      case 4: return subform("", Positioned, {content(depth - 1).at(below(9), below(50))});
      default: return flow("", several(4, [&] { return flowed(depth - 1); }));
    }
  }

  Sketch flowed(int depth) {
    // One node in five occurs twice and shows the same words both times, which add_expected allows
    // for.
    Sketch node = content(depth).margins(below(3)).times(below(5) == 0 ? 2 : 1);
    node.meta.break_before_page = below(20) == 0;
    node.meta.break_after_page = below(20) == 0;
    node.meta.keep_next_content_area = below(6) == 0;
    node.meta.keep_previous_content_area = below(8) == 0;
    node.meta.keep_intact_content_area = below(6) == 0;
    return node;
  }

  std::mt19937 random_;
  int next_word_ = 0;
};

void add_words(std::string_view text, Words& words) {
  // After the last word `end` is npos, and adding 1 wraps it to 0, so nothing is removed and the
  // loop ends. An empty text gives one empty word.
  for (size_t end = 0; end != text.npos; text.remove_prefix(end + 1)) {
    end = text.find_first_of(" \n");
    words.emplace_back(text.substr(0, end));
  }
}

void add_expected(const Sketch& sketch, Words& words) {
  // The whole subtree repeats with its node, so a field that occurs twice in a subform that occurs
  // twice is expected four times.
  for (uint32_t i = 0; i < sketch.node.occur.initial; ++i) {
    if (const auto* field = sketch.node.as<form::Field>()) add_words(field->value, words);
    for (const Sketch& child : sketch.children) add_expected(child, words);
  }
}

// Also checks that the boxes lie apart, and within `height`.
void add_shown(std::span<const LayoutNode> boxes, double height, Words& words) {
  constexpr double kRounding = 1e-6;
  for (auto box = boxes.begin(); box != boxes.end(); ++box) {
    ASSERT_LE(box->y + box->height, height + kRounding);
    for (auto other = boxes.begin(); other != box; ++other) {
      // An earlier box may end above this one or stand beside it, but being below it fails, so
      // this checks the order down the page too.
      ASSERT_TRUE(other->y + other->height <= box->y + kRounding ||
                  other->x + other->width <= box->x + kRounding ||
                  box->x + box->width <= other->x + kRounding)
          << other->form_node << " " << other->x << "," << other->y << " " << other->width << "x"
          << other->height << " / " << box->form_node << " " << box->x << "," << box->y << " "
          << box->width << "x" << box->height;
    }
    if (const auto* text = std::get_if<WrappedText>(&box->content)) {
      ASSERT_LE(text::height_of(text->lines), box->height + kRounding);
      for (const text::TextLine& line : text->lines) add_words(line.text, words);
    }
    // Children are placed relative to their box, so its height is their limit. A fatal failure in
    // here leaves only the inner call; the test sees it through ASSERT_NO_FATAL_FAILURE.
    add_shown(box->children, box->height, words);
  }
}

TEST(Layout, ShowsEveryWordOnceAndInOrder) {
  for (unsigned seed = 0; seed < 150; ++seed) {
    SCOPED_TRACE(seed);
    const Sketch sketch = FormGenerator(seed).make();
    form::FormTree tree;
    const form::FormNodeId root = sketch.add_to(tree);
    // Switches not named here take the defaults of the struct, whatever the environment holds.
    const LayoutSwitches switches{.tiny_positioned_page_coalesce = false};
    const LayoutDom dom = LayoutEngine(tree, switches).layout(root).value();

    Words expected, shown;
    add_expected(sketch, expected);
    for (const LayoutPage& page : dom.pages) {
      ASSERT_NO_FATAL_FAILURE(add_shown(page.nodes, page.height - kPageMargin + kOverrun, shown));
    }
    ASSERT_EQ(shown, expected);
  }
}

}  // namespace
}  // namespace xfa_layout_engine::layout
