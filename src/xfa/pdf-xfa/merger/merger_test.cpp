/*
 * Runs whole merges on small templates and data and checks the resulting values, node order and
 * break flags. Most tests build a TestForm and look nodes up by name, where values() lists all
 * fields of that name in order. The others call the merge directly, to see its errors or to
 * control the XML around the template.
 */
#include <gmock/gmock.h>

#include "base/support/work.h"
#include "xfa/pdf-xfa/testing/test_form.h"

namespace pdf_xfa {
namespace {

using namespace xfa_layout_engine::form;
using testing::ElementsAre;

// Three records against a minimum of 4 give four rows, the last without a record. A row may search
// deep inside its own record and outside all rows, but not in a neighbouring row.
TEST(Merge, RowsNeverShowAnotherRowsData) {
  const TestForm form(
      R"(<subform><subform name="row"><occur min="4" max="-1"/>
           <field name="item"/><field name="note"/><field name="currency"/><field name="city"/>
         </subform></subform>
         <subform name="tag"><occur max="-1"/><field name="tag"/></subform>
         <field name="deep"/>)",
      "<row><item>a</item><more><note>first</note><deep>found</deep></more></row>"
      "<row><item>b</item></row><row><item>c</item><note>third</note></row>"
      "<currency>EUR</currency><address><city>Graz</city></address><tag>x</tag><tag>y</tag>");
  EXPECT_THAT(form.values("item"), ElementsAre("a", "b", "c", ""));
  // The first note lies one level deeper in its record and is still found. The second row has none
  // and must not borrow "first" or "third".
  EXPECT_THAT(form.values("note"), ElementsAre("first", "", "third", ""));
  // The currency belongs to no row, so every row shows it, even the one without a record.
  EXPECT_THAT(form.values("currency"), ElementsAre("EUR", "EUR", "EUR", "EUR"));
  EXPECT_THAT(form.values("city"), ElementsAre("Graz", "Graz", "Graz", "Graz"));
  // Each record is itself the text that the field of the same name takes.
  EXPECT_THAT(form.values("tag"), ElementsAre("x", "y"));
  // A field outside the rows may look into a record.
  EXPECT_THAT(form.values("deep"), ElementsAre("found"));
}

// "$" starts at the current context and "$record" at the record of the whole form. That is why
// both orders list the same two fees, while each has its own lines.
TEST(Merge, FollowsReferencesIntoNestedTables) {
  const TestForm form(
      R"(<subform name="Order"><occur max="-1"/><bind ref="$.orders.order[*]"/>
           <subform name="Line"><occur min="0" max="-1"/><bind ref="$.line"/>
             <field name="Sku"><bind ref="$.sku"/></field></subform>
           <subform name="Fee"><occur max="-1"/><bind ref="$record.fees.fee[*]"/>
             <field name="Amount"><bind ref="$"/></field></subform>
         </subform>
         <subform name="Head"><bind ref="$data.form.buyer"/><field name="id"/></subform>
         <field name="id"><bind match="none"/><value><text>fixed</text></value></field>
         <field name="id"><bind ref="$.nowhere"/></field>)",
      "<id>7</id><buyer><id>8</id></buyer><fees><fee>1</fee><fee>2</fee></fees><orders>"
      "<order><line><sku>a</sku></line><line><sku>b</sku></line></order>"
      "<order><line><sku>c</sku></line></order></orders>");
  EXPECT_THAT(form.values("Sku"), ElementsAre("a", "b", "c"));
  EXPECT_THAT(form.values("Amount"), ElementsAre("1", "2", "1", "2"));
  // The first id comes from the buyer that its subform is bound to. The second takes no data and
  // keeps its preset, and the third falls back to its name when the reference leads nowhere.
  EXPECT_THAT(form.values("id"), ElementsAre("8", "fixed", "7"));
}

TEST(Merge, NamesakesTakeTheirDataInTurn) {
  const std::string group = R"(<exclGroup name="g">
      <field name="one"><items><integer>1</integer></items></field>
      <field name="two"><value><text>2</text></value><items><text>2</text></items></field>
    </exclGroup>)";
  const TestForm form(repeat("<subform><field name='a'/></subform>", 3) + group + group,
                      "<a>1</a><a>2</a><g>1</g><g/>");
  // The third field finds both values used and starts again with the first.
  EXPECT_THAT(form.values("a"), ElementsAre("1", "2", "1"));
  EXPECT_THAT(form.values("one"), ElementsAre("1", ""));
  // The preset "2" is cleared in both groups: in the first because "1" was chosen, in the second
  // because the empty element chooses nothing.
  EXPECT_THAT(form.values("two"), ElementsAre("", ""));
}

