/*
 * Tests the readers of a template from the outside. Apart from the colours, which go straight to
 * their parser, a test hands a fragment of template to TestForm and looks at the nodes, values,
 * metadata and styles that come out. The fragments are dense on purpose: one of them often covers
 * several defaults, odd spellings and fallbacks at once, so an expectation has to be read together
 * with its markup.
 */
#include <gmock/gmock.h>

#include "base/support/binary_text.h"
#include "xfa/pdf-xfa/merger/read/color.h"
#include "xfa/pdf-xfa/testing/test_form.h"

namespace pdf_xfa::merger {
namespace {

using namespace form;
using testing::ElementsAre;

TEST(Read, Colours) {
  // Three hex digits are doubled: f80 is ff, 88, 00, or 255, 136, 0. A plain list may have signs,
  // leading zeros and a surplus fourth part, but 256 makes it unreadable. Inside rgb() numbers are
  // clamped and cut instead: 300 gives 255, -5 gives 0 and 12.9 gives 12.
  const std::pair<const char*, std::optional<Rgb>> cases[] = {
      {" #f80 ", Rgb{255, 136, 0}},
      {"#1a2B3c", Rgb{26, 43, 60}},
      {"+10, 007,0,x", Rgb{10, 7, 0}},
      {"rgb(300, -5, 12.9)", Rgb{255, 0, 12}},
      {"#12345g", {}},
      {"256,0,0", {}},
      {"rgb(1,2,3", {}},
      {"rgb(", {}},
      {"red", {}}};
  for (const auto& [text, color] : cases) EXPECT_EQ(parse_css_color(text), color) << text;
}

TEST(Read, PagesTablesAndVariables) {
  const TestForm form(R"(
      <pageSet><pageArea name="page"><medium short="5" long="10in" orientation="landscape"/>
        <contentArea x="2.54cm" h="100pt"/></pageArea></pageSet>
      <subform name="table" minH="9in" layout="table" columnWidths="1in  -1 20pt">
        <variables><text name="v">x</text><script name="blank"> </script></variables>
        <draw name="cell" colSpan="-1"/></subform>
      <area name="offset"><draw y="1"/></area>)");
  const ContentArea& area = form.node("page").as<PageArea>()->content_areas.at(0);
  // 2.54 cm are an inch, or 72 points. Without a width the area gets 720, the medium's long side
  // of 10 inches, although it starts at 72.
  EXPECT_THAT((std::array{area.x, area.width, area.height}), ElementsAre(72, 720, 100));
  // In landscape the short side is the height, and its bare 5 is in inches: 5 * 72 = 360.
  EXPECT_EQ(form.node("page").box_model.height, 360);
  // The minH of 9in is not taken over for this table.
  EXPECT_EQ(form.node("table").box_model.min_h, 0);
  // The -1 stays negative, and the double blank before it makes no extra column.
  EXPECT_THAT(form.node("table").column_widths, ElementsAre(72, testing::Lt(0), 20));
  EXPECT_EQ(form.node("cell").column_span, -1);
  EXPECT_EQ(form.node("offset").layout, types::LayoutStrategy::Positioned);
  EXPECT_EQ(form.tree.variables.at(0).scope, "table");
  // The script holds nothing but a blank, so it is dropped.
  EXPECT_TRUE(form.tree.variable_scripts.empty());
}

TEST(Read, Fields) {
  const TestForm form(R"(<field name="f"><ui><picture/><choiceList/></ui>
      <font size="inf" typeface="Courier New" letterSpacing="0.5em" fontHorizontalScale="80%"/>
      <caption placement="top" reserve="9pt"><font size="8" weight="bold"/><para hAlign="right"/>
        <value><text>Pick</text></value></caption>
      <value><text> </text><integer>5</integer></value>
      <items save="1"><text>0</text><text>5</text></items><items><text/><text>five</text></items>
    </field>)");
  const FormNode& node = form.node("f");
  // The blank text is passed over for the integer 5. That is second in the list marked save, so
  // the second item of the other list is shown. The empty item before "five" keeps the places in
  // step.
  EXPECT_EQ(resolve_display_value(form.values("f").at(0), form.meta("f")), "five");
  // The size "inf" is unreadable, which leaves the default of 10. The letter spacing below builds
  // on it: 0.5em * 10 = 5.
  EXPECT_EQ(node.font_metrics.font_size, 10);
  EXPECT_EQ(node.font_metrics.family, xfa_layout_engine::text::FontFamily::Monospace);
  EXPECT_EQ(form.meta("f").style->letter_spacing, 5);
  EXPECT_EQ(form.meta("f").style->font_horizontal_scale, 0.8);

  const types::Caption& caption = node.box_model.caption.value();
  EXPECT_EQ(caption.placement, types::CaptionPlacement::Top);
  // The bare 8 is expected as it stands, not converted from inches.
  EXPECT_EQ(caption.font_size, 8);
  EXPECT_EQ(caption.font_weight, "bold");
  EXPECT_EQ(caption.h_align, types::TextAlign::Right);
}

TEST(Read, BordersAndShapes) {
  const TestForm form(R"(
      <field name="three"><ui><textEdit><border><edge presence="hidden"/><edge stroke="none"/>
        <edge thickness="2pt"><color value="9,0,0"/></edge></border></textEdit></ui>
        <border><edge/><fill/></border></field>
      <field name="hidden"><border presence="hidden"><edge/><fill><color value="1,2,3"/></fill></border></field>
      <field name="box"><ui><checkButton size="8pt"><border><fill/><corner radius="2pt"/></border></checkButton></ui></field>
      <draw name="mixed"><border><edge thickness="2pt"><color value="9,0,0"/></edge><edge stroke="dashed"/></border></draw>
      <draw name="round"><border><edge/><corner join="round" radius="2pt"/></border></draw>
      <draw name="arc"><value><arc startAngle="45"><fill><color value="1,2,3"/></fill></arc></value></draw>
      <draw name="line"><value><line slope="/"><edge thickness="3pt"/></line></value></draw>)");
  // The field's own edge gives no thickness and its fill no colour, so the defaults apply: half a
  // point and white.
  EXPECT_EQ(form.meta("three").style->border_thickness, 0.5);
  EXPECT_EQ(form.meta("three").style->fill_color, (Rgb{255, 255, 255}));
  const BorderStyle& three = form.meta("three").style->widget_border.value();
  // Three edges are given for top, right and bottom, and the left repeats the right. The first is
  // hidden and the second has no stroke, so just the bottom is drawn, and the next two
  // expectations take its thickness and colour for the whole border.
  EXPECT_THAT(three.edge_visible, ElementsAre(false, false, true, false));
  EXPECT_EQ(three.border_thickness, 2);
  EXPECT_EQ(three.border_color, (Rgb{9, 0, 0}));
  const BorderStyle& mixed = *form.meta("mixed").style;
  // Two edges alternate: the bottom is like the top and the left like the right. Since the sides
  // differ, the lists for single sides are filled in.
  EXPECT_THAT(mixed.edge_thicknesses.value(), ElementsAre(2, 0.5, 2, 0.5));
  EXPECT_THAT(mixed.edge_strokes.value(), ElementsAre("", "dashed", "", "dashed"));
  EXPECT_EQ(mixed.edge_colors.value()[1], Rgb());
  // A hidden border hides its fill along with its edges.
  EXPECT_FALSE(form.meta("hidden").style->border_thickness ||
               form.meta("hidden").style->fill_color);

  // This border has a fill but no edge, and a check button then gets the default thickness. Its
  // corner is not marked as round, so the radius is ignored, unlike that of "round" below.
  EXPECT_EQ(form.meta("box").style->widget_border->border_thickness, 0.5);
  EXPECT_EQ(form.meta("box").style->widget_border->corner_radius, std::nullopt);
  EXPECT_EQ(form.meta("box").style->check_size, 8);
  EXPECT_EQ(form.meta("round").style->corner_radius, 2);

  // Without a sweep angle the arc goes all the way round, and without an edge it has the default
  // outline.
  EXPECT_EQ(std::get<Arc>(form.node("arc").as<Draw>()->content).sweep_angle, 360);
  EXPECT_EQ(form.meta("arc").style->border_thickness, 0.5);
  EXPECT_EQ(form.meta("arc").style->fill_color, (Rgb{1, 2, 3}));
  EXPECT_TRUE(std::get<Line>(form.node("line").as<Draw>()->content).rising);
  EXPECT_EQ(form.meta("line").style->border_thickness, 3);
}

TEST(Read, BlanksThatMoveTheWords) {
  const auto text_of = [](std::string_view value) {
    const TestForm form("<draw name='d'><value>" + std::string(value) + "</value></draw>");
    return std::get<Text>(form.node("d").as<Draw>()->content).text;
  };
  // Blanks that lead a single line are kept and those at its end dropped, while the next case
  // loses the indentation of a text that spans several lines.
  EXPECT_EQ(text_of("<text>   past 1. </text>"), "   past 1.");
  EXPECT_EQ(text_of("<text>\n   one\n   two\n</text>"), "one\ntwo");
  // The two paragraph separators yield two breaks, and the raw line break before them adds no
  // third.
  EXPECT_EQ(text_of("<text>a.\n&#x2029;&#x2029;</text>"), "a.\n\n");
  // The two blanks in the span and the one before "past" add up to three at the start of the line,
  // but the two around the opening <b> collapse into one.
  EXPECT_EQ(text_of("<exData>\n  <p>\n <span>  </span> past <b> 1.</b></p><p>  a)</p></exData>"),
            "   past 1.\n  a)");
  // Blanks in a spacerun are kept in full, whether they are no-break spaces or plain ones.
  EXPECT_EQ(text_of("<exData><p>YES<span style='xfa-spacerun:yes'>\u00A0 \u00A0 </span>NO"
                    "<span style='xfa-spacerun:yes'>   </span>BOTH</p></exData>"),
            "YES\u00A0 \u00A0 NO   BOTH");
  EXPECT_EQ(text_of("<time>10:30</time>"), "10:30");
}

// Ends each span with a bar, so that one comparison shows both the text and where it is split.
std::string joined(const RichTextSpans& spans) {
  std::string joined;
  for (const RichTextSpan& span : spans) joined += span.text + "|";
  return joined;
}

TEST(Read, RichText) {
  const TestForm form(
      R"(<draw name="d"><font underline="1"/><value><exData contentType="text/html"><body>
      <p style="font-size : 14pt">Total <b>due <i>now</i></b>!<span style="xfa-spacerun:yes"> x </span> y</p>
      <p style="text-decoration:none">next</p></body></exData></value></draw>)");
  EXPECT_EQ(std::get<Text>(form.node("d").as<Draw>()->content).text, "Total due now! x y\nnext");

  const RichTextSpans& spans = form.meta("d").style->rich_text_spans;
  // The spacerun does not split its span, and the break between the paragraphs belongs to the
  // first of them.
  ASSERT_EQ(joined(spans), "Total |due |now|! x y\n|next|");
  // "now" has its size from the paragraph, its weight from <b> and its slant from <i>.
  EXPECT_EQ(spans.at(2).font_size, 14);
  EXPECT_EQ(spans.at(2).font_weight, "bold");
  EXPECT_EQ(spans.at(2).font_style, "italic");
  EXPECT_FALSE(spans.at(3).font_weight || spans.at(4).font_size);
  // The underline comes from the draw's font, until the second paragraph turns it off.
  EXPECT_TRUE(spans.at(3).underline && !spans.at(4).underline);
}

TEST(Read, ABlankLineHasTheStyleOfItsParagraph) {
  const TestForm form(R"(<field name="f"><caption><value><exData contentType="text/html"><body>
      <p>a<br/>b<br/></p><p style="font-size:4pt"> </p><p>c&#x2029;d</p></body></exData></value></caption></field>
      <draw name="plain"><value><exData contentType="text/html"><body><p>a<br/>b</p></body></exData></value></draw>)");
  EXPECT_EQ(form.node("f").box_model.caption->text, "a\nb\n\nc\nd");
  // The second span is the line break of the blank paragraph alone, in its own size of 4pt. The
  // <br/> that ends the first paragraph makes no extra line.
  EXPECT_EQ(joined(form.meta("f").style->caption_spans), "a\nb\n|\n|c\nd|");
  // There are spans just where a style differs from the font, and here none does.
  EXPECT_TRUE(form.meta("plain").style->rich_text_spans.empty());
}

// 24 bits deep, with data for one pixel.
std::string bmp(uint32_t side) {
  support::ByteVector file = support::to_vector("BM");
  for (const uint32_t word :
       {58u, 0u, 54u, 40u, side, side, 0x180001u, 0u, 4u, 0u, 0u, 0u, 0u, 255u}) {
    // Lowest byte first, as the format wants it: 0x180001 becomes 01 00 18 00, one plane and 24
    // bits.
    for (int shift = 0; shift < 32; shift += 8) file.push_back(word >> shift & 0xFF);
  }
  return support::to_base64(file);
}

TEST(Read, Images) {
  const auto draw = [](std::string name, std::string attributes, std::string text) {
    return "<draw name='" + name + "'><value><image " + attributes + ">" + text +
           "</image></value></draw>";
  };
  const auto logo = std::make_shared<const support::ByteVector>(support::to_vector("logo"));
  const TestForm form(draw("wrapped", "contentType='image/gif'", "TWFu\n TWFu") +
                          draw("linked", "href='./logo.png'", "") + draw("small", "", bmp(1)) +
                          draw("huge", "", bmp(7000)),
                      "", {{".\\logo.png", logo}});
  // The base64 is broken over two lines, and the blanks between do not matter.
  EXPECT_EQ(support::as_text(form.node("wrapped").as<Image>()->bytes()), "ManMan");
  // "./logo.png" meets ".\logo.png" by its bare name. Comparing the pointers shows that the data
  // is shared, not copied.
  EXPECT_EQ(form.node("linked").as<Image>()->data, logo);
  // No type is declared, so the BMP is recognised by its bytes.
  EXPECT_THAT(std::string(support::as_text(form.node("small").as<Image>()->bytes())),
              testing::StartsWith("\x89PNG"));
  // 7000 * 7000 is 49 million pixels, which the limit of the reader would allow, but the file has
  // data for one. The node remains an empty draw.
  EXPECT_TRUE(form.node("huge").is<Draw>());
}

}  // namespace
}  // namespace pdf_xfa::merger
