/*
 * Runs small content streams through `TypedIter` and compares what comes out, either as operator
 * structs with their values or, where only the sequence matters, as indices into the
 * `TypedInstruction` variant. The inputs range from well-formed operators to damaged content, long
 * runs of operands and inline images. `expect_next` copies a struct but not the text, numbers or
 * elements it views, so these must be checked before the iterator moves on.
 */
#include "model/pdf-syntax/content/typed_iter.h"

#include <gmock/gmock.h>

#include "model/pdf-syntax/content/untyped_iter.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_syntax::content {
namespace {

using namespace ops;
using namespace std::string_literals;
using support::as_bytes;
using support::as_text;
using ::testing::ElementsAre;

// Throws when the content has ended or the instruction is of another type, so a test stops at the
// first wrong one.
template <typename Op>
Op expect_next(TypedIter& iter) {
  const TypedInstruction* instruction = iter.next();
  if (!instruction) throw std::runtime_error("no further instruction");
  return std::get<Op>(*instruction);
}

template <typename... Ops>
std::vector<size_t> kinds() {
  return {TypedInstruction(Ops()).index()...};
}

std::vector<size_t> kinds_in(std::string_view content) {
  std::vector<size_t> found;
  for (const auto& instruction : TypedIter(as_bytes(content))) found.push_back(instruction.index());
  return found;
}

std::string repeated(std::string_view text, size_t count) {
  std::string result;
  for (size_t i = 0; i < count; ++i) result += text;
  return result;
}

TEST(TypedIter, KnowsEveryOperator) {
  // The operators stand in the order of the variant's alternatives, so the instruction at `i` must
  // have index `i`. `true` is no operator and gives the `Fallback` at the end.
  const auto found = kinds_in(R"pdf(BX EX q Q 1 0 0 1 0 0 cm 1 w 1 J 1 j 1 M [] 0 d /A ri 1 i /A gs
      1 2 m 1 2 l 1 2 3 4 5 6 c 1 2 3 4 v 1 2 3 4 y h 1 2 3 4 re S s f F f* B B* b b* n W W*
      /A CS /A cs SC SCN sc scn 1 G 1 g 1 1 1 RG 1 1 1 rg 1 1 1 1 K 1 1 1 1 k /A sh /A Do BI ID x EI
      1 Tc 1 Tw 1 Tz 1 TL /A 1 Tf 1 Tr 1 Ts BT ET 1 2 Td 1 2 TD 1 0 0 1 0 0 Tm T* ()Tj ()' 1 2 ()"
      []TJ 1 2 d0 1 2 3 4 5 6 d1 /A MP /A 5 DP /A BMC /A<<>>BDC EMC true)pdf");
  ASSERT_EQ(found.size(), std::variant_size_v<TypedInstruction>);
  for (size_t i = 0; i < found.size(); ++i) EXPECT_EQ(found[i], i);
}

TEST(TypedIter, HandsOutDecodedOperandsInOrder) {
  // The 9 is surplus and dropped, `% 7 w` is a comment, and `T#66` spells `Tf`, since escapes are
  // decoded in operator names too.
  TypedIter iter(as_bytes(R"pdf(9 1 2 3 4 5 -.5 cm % 7 w
      1 2 3 4 5 6 c /F#201 12 T#66 [3 2 /x 1] 4 d .5 /P0 1 scn
      [(a\051) -120 <6 2> /N#41 [(nested)] null (c) <zz>] TJ /OC << /MCID 7 >> BDC 1 2 (t(u))")pdf"));
  EXPECT_EQ(expect_next<Transform>(iter).matrix, (Affine{1, 2, 3, 4, 5, -0.5}));
  const auto curve = expect_next<CubicTo>(iter);
  EXPECT_THAT((std::array{curve.control1, curve.control2, curve.end}),
              ElementsAre(Point{1, 2}, Point{3, 4}, Point{5, 6}));
  const auto font = expect_next<TextFont>(iter);
  EXPECT_EQ(font.name, "F 1");
  EXPECT_EQ(font.size, 12);
  const auto dash = expect_next<DashPattern>(iter);
  EXPECT_THAT(dash.lengths, ElementsAre(3, 2));
  EXPECT_EQ(dash.phase, 4);
  const auto color = expect_next<NonStrokeColorNamed>(iter);
  EXPECT_THAT(color.components, ElementsAre(0.5, 1));
  EXPECT_EQ(color.pattern, "P0");

  // The name, the nested array and the null each keep a place as `_`. `<6 2>` is the single byte
  // 0x62, a `b`, and the malformed `<zz>` becomes an empty string.
  std::string shown;
  for (const Operand& element : expect_next<ShowTexts>(iter).elements) {
    shown += element.is_string()   ? "<" + std::string(element.text()) + ">"
             : element.is_number() ? std::to_string(static_cast<int>(element.number))
                                   : "_";
  }
  EXPECT_EQ(shown, "<a)>-120<b>___<c><>");

  const auto marked = expect_next<BeginMarkedContentWithProperties>(iter);
  EXPECT_EQ(marked.properties->to_dict().value().get<int>("MCID"), 7);
  const auto quoted = expect_next<ShowTextWithParameters>(iter);
  EXPECT_EQ(quoted.word_spacing, 1);
  EXPECT_EQ(as_text(quoted.text), "t(u)");
  EXPECT_EQ(iter.next(), nullptr);
}

TEST(TypedIter, PassesOverSomeDamageAndEndsAtTheRest) {
  // `2x` is dropped together with the 1 before it, which leaves `w` without its operand, while a
  // lone `-` still counts as a number for `l`. The stray `>>` breaks off an array, so the `TJ`
  // behind it has no operands. An image without an end uses up the rest and leaves a `Fallback`
  // for `BI`.
  const std::pair<std::string_view, std::vector<size_t>> cases[] = {
      {"1 2 q 3", kinds<SaveState>()},
      {"w (a) 2 Tj 1 (x) scn /A sc qq Q",
       kinds<Fallback, Fallback, Fallback, Fallback, Fallback, RestoreState>()},
      {"1 2x w 1 - l", kinds<Fallback, LineTo>()},
      {"q 10 m Q", kinds<SaveState>()},
      {"q /A 1 2 3 re Q", kinds<SaveState>()},
      {"q 1 ) w ] } > Q", kinds<SaveState, Fallback, RestoreState>()},
      {"[(a) tomato 1x } (b)] TJ [(c) >> (d)] TJ Q", kinds<ShowTexts, Fallback, RestoreState>()},
      {"[(a) 2 (b)) TJ [(c)} TJ Q", kinds<ShowTexts, ShowTexts, RestoreState>()},
      {"[(a) TJ b) TJx (c)] TJ Q", kinds<ShowTexts, RestoreState>()},
      {"q) aa) bb) w) cc) dd) ee Q",
       kinds<SaveState, Fallback, Fallback, Fallback, Fallback, Fallback>()},
      {"q (open Q", kinds<SaveState>()},
      {"q [1 (open ] Q", kinds<SaveState>()},
      {"q BI /W 1 ID", kinds<SaveState>()},
      {"BI /F /Fl ID endless q", kinds<Fallback>()},
  };
  for (const auto& [content, expected] : cases) EXPECT_EQ(kinds_in(content), expected) << content;
}

TEST(TypedIter, KeepsTheNewestOperandsOfALongRun) {
  // The numbers alone fill the limit, so a single `/Old` left among them would make `sc` fail.
  // Surpluses of 256 and 257 lie on both sides of the first batch that `push_operand` drops.
  for (const size_t surplus : {1, 256, 257, 5000}) {
    const std::string content = repeated("/Old ", surplus) + repeated("1 ", 255) + "2 sc";
    TypedIter iter(as_bytes(content));
    const Numbers components = expect_next<NonStrokeColor>(iter).components;
    EXPECT_EQ(components.size(), UntypedIter::kMaxOperands);
    EXPECT_EQ(components.back(), 2);
  }
}

TEST(InlineImage, EndsAtTheTrueEnd) {
  // The separator before `EI` is not part of the expected data. The mask has 9 pixels of one bit
  // in a row, so 2 bytes, and 4 for both rows: exactly `EI q`, whose `EI` must not pass for the
  // end.
  const struct {
    std::string_view entries;
    std::string data;
    std::string_view separator;
  } cases[] = {
      {"/W 5 /H 1 /CS /G", "EI Q ", " "},
      {"/Width 9 /Height 2 /ImageMask true /BPC 8", "EI q", ""},
      {"/W 1 /H 1 /CS /G", "more than its size ", ""},
      {"/W 99999 /H 99999 /CS /RGB", "less ", ""},
      {"/F [/A85 /Fl]", "9jEI\nq~>", "\n"},
      {"/F /A85", "no marker ", ""},
      {"/F /Fl", "", ""},
      {"/F /Fl",
       "\x90"
       "EI\x91 EI \x92 EI Q \x93 EI 1 word EI (\xFE",
       ""},
      {"/F /Fl", "EI " + std::string(300, '\0') + "\x80", ""},
      {"/W 4 /H 1 /CS /Named", "abcd\n", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.data);
    const std::string content = "BI " + std::string(c.entries) + " ID " + c.data +
                                std::string(c.separator) + "EI Q (EI \xE9 ~> EI ) Tj";
    TypedIter iter(as_bytes(content));
    EXPECT_EQ(as_text(expect_next<InlineImage>(iter).stream->stored_data()), c.data);
    // Shows that reading resumes right behind the image, and that the `EI` inside the string was
    // not taken for its end.
    expect_next<RestoreState>(iter);
    expect_next<ShowText>(iter);
  }
}

TEST(InlineImage, DecodesThroughItsAbbreviatedFilter) {
  TypedIter iter(as_bytes("BI /F /AHx ID\r\n4142> EI"));
  EXPECT_EQ(as_text(expect_next<InlineImage>(iter).stream->decoded().value()), "AB");
}

TEST(InlineImage, ManyInARowAreAllFound) {
  // A search that ran to the end of the content for each image would take quadratic time here.
  for (const char* image : {"BI /F /Fl ID EI\xFF EI \xFF EI ", "BI /F /A85 ID x EI "}) {
    EXPECT_EQ(kinds_in(repeated(image, 10000)), std::vector(10000, kinds<InlineImage>()[0]));
  }
}

}  // namespace
}  // namespace pdf_syntax::content