// Only a body in the XHTML namespace counts as rich text, with its paragraphs joined by a line
// break. The other body is an ordinary data group, which has no text of its own.
TEST(Merge, TakesRichTextDataForAValue) {
  const TestForm form("<field name='rich'/><field name='letter'/>", R"(
      <rich><body xmlns="http://www.w3.org/1999/xhtml">
        <p>1<sup>st</sup><span style="xfa-tab-count:1"/>(<b>a</b>)</p><p>b</p></body></rich>
      <letter><body>a group's child</body></letter>)");
  EXPECT_THAT(form.values("rich"), ElementsAre("1st (a)\nb"));
  EXPECT_THAT(form.values("letter"), ElementsAre(""));
}

TEST(Merge, TakesNoValueFromADescriptionOfTheData) {
  const auto data = xfa_dom_resolver::data_dom::DataDom::from_xml(
      "<datasets><data/><dataDescription><form><f/></form></dataDescription></datasets>");
  const auto form = merger::merge(
      "<template><field name='f'><value><text>preset</text></value></field></template>", *data);
  // Children are added before their parent, so the field is the first node.
  EXPECT_EQ(form->tree.nodes.front().as<Field>()->value, "preset");
}

// The records are clamped to the occurrence, so 5 records with min 3 and max 2 give 3 instances.
// With none the initial count applies, which is 2 for the same attributes.
TEST(Merge, CountsInstances) {
  const struct {
    std::string occur;
    size_t records, instances;
    bool is_placeholder = false;
  } cases[] = {{"max='-1'", 4, 4},
               {"max='3'", 4, 3},
               {"min='3' max='2'", 5, 3},
               {"min='3' max='2'", 0, 2},
               {"min='2'", 1, 2},
               {"min='0' max='5' initial='2'", 0, 2},
               {"max='1'", 3, 1},
               {"min='0' max='-1'", 0, 1, true},
               {"min='0' max='-1' initial='2'", 0, 2}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.occur);
    const TestForm form("<subform name='r'><occur " + c.occur + "/><field name='f'/></subform>",
                        repeat("<r><f/></r>", c.records));
    EXPECT_EQ(form.values("f").size(), c.instances);
    // The expanded nodes must no longer repeat, whatever the template said.
    EXPECT_EQ(form.node("r").occur.max, 1u);
    EXPECT_EQ(form.meta("r").zero_instance_placeholder, c.is_placeholder);
    EXPECT_EQ(form.meta("r").presence == Presence::Hidden, c.is_placeholder);
  }
}

// Spaces around the word are ignored. The hidden state of "s" does not reach "b" outside it, and
// the unknown word "yes" leaves the template's own presence of "c" in place.
TEST(Merge, TakesPresenceOnlyFromTheNodesOwnData) {
  const TestForm form(
      R"(<subform name="s"><field name="a"/></subform><field name="b"/>
         <subform name="t"><field name="c" presence="hidden"/></subform>)",
      "<s><presence> hidden </presence></s><t><presence>yes</presence></t>");
  EXPECT_EQ(form.meta("a").presence, Presence::Hidden);
  EXPECT_EQ(form.meta("b").presence, Presence::Visible);
  EXPECT_EQ(form.meta("c").presence, Presence::Hidden);
}

// The break at the end of "a" has nothing after it there, so it moves to the next sibling, "b",
// even though that sits in a subform set. Of a choice only the first subform is kept, so "d" is
// missing from the children.
TEST(Merge, PassesTrailingBreaksOnAndUnwrapsSubformSets) {
  const TestForm form(R"(
      <subform name="a"><field/><breakBefore targetType="pageArea" target="P2"/></subform>
      <subformSet><subform name="b"/>
        <subformSet relation="choice"><occur/><subform name="c"/><subform name="d"/></subformSet>
      </subformSet>
      <breakBefore targetType="contentArea"/><field name="e"/>
      <subform name="f"><breakBefore targetType="contentArea"/><field name="heading"/>
        <break after="pageArea" target="P3"/></subform>)");
  EXPECT_THAT(form.node("form").children,
              ElementsAre(form.id("a"), form.id("b"), form.id("c"), form.id("e"), form.id("f")));
  EXPECT_FALSE(form.meta("a").break_before_page);
  EXPECT_TRUE(form.meta("b").break_before_page);
  EXPECT_EQ(form.meta("b").break_target, "P2");
  EXPECT_FALSE(form.meta("c").break_before_page);
  EXPECT_TRUE(form.meta("e").break_before_content_area);
  EXPECT_FALSE(form.meta("heading").break_before_content_area);
  EXPECT_TRUE(form.meta("f").break_after_page);
  EXPECT_EQ(form.meta("f").break_target, "P3");
}

TEST(Merge, RefusesHostileTemplates) {
  using enum XfaError::Kind;
  // The largest 32-bit count, which has to stop at the node limit.
  const std::string endless = "<subform name='r'><occur min='4294967295'/>";
  EXPECT_EQ(merge_form(endless + "</subform>").error().message(),
            "Data binding failed: more than 200000 nodes");
  {
    // At two nodes per instance the node limit alone would allow about 100,000 copies of this 1
    // MiB text. The work limit has to end the merge earlier, and it does so by throwing.
    const support::WorkLimit limit(1'000'000'000);
    EXPECT_THROW((void)merge_form(endless + "<field name='f'/></subform>",
                                  "<f>" + repeat("x", 1 << 20) + "</f>"),
                 support::WorkLimitExceeded);
  }

  const auto nested = [](size_t depth) {
    return merge_form(repeat("<subform>", depth) + repeat("</subform>", depth));
  };
  EXPECT_TRUE(nested(254));
  // The parser refuses such depth, so the recursive merge never starts on it.
  EXPECT_EQ(nested(100'000).error().kind, ParseFailed);
  EXPECT_EQ(merger::merge("<!DOCTYPE template><template/>", {}).error().kind, ParseFailed);
  EXPECT_EQ(merger::merge("<xdp><config/></xdp>", {}).error().kind, PacketNotFound);
  EXPECT_TRUE(merger::merge("<xdp><template/></xdp>", {}));
}

}  // namespace
}  // namespace pdf_xfa
