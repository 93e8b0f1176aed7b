/*
 * Sets values in small PDFs built in memory and checks what ends up in the model: the drawn
 * content streams, the /V, /I and /AS entries, the errors and the saved bytes. `Form` builds and
 * loads a document with one top-level field, passes values to the functions under test and looks
 * objects up by number. Most tests are tables of field entries with the expected result. One test
 * interrupts the writes to see that they leave no half-done change, and one checks the choice of a
 * font face directly.
 */
#include "edit/pdf-forms/writeback.h"

#include <gmock/gmock.h>

#include "base/fixtures/interruption.h"
#include "base/fixtures/pdf_builder.h"
#include "edit/pdf-forms/appearance/face.h"
#include "edit/pdf-forms/locate.h"
#include "model/morsane/testing/values.h"

namespace tavorine_forms {
namespace {

using fixtures::Interruption;
using tavorine_morsane::Document;
using tavorine_morsane::Lookup;
using tavorine_morsane::ObjectId;
using tavorine_morsane::parse;
using tavorine_morsane::saved;
using testing::HasSubstr;
using testing::Not;

// A form with the one field "f", which is object 3. `others` are the objects from 4 on.
struct Form {
  explicit Form(const std::string& field, std::vector<std::string> others = {},
                const std::string& form = "") {
    fixtures::PdfBuilder pdf;
    pdf.add("<< /T (f) " + field + " >>");
    // The order fixes the numbers that the tests rely on: the first of these is object 4, the next
    // 5 and so on.
    for (std::string& object : others) pdf.add(std::move(object));
    // The null in front makes every form here check that an entry which is no field is passed
    // over.
    pdf.catalog_entries = "/AcroForm << /Fields [null 3 0 R] " + form + " >>";
    document = tavorine_morsane::load(pdf.build());
  }

  Result<WritebackOutcome> set(const FieldInput& value, std::string_view name = "f") {
    // A new index for each call, so a second write to the same form does not depend on what the
    // first one found.
    FieldIndex index(document);
    return apply_field_value(document, name, value, index);
  }
  Result<WritebackOutcome> select(std::span<const std::string> values) {
    FieldIndex index(document);
    return apply_choice_multi(document, "f", values, index);
  }
  Lookup operator[](uint32_t number) const { return document.lookup(ObjectId{number}); }
  bool needs_appearances() const {
    // Comparing with `true` makes a missing entry count as not set.
    return document.lookup_catalog()["AcroForm"]["NeedAppearances"].boolean() == true;
  }

