/*
 * Tests functions through their public interface, with objects written as PDF text. Most tests are
 * tables of cases: `check` builds the object, evaluates it and compares the outputs or expects
 * none. Small helpers write the text for the different kinds. The last two tests cover objects
 * that must be refused, the nesting limit and the sharing of parts.
 */
#include "draw/pdf-interpret/function/function.h"

#include <fmt/core.h>
#include <gtest/gtest.h>

#include "base/fixtures/pdf_builder.h"
#include "base/fixtures/workspace.h"
#include "draw/pdf-interpret/testing/objects.h"

namespace pdf_interpret {
namespace {

using Values = std::vector<float>;
constexpr auto kNoResult = std::nullopt;

struct Case {
  std::string object;
  Values inputs;
  // No value means that the function is built but gives no result for these inputs.
  std::optional<Values> outputs;
};

// The first object is the one built. It has number 3 and the following ones 4, 5 and so on, which
// is how the texts refer to one another.
std::optional<Function> build(const std::vector<std::string>& objects) {
  return Function::create(TestObjects(objects).get());
}

void check(const std::vector<Case>& cases) {
  for (const Case& c : cases) {
    SCOPED_TRACE(c.object + " of " + testing::PrintToString(c.inputs));
    // `value()` throws if the object is refused, so a case needs an object that can be built.
    const auto outputs = build({c.object}).value().eval(c.inputs);
    ASSERT_EQ(outputs.has_value(), c.outputs.has_value());
    if (!outputs) continue;
    ASSERT_EQ(outputs->size(), c.outputs->size());
    for (size_t i = 0; i < outputs->size(); ++i) EXPECT_NEAR((*outputs)[i], (*c.outputs)[i], 1e-4);
  }
}

std::string sampled(int bits, std::string_view entries, std::string_view hex) {
  return fixtures::stream(fmt::format("/FunctionType 0 /BitsPerSample {} {}", bits, entries),
                          fixtures::from_hex(hex));
}

std::string calculator(std::string_view program) {
  // The domain limits a first input to 0 to 2; programs that take no input are unaffected.
  return fixtures::stream("/FunctionType 4 /Domain [0 2]", program);
}

std::string stitching(std::string_view functions, std::string_view entries) {
  return fmt::format("<< /FunctionType 3 /Functions [{}] {} >>", functions, entries);
}

// Gives back its input, clamped to 0 to 9, so inside a stitching function it shows which value was
// passed on.
const std::string kLine = "<< /FunctionType 2 /Domain [0 9] /N 1 >>";

TEST(Function, InterpolatesSamples) {
  // Three samples of 12 bits take 36 bits, and the last digit fills up the fifth byte. Input 7 is
  // clamped to 2 and so gives the last sample.
  const auto twelve = sampled(12, "/Domain [0 2] /Range [0 4095] /Size [3]", "123 ABC FFF 0");
  const std::string plane = "/Domain [0 1 0 1] /Range [0 255 0 255] /Size [2 2]";
  // Two outputs per sample, with the first input varying fastest. At 0.5 and 0.25 the first output
  // is 8 in the lower row and 152 in the upper, and a quarter of the way between them is 44.
  const auto whole = sampled(8, plane, "00 01  10 02  40 03  F0 04");
  // The last byte is missing. Inputs 0 and 0.5 do not need that sample and still give a result,
  // while 0.5 and 0.5 do need it.
  const auto cut_off = sampled(8, plane, "00 01  10 02  40 03  F0");
  // In the 1-bit case the samples are 0 and 1. The reversed Encode turns 0.25 into 0.75, and
  // Decode places that between 2 and 4, at 3.5.
  check({
      {twelve, {0}, Values{0x123}},
      {twelve, {1}, Values{0xABC}},
      {twelve, {7}, Values{0xFFF}},
      {whole, {1, 0}, Values{16, 2}},
      {whole, {0.5, 0.25}, Values{8 + (152 - 8) / 4, 2}},
      {whole, {0, 0, 0}, kNoResult},
      {cut_off, {0, 0.5}, Values{32, 2}},
      {cut_off, {0.5, 0.5}, kNoResult},
      {sampled(32, "/Domain [0 1] /Range [0 1] /Size [2]", "00000000 FFFFFFFF"), {1}, Values{1}},
      {sampled(1, "/Domain [0 1] /Range [0 9] /Size [2] /Encode [1 0] /Decode [2 4]", "40"),
       {0.25},
       Values{3.5}},
      {sampled(8, "/Domain [0 1] /Range [0 1] /Size [0]", "00"), {0}, kNoResult},
  });
}

TEST(Function, RaisesToAPower) {
  // The square root of -1 is NaN, which clamping to the Range turns into its upper end, 1.
  check({
      {"<< /FunctionType 2 /Domain [0 1] /N 1 >>", {3}, Values{1}},
      {"<< /FunctionType 2 /Domain [0 1] /N 2 /C0 [1 0 7] /C1 [0 8] >>", {0.5}, Values{0.75, 2}},
      {"<< /FunctionType 2 /Domain [-1 1] /N 0.5 /Range [0 1] >>", {-1}, Values{1}},
      {kLine, {}, kNoResult},
  });
}

TEST(Function, StitchesIntervalsWithExactEnds) {
  const auto two = [](std::string_view entries) { return stitching(kLine + kLine, entries); };
  // The second encode pair is reversed, so 2048 to 4096 maps to 3 down to 2. The bound itself
  // belongs to the upper interval and gives 3.
  const auto halves = two("/Domain [0 4096] /Bounds [2048] /Encode [0 1 3 2]");
  // With the bound at 1 the last interval has no width, and its encode start, 3, is the result.
  // Two bounds make three intervals, so 0.5 falls in one that has no function.
  check({
      {halves, {0}, Values{0}},
      {halves, {1024}, Values{0.5}},
      {halves, {2048}, Values{3}},
      {halves, {4096}, Values{2}},
      {two("/Domain [0 0.0002] /Bounds [0.0001] /Encode [0 1 3 2]"), {0.00005}, Values{0.5}},
      {two("/Domain [0 1] /Bounds [1] /Encode [0 1 3 2]"), {1}, Values{3}},
      {two("/Domain [0 1] /Bounds [0.2 0.4] /Encode [0 1 3 2]"), {0.5}, kNoResult},
  });
}

TEST(Function, RunsCalculatorPrograms) {
  // The chain of copies doubles the stack to 64 values, and "36 copy" then fills it to exactly
  // 100; one more push has to fail. In the nested conditional, the brace behind the percent sign
  // belongs to a comment and closes nothing.
  const std::pair<std::string_view, std::optional<Values>> programs[] = {
      {"{2 3 add 4 mul 1 sub 2 div neg abs}", Values{9.5}},
      {"{-2.5 round 2.5 round -1.5 floor -1.5 ceiling -1.5 cvi}", Values{-2, 3, -2, -1, -1}},
      {"{-1 0 atan 30 sin 60 cos 2 3 exp 100 log 9 sqrt}", Values{270, 0.5, 0.5, 8, 2, 3}},
      {"{-7 2 idiv -7 2 mod}", Values{-3, -1}},
      {"{3 2 gt not 2 3 gt not 1 1 eq 1 1 le and not 5 not}", Values{0, 1, 0, -6}},
      {"{6 3 and 6 3 or 6 3 xor true false xor}", Values{2, 7, 5, 1}},
      {"{1 33 bitshift 8 -2 bitshift 8 -2147483648 bitshift}", Values{2, 2, 8}},
      {"{1 2 3 3 1 roll}", Values{3, 1, 2}},
      {"{1 2 3 3 -2147483648 roll}", Values{3, 1, 2}},
      {"{1 2 2 copy 2 index exch pop dup}", Values{1, 2, 1, 2, 2}},
      {"{true {false {1} {2} ifelse} {3} ifelse %}\n false {4} if 5} ignored", Values{2, 5}},
      {"{{7} 1 2 lt if}", Values{7}},
      {"{1 dup 2 copy 4 copy 8 copy 16 copy 32 copy 36 copy}", Values(100, 1)},
      {"{1 dup 2 copy 4 copy 8 copy 16 copy 32 copy 36 copy true}", kNoResult},
      {"{pop}", kNoResult},
      {"{1 1 index}", kNoResult},
      {"{1 0 idiv}", kNoResult},
      {"{-2147483648 -1 idiv}", kNoResult},
  };
  for (const auto& [program, outputs] : programs) check({{calculator(program), {}, outputs}});
  // The input 3 is clamped to 2 before the program squares it.
  check({{calculator("{dup mul}"), {3}, Values{4}}});
}

TEST(Function, RefusesMalformedObjects) {
  // The stitching function is object 3 and names itself as its part. The three huge sizes have a
  // product beyond 64 bits. The long run of braces has to meet the nesting limit before it
  // exhausts the call stack.
  for (const std::string& object : {
           std::string("/Identity"),
           std::string("<< /FunctionType 2 /N 1 >>"),
           sampled(3, "/Domain [0 1] /Range [0 1] /Size [2]", "00"),
           sampled(8, "/Domain [0 1] /Range [0 1] /Size [4000000000 4000000000 4000000000]", "00"),
           stitching("3 0 R", "/Domain [0 1] /Encode [0 1]"),
           calculator("{1 2 foo}"),
           calculator("{1 {2} ifelse}"),
           calculator("{1"),
           calculator(std::string(100000, '{')),
       }) {
    // Shortens the message, since one of the objects is 100000 braces long.
    EXPECT_FALSE(build({object})) << object.substr(0, 100);
  }
}

TEST(Function, BoundsNestingAndBuildsSharedPartsOnce) {
  // Each object but the last names the next one twice. If shared parts were built anew for each
  // mention, 32 levels would need 2^31 copies of the innermost.
  const auto doubling = [](int levels) {
    std::vector<std::string> objects;
    for (int i = 1; i < levels; ++i) {
      objects.push_back(stitching(fmt::format("{0} 0 R {0} 0 R", i + 3),
                                  "/Domain [0 1] /Bounds [0.5] /Encode [0 1 0 1]"));
    }
    objects.push_back(kLine);
    return objects;
  };
  // 32 levels are just allowed. An input of 1 falls in the upper interval at each level and is
  // passed on as 1.
  EXPECT_EQ(build(doubling(32)).value().eval(1), Components{1.0f});
  EXPECT_FALSE(build(doubling(33)));

  // Listed from the innermost, a long chain never makes the construction itself deep.
  std::vector<std::string> objects = doubling(100);
  std::string innermost_first;
  // Runs from the innermost object, 102, to object 4, so each part finds its own part already
  // built and the depth stays at 2.
  for (int number = 102; number > 3; --number) innermost_first += fixtures::ref(number) + " ";
  objects[0] = stitching(innermost_first, "/Domain [0 1] /Encode [0 1]");
  // The height does the refusing here: object 102 has 1, object 101 has 2, and object 70 would be
  // the first with 33.
  EXPECT_FALSE(build(objects));
}

}  // namespace
}  // namespace pdf_interpret