  Document document;
};

std::string button(const std::string& state) {
  // The appearances are plain numbers rather than streams, which is enough because a state is
  // recognised by its key alone.
  return "<< /AP << /N << /Off 1 /" + state + " 1 >> >> >>";
}

TEST(Writeback, LaysOutText) {
  // The text starts 2 points from the edge when left-aligned. "ABC" in Helvetica at 12 points is
  // 24.672 wide, so centred in 100 it starts at 37.664. Three Courier letters at 10 points take
  // 18, so right-aligned they start at 100 - 2 - 18 = 80. The unusable size "inf" is replaced by
  // an automatic one, (20 - 4) / 1.35 = 11.85.
  const struct {
    std::string field;
    // In the comb fields (flag 16777216), /MaxLen divides the width into cells. With 2 cells of
    // 50, a letter 6 wide starts at 25 - 3 = 22 and the next one 50 further. With 4 cells and
    // right alignment, "12" fills the last two, so "1" starts at 62.5 - 3 = 59.5. Multi-line
    // fields (flag 4096) hold 16 Courier letters of 6 in a line of 96, and a longer word is broken
    // there.
    std::string_view value, content;
  } cases[] = {
      {"/DA (/Helv 12 Tf 0 g) /Q 0", "ABC",
       "/Tx BMC\nq\n1 0 98 20 re W n\nBT\n0 g\n/Helv 12 Tf\n2 6.64 Td\n(ABC) Tj\nET\nQ\nEMC\n"},
      {"/DA (/Helv\\n12\\tTf)", "ABC", "\n37.664 6.64 Td\n"},
      {"/DA (/Cour 10 Tf) /Q 2", "(é)", "\n80 7.2 Td\n(\\(\xE9\\)) Tj\n"},
      {"/DA (/A#20B inf Tf 1 0 0 rg nan g)", "ABC", "\n1 0 0 rg\n/A#20B 11.851851 Tf\n"},
      {"/DA (/Cour 0 Tf) /Ff 8192", "twenty characters ..",
       " 8 Tf\n2 7.76 Td\n(********************)"},
      {"/DA (/Cour 10 Tf) /Ff 4096 /Q 0", "sixteen letters. next\r\r\nb\tc",
       "\n12 TL\n2 8 Td\n(sixteen letters.) Tj\nT*\n(next) Tj\nT*\n() Tj\nT*\n(b c) Tj\nET"},
      {"/DA (/Cour 10 Tf) /Ff 4096 /Q 2", "to extraordinarinesses",
       "\n2 8 Td\n(to extraordinari) Tj\nT*\n60 0 Td\n(nesses) Tj\nET"},
      {"/DA (/Cour 10 Tf) /Ff 16777216 /MaxLen 2", "123",
       "\n22 7.2 Td\n(1) Tj\n50 0 Td\n(2) Tj\nET"},
      {"/DA (/Cour 10 Tf) /Ff 16777216 /MaxLen 4 /Q 2", "12",
       "\n59.5 7.2 Td\n(1) Tj\n25 0 Td\n(2) Tj\nET"},
      {"/DA (/Cour 10 Tf) /Ff 16777216 /MaxLen 4294967295", "1", "\n47 7.2 Td\n(1) Tj\n"},
      {"/DA (/Cour 10 Tf) /MaxLen 0", "123", "\n(123) Tj\n"},
      {"/DA (/Cour 10 Tf)", "12 Main St\r\n\nApt 4\n", "\n(12 Main St Apt 4) Tj\nET"},
      {"/DA (/Cour 10 Tf) /Ff 8192", "a\nb", "\n(***) Tj\nET"},
      {"/MK << /R -90 >>", "A", "\n1 0 18 100 re W n\n"},
  };
  for (const auto& c : cases) {
    // The rectangle has its corners swapped and has to be read as 100 by 20. The form centres by
    // default, so the cases with their own /Q also show that the field's entry wins.
    Form form("/Rect [110 30 10 10] " + c.field, {}, "/Q 1");
    ASSERT_EQ(form.set(input::Text{c.value}), WritebackOutcome{.appearances_generated = 1});
    EXPECT_THAT(plain_text(*form[3]["AP"]["N"].stream()), HasSubstr(c.content)) << c.field;
  }
}

// A font size of 0 in /DA asks for an automatic size, which is what these cases pin down.
TEST(Writeback, ChoosesASizeAtWhichTheValueIsWholeAndLegible) {
  // Of Courier, whose letters are 0.6 wide.
  const std::string long_word(150, 'w');
  // A single line gets (height - 4) / 1.35 at most where the box is tall enough, as 16 / 1.35 for
  // 20. Fifteen letters of 0.6 fill 94 - 4 = 90 at size 10, which keeps the word whole. The word
  // of 150 letters would need less than 1 point for that, so it is broken at size 8 instead.
  const struct {
    std::string field;
    std::string_view value;
    // Equal bounds demand one exact size; the others leave room for a compromise in boxes that are
    // very low.
    float least, most;
  } cases[] = {
      {"[0 0 99 20]", "name", 16 / 1.35f, 16 / 1.35f},
      {"[0 0 99 11]", "name", 6.5f, 11 / 1.35f},
      {"[0 0 9 7]", "X", 4, 7 / 1.35f},
      {"[0 0 99 20] /Ff 4096", "one line", 12, 12},
      {"[0 0 99 40] /Ff 4096", "1\n2\n3\n4\n5", 6, 6},
      {"[0 0 99 10] /Ff 4096", "1\n2\n3\n4\n5", 4, 4},
      // Words stay whole, unless that would take very small type.
      {"[0 0 94 40] /Ff 4096", "fifteen_letters", 10, 10},
      {"[0 0 94 400] /Ff 4096", long_word, 8, 8},
  };
  for (const auto& c : cases) {
    Form form("/DA (/Cour 0 Tf) /Rect " + c.field);
    ASSERT_TRUE(form.set(input::Text{c.value}));
    const std::string content = plain_text(*form[3]["AP"]["N"].stream());
    // The size is the number right after the font name; 6 is the length of "/Cour ".
    const float size = std::stof(content.substr(content.find("/Cour ") + 6));
    EXPECT_TRUE(size >= c.least - 0.01f && size <= c.most + 0.01f) << c.field << ": " << size;
  }
}

TEST(FaceForFont, GoesByTheName) {
  using enum font_data::StandardFont;
  // Covers short resource names with and without a slash, full names with a style after a comma or
  // hyphen, and a monospaced font that is not Courier. A name that matches no family, such as
  // ZapfDingbats, gets Helvetica.
  const std::pair<std::string_view, font_data::StandardFont> cases[] = {
      {"/TiIt", TimesItalic},
      {"HeBO", HelveticaBoldOblique},
      {"Arial,Bold", HelveticaBold},
      {"CourierNewPSMT", Courier},
      {"DejaVuSansMono", Courier},
      {"ZapfDingbats", Helvetica},
      {"Times-BoldItalic", TimesBoldItalic}};
  for (const auto& [name, face] : cases) EXPECT_EQ(face_for_font(name), face) << name;
}

TEST(Writeback, LeavesNoTraceOfTheOldValue) {
  // Objects 3 and 4 list themselves among their own kids, so the walk through the tree must not
  // run in circles. Object 6 has a rectangle of only three numbers and cannot be drawn.
  Form form("/RV (old) /MaxLen 3 /Kids [4 0 R 3 0 R 6 0 R]",
            {"<< /V (old) /Kids [5 0 R 4 0 R] >>", "<< /V (old) /Rect [0 0 9 9] >>",
             "<< /Rect [0 0 9] /AP << >> >>"});
  // One appearance for object 5. Each letter takes two bytes in UTF-8, so cutting to three bytes
  // instead of three characters would show up in the next line.
  EXPECT_EQ(form.set(input::Text{"ééééé"}), WritebackOutcome{.appearances_generated = 1});
  EXPECT_EQ(form[3]["V"].text(), "ééé");
  EXPECT_FALSE(form[3]["RV"] || form[4]["V"] || form[5]["V"] || form[6]["AP"]);
  EXPECT_TRUE(form[5]["AP"] && !form.needs_appearances());

  // This character cannot be drawn here, so the appearance made by the first call has to go and
  // the viewer is asked to draw instead.
  EXPECT_EQ(form.set(input::Text{"山"}), WritebackOutcome{.appearances_deferred = true});
  EXPECT_TRUE(!form[5]["AP"] && form.needs_appearances());
}

TEST(Writeback, ChangesAllOrNothing) {
  const std::string kWidgets = "/Kids [4 0 R 5 0 R] /Opt [(a) (b)] /V (old) ";
  const std::vector<std::string> widgets(2, "<< /Rect [0 0 99 20] /AP << /N << /a 1 >> >> >>");
  // One case for each way a write can go: text drawn or left to the viewer, a choice, a check box
  // and a radio button.
  const struct {
    std::string field;
    FieldInput value;
  } cases[] = {{"/FT /Tx", input::Text{"new"}},     {"/FT /Tx", input::Text{"ł"}},
               {"/FT /Tx", input::Text{"山"}},      {"/FT /Ch", input::Choice{"b"}},
               {"/FT /Btn", input::Checkbox{true}}, {"/FT /Btn /Ff 32768", input::Radio{"a"}}};
  for (const auto kind : {Interruption::WorkLimit, Interruption::FailedAllocation}) {
    for (const auto& c : cases) {
      Form form(kWidgets + c.field, widgets);
      // Compares whole saved files, so a leftover change in any object counts, not just one in the
      // field.
      const auto state = [&] { return saved(form.document); };
      interrupt(
          kind, [&] { ASSERT_TRUE(form.set(c.value)); }, state);
      // Shows that the write did go through in the end and was not merely undone each time.
      EXPECT_NE(form[3]["V"].text(), "old") << c.field;
    }
    // With /NeedAppearances set, writing "f.a" also draws "f.b" and then clears the flag. That
    // work comes after the value is stored, yet an interruption in it has to take the value back
    // as well.
    Form outdated("/Kids [4 0 R 5 0 R]",
                  {"<< /T (a) /Rect [0 0 99 20] >>", "<< /T (b) /V (old) /Rect [0 0 99 20] >>"},
                  "/NeedAppearances true");
    interrupt(
        kind, [&] { ASSERT_TRUE(outdated.set(input::Text{"new"}, "f.a")); },
        [&] { return saved(outdated.document); });
    EXPECT_TRUE(outdated[5]["AP"] && !outdated.needs_appearances());

    Form form(kWidgets + "/FT /Ch /Ff 2097152", widgets);
    // The multiple selection has its own entry point and sets /I after /V, so it is interrupted
    // separately.
    const std::string both[] = {"a", "b"};
    const auto select = [&] { ASSERT_TRUE(form.select(both)); };
    interrupt(kind, select, [&] { return saved(form.document); });
    EXPECT_EQ(form[3]["V"].size(), 2);
  }

  Form form("/FT /Sig");
  // The /AcroForm is written directly in the catalog here, and the writer deals with that before
  // it looks for the field. Equal bytes after a refused type and an unknown name show that this is
  // undone too.
  const std::string before = saved(form.document);
  EXPECT_FALSE(form.set(input::Text{"new"}));
  EXPECT_FALSE(form.set(input::Text{"new"}, "g"));
  EXPECT_EQ(saved(form.document), before);
}

TEST(Writeback, DoesNotSaveWhatOnlyTheOldValueUsed) {
  // The form also uses the second widget's appearance, and nothing ever reached the orphan.
  Form form("/Kids [4 0 R 5 0 R] /V 6 0 R",
            {"<< /Rect [0 0 99 20] /AP 7 0 R >>", "<< /Rect [0 0 99 20] /AP << /N 9 0 R >> >>",
             "(old value)", "<< /N 8 0 R >>", "<< /XObject 10 0 R >>", "(shared)", "(old drawing)",
             "[8 0 R (orphan)]", "<< /AP 9 0 R >>"},
            "/Other 12 0 R");
  // The first widget leads through 7 and 8 to the old drawing in 10. Object 11 also refers to 8,
  // but as nothing reaches 11, that must not keep the drawing alive. Object 9 stays because the
  // form reaches it through 12. The second write makes the value and drawings of the first one
  // obsolete in turn.
  ASSERT_TRUE(form.set(input::Text{"new"}));
  ASSERT_TRUE(form.set(input::Text{"newest"}));
  const std::string file = saved(form.document);
  // The closing parenthesis matters: "(new)" does not match "(newest)".
  for (const char* gone : {"(old value)", "(old drawing)", "(new)"}) {
    EXPECT_THAT(file, Not(HasSubstr(gone)));
  }
  for (const char* kept : {"(newest)", "(shared)", "(orphan)"}) EXPECT_THAT(file, HasSubstr(kept));
}

TEST(Writeback, RepeatsNoEndlessFontNameInEveryWidget) {
  const std::string name(100'000, 'F');
  Form form("/DA (/" + name + " 12 Tf) /Rect [0 0 99 20]");
  ASSERT_TRUE(form.set(input::Text{"new"}));
  // The name is in the file once already, as part of /DA. That leaves 10,000 bytes for everything
  // else, so a single further copy would exceed the limit.
  EXPECT_LT(saved(form.document).size(), 110'000);
}

TEST(Writeback, FindsFieldsByTheirWholeName) {
  Form form("/Kids 4 0 R", {"[5 0 R 7 0 R 8 0 R]", "<< /Kids [6 0 R] >>", "<< /T <FEFF0142> >>",
                            "<< /T 9 0 R >>", "<< /T (a.b) >>", "(a.b)"});
  // "f" itself only groups the others.
  for (const char* name : {"", "f", "f.", "f.a", "fa.b", "a.b", "f.łx"}) {
    // Object 5 has no name and adds no part to the path, so object 6 is "f.ł". Objects 7 and 8
    // have a dot within their own name, which makes both "f.a.b", and "f.a" alone is nothing.
    EXPECT_EQ(form.set(input::Text{"x"}, name).error(), WritebackError::NotFound) << name;
  }
  for (const char* name : {"f.ł", "f.a.b"}) EXPECT_TRUE(form.set(input::Text{name}, name));
  EXPECT_FALSE(form[3]["V"]);
  EXPECT_EQ(form[6]["V"].text(), "f.ł");
  // Two objects with the same full name are one field, so both get the value.
  for (const uint32_t twin : {7, 8}) EXPECT_EQ(form[twin]["V"].text(), "f.a.b");
}

TEST(Writeback, SetsTheStatesOfButtons) {
  // Flag 32768 makes a radio field, and 98304 adds the push-button flag, which does not stop it
  // from taking a radio value. Where no button has states, a radio value is stored as given but no
  // button shows it, whereas check boxes without states are all ticked as "Yes".
  const struct {
    std::string flags;
    std::vector<std::string> widgets;
    FieldInput value;
    // The expected /V of the field, then the /AS of objects 4 and 5.
    std::string_view field, first, second;
  } cases[] = {
      {"0", {button("A"), button("A")}, input::Checkbox{true, "on"}, "A", "A", "A"},
      {"0", {button("A"), button("B")}, input::Checkbox{true, "B"}, "B", "Off", "B"},
      {"0", {button("1"), button("0")}, input::Checkbox{false, "0"}, "0", "Off", "0"},
      {"0", {button("0"), button("0")}, input::Checkbox{false, "0"}, "0", "0", "0"},
      {"0", {button("0"), button("0")}, input::Checkbox{false, "false"}, "Off", "Off", "Off"},
      {"0", {button("A"), button("B")}, input::Checkbox{false, "0"}, "Off", "Off", "Off"},
      {"0", {"<< >>", "<< >>"}, input::Checkbox{true, "x"}, "Yes", "Yes", "Yes"},
      {"32768", {button("A"), button("#E9")}, input::Radio{"é"}, "\xE9", "Off", "\xE9"},
      {"98304", {"<< >>", "<< >>"}, input::Radio{"any"}, "any", "Off", "Off"},
      {"32768",
       {"<< /AP << /N << /A 1 >> >> >>", "<< >>"},
       input::Radio{"Off"},
       "Off",
       "Off",
       "Off"},
      {"32768", {button("A"), button("B")}, input::Radio{""}, "Off", "Off", "Off"},
      {"32768", {button("A"), button("")}, input::Radio{""}, "", "Off", ""},
      {"32768", {"<< >>", "<< >>"}, input::Radio{""}, "Off", "Off", "Off"},
  };
  for (const auto& c : cases) {
    Form form("/FT /Btn /Kids [4 0 R 5 0 R] /Ff " + c.flags, c.widgets);
    // Both widgets count, whether they end up on or off.
    EXPECT_EQ(form.set(c.value), WritebackOutcome{.states_set = 2});
    EXPECT_EQ(form[3]["V"].name(), c.field);
    EXPECT_EQ(form[4]["AS"].name(), c.first);
    EXPECT_EQ(form[5]["AS"].name(), c.second);
  }
}

TEST(Writeback, DrawsEachWidgetInItsOwnStyle) {
  // Object 4 has its own /DA and /Q, while object 5 inherits both from the field. Right-aligned in
  // 99, an "A" of 0.667 * 9 = 6.003 starts at 99 - 2 - 6.003 = 90.997.
  Form form("/DA (/Helv 9 Tf 1 g) /Q 2 /Kids [4 0 R 5 0 R]",
            {"<< /DA (/Cour 10 Tf 0 1 0 rg) /Q 0 /Rect [0 0 99 20] >>", "<< /Rect [0 0 99 20] >>"});
  ASSERT_TRUE(form.set(input::Text{"A"}));
  const auto content = [&](uint32_t id) { return plain_text(*form[id]["AP"]["N"].stream()); };
  EXPECT_THAT(content(4), HasSubstr("\n0 1 0 rg\n/Cour 10 Tf\n2 7.2 Td\n"));
  EXPECT_THAT(content(5), HasSubstr("\n1 g\n/Helv 9 Tf\n90.997 7.48 Td\n"));
  // The form defines no fonts, so the appearance has to bring the one it names.
  EXPECT_EQ(form[4]["AP"]["N"]["Resources"]["Font"]["Cour"]["BaseFont"].name(), "Courier");
}

TEST(Writeback, StoresAChoiceAsItsOptionIsWritten) {
  // The display text of the first is the export value of the second.
  Form form("/FT /Ch /Ff 2097152 /Rect [0 0 99 20] /Opt [[(0) (1)] 7 [(1) (2)] <FEFF0061>]");
  // "1" is both the display text of option 0 and the export value of option 2, and the export
  // value wins. /V keeps the order, the repeat and the original encoding, whereas /I is sorted and
  // has each place once.
  const std::string values[] = {"a", "1", "a"};
  ASSERT_EQ(form.select(values), WritebackOutcome{.appearances_generated = 1});
  EXPECT_EQ(*form[3]["V"].object(), parse("[<FEFF0061> (1) <FEFF0061>]"));
  EXPECT_EQ(*form[3]["I"].object(), parse("[2 3]"));

  // A single choice stores the export value "b" but draws the display text "Second". The old /I
  // pointed to the first option and would contradict the new value, so it has to be gone.
  Form combo("/FT /Ch /Ff 131072 /Rect [0 0 99 20] /I [0] /Opt [(a) [(b) (Second)]]");
  ASSERT_TRUE(combo.set(input::Choice{"Second"}));
  EXPECT_EQ(combo[3]["V"].text(), "b");
  EXPECT_FALSE(combo[3]["I"]);
  EXPECT_THAT(plain_text(*combo[3]["AP"]["N"].stream()), HasSubstr("(Second) Tj"));
}

TEST(Writeback, DrawsAListFromItsTopWithAMarkInSight) {
  // Three lines of 12 points fit.
  const std::string field =
      "/FT /Ch /DA (/Helv 10 Tf) /Rect [0 0 50 40] /Opt [(a) (b) (c) (d) (e) (f) (g)] /TI ";
  // The height of 40 less 2 at either end leaves 36, or three lines of 12. From /TI 1 the lines b,
  // c and d are in sight, so "c" is marked on the second line. "f" is not among them, so the list
  // moves to its last three lines. A /TI of 99 lies beyond the list, which still shows "a" at its
  // top.
  const struct {
    std::string_view top, value, mark, lines;
  } cases[] = {
      {"1", "c", "0 15 50 12 re f", "(b) Tj T* (c) Tj T* (d) Tj T* (e) Tj ET"},
      {"1", "f", "0 15 50 12 re f", "(e) Tj T* (f) Tj T* (g) Tj ET"},
      {"99", "a", "0 27 50 12 re f", "(a) Tj T* (b) Tj T* (c) Tj T* (d) Tj ET"},
  };
  for (const auto& c : cases) {
    Form form(field + std::string(c.top));
    ASSERT_TRUE(form.set(input::Choice{c.value}));
    std::string content = plain_text(*form[3]["AP"]["N"].stream());
    // Line breaks become spaces so that the expected content can be written on one line.
    std::ranges::replace(content, '\n', ' ');
    EXPECT_THAT(content, HasSubstr(c.mark));
    EXPECT_THAT(content, HasSubstr("BT 0 g /Helv 10 Tf 12 TL 2 29 Td " + std::string(c.lines)));
  }
}

TEST(Writeback, DrawsTheBackgroundAndBorder) {
  // The number of colour components picks the operator: one gives gray, three RGB and four CMYK. A
  // border is drawn along its middle, so a width of 1 insets the rectangle by 0.5 and a width of 4
  // by 2. An empty colour or a border width of 0 draws nothing.
  const struct {
    std::string entries;
    std::string_view content;
  } cases[] = {
      {"/MK << /BG [1 1 0] >>", "q 1 1 0 rg 0 0 100 20 re f Q /Tx"},
      {"/MK << /BC [0] >>", "q 0 G 1 w 0.5 0.5 99 19 re S Q /Tx BMC q 1 0 98 20 re W n"},
      {"/MK << /BC [0 0 0 1] >> /BS << /W 4 /S /D /D [5 2] >>",
       "q 0 0 0 1 K 4 w [ 5 2 ] 0 d 2 2 96 16 re S Q /Tx BMC q 4 0 92 20 re W n"},
      {"/MK << /BC [0] >> /BS << /S /U >>", "q 0 G 1 w 0 0.5 m 100 0.5 l S Q"},
      {"/MK << /BC [0] >> /Ff 16777216 /MaxLen 2", "q 0 G 1 w 0.5 0.5 99 19 re 50 0 m 50 20 l S Q"},
      {"/MK << /BC [0] /BG [] >> /Border [0 0 0]", "/Tx"},
      {"/MK << /BC [0] /BG [1] >> /BS << /S /I >>",
       "q 1 g 0 0 100 20 re f 0.5 g 1 1 m 1 19 l 99 19 l 98 18 l 2 18 l 2 2 l f 0.75 g 1 1 m 99 1 "
       "l 99 19 l"},
  };
  for (const auto& c : cases) {
    Form form("/Rect [0 0 100 20] " + c.entries);
    ASSERT_TRUE(form.set(input::Text{"x"}));
    std::string content = plain_text(*form[3]["AP"]["N"].stream());
    std::ranges::replace(content, '\n', ' ');
    // The start has to match, not just some part, so the case that expects "/Tx" shows that
    // nothing is drawn ahead of the text.
    EXPECT_THAT(content, testing::StartsWith(c.content));
  }
}

TEST(Writeback, ARefusedValueChangesNoField) {
  const struct {
    // `other` becomes object 4, which lets flags, type and options come from a parent or through a
    // reference. Object 5 is a button with the state "B", so the last case has two boxes that
    // differ and a name that fits neither.
    std::string field, other;
    FieldInput value;
    std::string_view message;
  } cases[] = {
      {"/Parent 4 0 R", "<< /Ff 1 >>", input::Text{"x"}, "form field 'f' is read-only"},
      {"/Ff 4 0 R", "1", input::Text{"x"}, "form field 'f' is read-only"},
      {"/FT 4 0 R /Ff 65536", "/Btn", input::Checkbox{true, "x"},
       "form field 'f' is a push-button field; cannot apply a checkbox value"},
      {"/FT /Ch /Opt 4 0 R", "[(a)]", input::Choice{"x"},
       "value 'x' is not a valid option for field 'f'"},
      {"/FT /Btn /Ff 32768 /Kids [4 0 R]", button("A"), input::Radio{"x"},
       "value 'x' is not a valid option for field 'f'"},
      {"/FT /Btn /Kids [4 0 R 5 0 R]", button("A"), input::Checkbox{true, "x"},
       "value 'x' is not a valid option for field 'f'"},
  };
  for (const auto& c : cases) {
    Form form("/RV (old) " + c.field, {c.other, button("B")});
    // The rich text is among the first things that a write removes, so its survival shows that the
    // refusal came before any change.
    const tavorine_morsane::Object before = *form[3].object();
    EXPECT_EQ(form.set(c.value).error().message(), c.message);
    EXPECT_EQ(*form[3].object(), before);
  }
}

}  // namespace
}  // namespace tavorine_forms
