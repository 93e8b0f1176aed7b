/*
 * Checks the conversion of colour spaces to sRGB, from written PDF objects through to bytes. Each
 * test writes its objects as strings, the first of which becomes object 3 and the next object 4,
 * so that they can refer to one another, and lets `TestObjects` build the space. Expected colours
 * come from fixed values, from pictures drawn by other renderers, or from comparing the bulk
 * conversion of samples with that of single colours. The remaining tests cover tint functions with
 * the wrong number of results, the telling apart of profiles, the memory budget for profiles, the
 * properties a space reports and the objects that must be refused.
 */
#include "draw/pdf-interpret/color/color_space.h"

#include <fmt/core.h>
#include <gtest/gtest.h>

#include <random>

#include "base/fixtures/pdf_builder.h"
#include "base/fixtures/workspace.h"
#include "draw/pdf-interpret/testing/icc_profiles.h"
#include "draw/pdf-interpret/testing/objects.h"

namespace pdf_interpret {
namespace {

using fixtures::stream;
using Kind = ColorSpace::Kind;
using Objects = std::vector<std::string>;
using Rgb = std::array<int, 3>;

const std::string kD65 = "/WhitePoint [0.9505 1 1.089]";
// The matrix lists the XYZ of red, green and blue in turn, here those of sRGB. They add up to the
// white point, as in 0.4124 + 0.3576 + 0.1805 = 0.9505 for X, so full red and white must come out
// exact.
const std::string kCalRgb = "[/CalRGB <<" + kD65 +
                            "/Gamma [2.2 2.2 2.2] /Matrix [0.4124 0.2126 0.0193 0.3576 0.7152 " +
                            "0.1192 0.1805 0.0722 0.9505]>>]";
// The ranges of a* and b* differ, so that mixing them up would show.
const std::string kLab = "[/Lab << /WhitePoint [0.9642 1 0.8249] /Range [-60 60 0 100] >>]";
// Runs in a straight line from white to red: a tint of 0.2 gives 1, 0.8, 0.8, which is 255, 204,
// 204.
const std::string kRedTint = "<< /FunctionType 2 /Domain [0 1] /N 1 /C0 [1 1 1] /C1 [1 0 0] >>";
// The XYZ of each primary, adding up to about 0.9642, 1, 0.825, the D50 white to which ICC
// profiles refer.
constexpr Primaries kWidePrimaries = {
    {{0.6097, 0.3111, 0.0195}, {0.2053, 0.6257, 0.0609}, {0.1492, 0.0632, 0.7446}}};

// `n` is written as given, whatever the profile holds, so that callers can make the two disagree.
Objects icc_based(int n, const std::string& profile, std::string_view entries = "") {
  return {"[/ICCBased 4 0 R]", stream(fmt::format("/N {} {}", n, entries), profile)};
}

Objects device_n(std::string_view names, std::string_view domain, std::string_view program) {
  return {
      fmt::format("[/DeviceN [{}] /DeviceRGB 4 0 R]", names),
      stream(fmt::format("/FunctionType 4 /Domain [{}] /Range [0 1 0 1 0 1]", domain), program)};
}

// Throws if the space is refused, which fails the test; tests of refusal call `TestObjects`
// directly.
ColorSpace build(const Objects& objects) { return TestObjects(objects).color_space().value(); }

Rgb convert(const ColorSpace& space, const std::vector<float>& components) {
  const Rgba8 color = space.to_rgba8(components);
  return {color.r, color.g, color.b};
}

int distance(const Rgb& a, const Rgb& b) {
  return std::max({std::abs(a[0] - b[0]), std::abs(a[1] - b[1]), std::abs(a[2] - b[2])});
}

// Several rows pin down fallbacks. Two components for DeviceRGB give black. Index 7.3 into a
// palette of two takes the last entry, and -2 the first. A gamma 1 profile turns 0.5 into 188, but
// the one with "sRGB" written at offset 52 is read as DeviceRGB and gives 128. An Alternate of `3
// 0 R` names its own space: the nesting limit ends the recursion, and N = 1 then gives DeviceGray.
TEST(ColorSpace, ConvertsKnownColors) {
  const struct {
    Objects objects;
    std::vector<float> components;
    Rgb rgb;
  } cases[] = {
      {{"/G"}, {0.5}, {128, 128, 128}},
      {{"[/DeviceRGB]"}, {2, -1, 0.5}, {255, 0, 128}},
      {{"/DeviceRGB"}, {1, 1}, {0, 0, 0}},
      {{"/DeviceCMYK"}, {0, 0, 0, 0}, {255, 255, 255}},
      {{"/DeviceCMYK"}, {0, 0, 0, 1}, {0x23, 0x1F, 0x20}},
      {{"[/CalCMYK <<>>]"}, {1, 0, 0, 0}, {0x00, 0xAE, 0xEF}},
      {{"[/Pattern /DeviceCMYK]"}, {0, 1, 1, 0}, {0xED, 0x1C, 0x24}},
      {{"[/CalGray <<>>]"}, {0.5}, {194, 194, 194}},
      {{"[/CalGray <<" + kD65 + ">>]"}, {1}, {255, 255, 255}},
      {{"[/CalRGB <<>>]"}, {1, 1, 1}, {255, 255, 255}},
      {{kCalRgb}, {1, 1, 1}, {255, 255, 255}},
      {{kCalRgb}, {1, 0, 0}, {255, 0, 0}},
      {{kLab}, {100, 0, 0}, {255, 255, 255}},
      {{kLab}, {50, 0, 0}, {119, 119, 119}},
      {{"[/I /DeviceRGB 1.9 <FF000000FF00>]"}, {0.5}, {0, 255, 0}},
      {{"[/Indexed /DeviceRGB 1 4 0 R]", "<FF000000FF00>"}, {-2}, {255, 0, 0}},
      {{"[/Indexed /DeviceRGB 1 4 0 R]", stream("", "abcdef")}, {7.3}, {'d', 'e', 'f'}},
      {{"[/Indexed [/Lab << /Range [0 9 -9 0] >>] 0 <FF00FF>]"}, {0}, {255, 255, 255}},
      {{"[/Indexed /DeviceRGB 9 <FF000000FF00FFFF>]"}, {1}, {0, 255, 0}},
      {{"[/Indexed /DeviceRGB 9 <FF000000FF00FFFF>]"}, {2}, {255, 255, 0}},
      {{"[/Indexed /DeviceCMYK 9 4 0 R]", stream("", "abcd")}, {1}, {0, 0, 0}},
      {{"[/Indexed " + kLab + " 1 ()]"}, {0}, {0, 0, 0}},
      {{"[/Indexed [/ICCBased 4 0 R] 0 <FF8080>]", stream("/N 3", lab_profile())},
       {0},
       {255, 255, 255}},
      {{"[/Separation /All /DeviceRGB " + kRedTint + "]"}, {0.2}, {255, 204, 204}},
      {device_n("/A", "0 1", "{pop pop}"), {1}, {0, 0, 0}},
      {icc_based(1, gray_profile(1)), {0.5}, {188, 188, 188}},
      {icc_based(4, rgb_profile(1)), {0.5, 0.5, 0.5}, {188, 188, 188}},
      {icc_based(3, rgb_profile(1).replace(52, 4, "sRGB")), {0.5, 0, 1}, {128, 0, 255}},
      {icc_based(1, "junk", "/Alternate [/CalGray <<>>]"), {0.5}, {194, 194, 194}},
      {icc_based(1, "junk", "/Alternate 3 0 R"), {0.5}, {128, 128, 128}},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(convert(build(c.objects), c.components), c.rgb) << c.objects[0];
  }
}

TEST(ColorSpace, AgreesWithOtherRenderers) {
  const struct {
    Objects objects;
    std::vector<float> components;
    // Largest difference allowed in any channel. DeviceCMYK has the widest, as renderers share no
    // single conversion for bare ink amounts.
    int tolerance;
  } swatches[] = {
      {{"/DeviceCMYK"}, {0.6, 0.2, 0.4, 0.1}, 16},
      {{kCalRgb}, {0.8, 0.4, 0.3}, 3},
      {{kLab}, {60, 30, 40}, 4},
      {{"[/Indexed " + kLab + " 0 <A0C040>]"}, {0}, 4},
      {device_n("/A /B", "0 1 0 1", "{2 copy mul}"), {0.5, 0.8}, 1},
      {icc_based(1, gray_profile(1.8)), {0.4}, 2},
      {icc_based(3, rgb_profile(2.2, kWidePrimaries)), {0.7, 0.5, 0.2}, 2},
  };
  for (const auto& swatch : swatches) {
    std::string content = "/C cs ";
    for (const float value : swatch.components) content += fmt::format("{} ", value);
    const Rgb ours = convert(build(swatch.objects), swatch.components);
    // Starts at the largest possible distance, so the test fails if no picture comes back.
    // Matching one of the renderers is enough, since they differ among themselves.
    int nearest = 255;
    for (const std::string& picture : render_with_other_tools(
             swatch.objects, "/ColorSpace << /C 3 0 R >>", content + "scn -1 -1 3 3 re f", 1)) {
      const support::Bytes pixel = support::as_bytes(picture);
      nearest = std::min(nearest, distance(ours, {pixel[0], pixel[1], pixel[2]}));
    }
    EXPECT_LE(nearest, swatch.tolerance) << swatch.objects[0];
  }
}

TEST(ColorSpace, ConvertsSamplesLikeSingleColors) {
  const std::pair<Objects, int> spaces[] = {
      {{"/DeviceGray"}, 0},
      {{"/DeviceCMYK"}, 4},
      {{kCalRgb}, 1},
      {{"[/CalRGB << /BlackPoint [9 9 9] >>]"}, 1},
      {{kLab}, 0},
      {{"[/Indexed /DeviceGray 2 <102030>]"}, 0},
      {{"[/Separation /A /DeviceRGB " + kRedTint + "]"}, 0},
      {device_n("/A /B", "0 1 0 1", "{2 copy mul}"), 0},
      {device_n("/A /B /C", "0 1 0 1 0 1", "{dup mul 3 1 roll}"), 1},
      {device_n("/A /B /C /D /E", "0 1 0 1 0 1 0 1 0 1", "{add add}"), 0},
      {icc_based(1, gray_profile(1.8)), 0},
      {icc_based(3, rgb_profile(2.2, kWidePrimaries)), 2},
  };
  constexpr size_t kPixels = 3000;
  // The default seed makes the samples the same in every run.
  std::minstd_rand random;
  for (const auto& [objects, tolerance] : spaces) {
    const ColorSpace space = build(objects);
    const Intervals decode = space.default_decode_arr(8);
    const size_t n = decode.size();
    support::ByteVector samples(kPixels * n);
    // Pixels 0 and 1 become all 255, pixel 2 stays all 0, and random samples start at pixel 3. The
    // check at `i == 2` below relies on this layout.
    std::fill_n(samples.begin(), 2 * n, 255);
    std::generate(samples.begin() + 3 * n, samples.end(), [&] { return random() >> 8; });
    support::ByteVector cold(3 * kPixels);
    support::ByteVector warm(3 * kPixels);
    space.convert_u8(samples, cold);
    // The second call may find tables and remembered colours left by the first, and must still
    // give the same bytes.
    space.convert_u8(samples, warm);
    EXPECT_EQ(cold, warm);

    int worst = 0;
    for (size_t i = 0; i < kPixels; ++i) {
      std::vector<float> color;
      // Turns a sample into the component it stands for, 255 becoming 100 for L*, so that both
      // conversions get the same colour.
      for (size_t k = 0; k < n; ++k) color.push_back(decode[k].at(samples[i * n + k], 255));
      const Rgb sampled{cold[3 * i], cold[3 * i + 1], cold[3 * i + 2]};
      worst = std::max(worst, distance(sampled, convert(space, color)));
      // No ink and full ink are exact.
      if (i == 2 && n == 4) {
        EXPECT_EQ(worst, 0);
      }
    }
    EXPECT_LE(worst, tolerance) << objects[0] << " with " << n << " components";
  }
}

TEST(ColorSpace, KeepsPixelsInStepWhenATintGivesTooFewOrTooMany) {
  // At 0 the program leaves 0 1, and the missing blue counts as 0. At 1 it leaves 1 0 1 1, of
  // which the first three count. Were the results simply strung together, every later pixel would
  // shift. The fourth colour has no room in `rgb` and is dropped.
  const ColorSpace space = build(device_n("/A", "0 1", "{dup 0.5 lt {1} {0 1 1} ifelse}"));
  std::array<uint8_t, 9> rgb{};
  space.convert_f32(std::array{0.0f, 1.0f, 0.0f, 1.0f}, rgb);
  EXPECT_EQ(rgb, (std::array<uint8_t, 9>{0, 255, 0, 255, 0, 255, 0, 255, 0}));
}

TEST(ColorSpace, TellsProfilesWithEqualDictionariesApart) {
  // Both dictionaries say only `/N 1`, so the profile bytes must decide. At 0.5, gamma 1 gives
  // half the light, or 188, and gamma 2 a quarter, or 137.
  TestObjects objects({"[/ICCBased 5 0 R]", "[/ICCBased 6 0 R]", stream("/N 1", gray_profile(1)),
                       stream("/N 1", gray_profile(2))});
  EXPECT_EQ(convert(objects.color_space(3).value(), {0.5})[0], 188);
  EXPECT_EQ(convert(objects.color_space(4).value(), {0.5})[0], 137);
}

// Each table takes 4 * 3 * 32 * 32 * 32 = 393,216 bytes once read. Two fit the budget of 256 MiB,
// but 1000 copies would need about 375 MiB, although the profile stores the table once. Reading
// then fails, and N = 1 leads to DeviceGray.
TEST(ColorSpace, GivesUpOnAProfileThatRepeatsOneTableEndlessly) {
  // From gray through a chain of tables to XYZ, as floating-point elements (ICC.1, 10.16).
  const auto profile = [](uint32_t tables) {
    using fixtures::from_hex;
    const auto u32 = [](size_t value) { return from_hex(fmt::format("{:08X}", value)); };
    const auto head = [](std::string type, int inputs, int outputs) {
      return type + from_hex(fmt::format("00000000 {:04X} {:04X}", inputs, outputs));
    };
    const std::string elements[] = {
        head("matf", 1, 3) + std::string(4 * 6, '\0'),
        head("clut", 3, 3) + "\x20\x20\x20" + std::string(13 + 4 * 3 * 32 * 32 * 32, '\0')};
    // Offsets count from the start of the tag: 16 bytes of head and element count, then 8 for the
    // position and size of each element. With two tables the first element starts at 40.
    const size_t start = 16 + 8 * (1 + tables);
    std::string tag = head("mpet", 1, 3) + u32(1 + tables) + u32(start) + u32(elements[0].size());
    while (tables-- > 0) tag += u32(start + elements[0].size()) + u32(elements[1].size());
    tag += elements[0] + elements[1];
    // The tag starts at 144, after the 128-byte header, the 4-byte tag count and one 12-byte tag
    // entry.
    return u32(144 + tag.size()) + u32(0) + u32(0x04200000) + "scnrGRAYXYZ " +
           std::string(12, '\0') + "acsp" + std::string(88, '\0') + u32(1) + "D2B1" + u32(144) +
           u32(tag.size()) + tag;
  };
  EXPECT_EQ(build(icc_based(1, profile(2))).kind(), Kind::ICCBased);
  EXPECT_EQ(build(icc_based(1, profile(1000))).kind(), Kind::DeviceGray);
}

TEST(ColorSpace, DescribesItself) {
  const ColorSpace none = build({"[/Separation /None /DeviceRGB " + kRedTint + "]"});
  EXPECT_EQ(none.initial_color(), Components{1.0f});
  // Alpha is 0 although the tint still gives red, so painting leaves no mark.
  EXPECT_EQ(none.to_rgba8(none.initial_color()), (Rgba8{255, 0, 0, 0}));
  EXPECT_FALSE(build(device_n("/None /Cyan", "0 1 0 1", "{0}")).is_invisible());

  const ColorSpace pattern = build({"[/Pattern /DeviceCMYK]"});
  EXPECT_EQ(pattern.kind(), Kind::Pattern);
  EXPECT_EQ(pattern.underlying(), ColorSpace::device_cmyk());
  EXPECT_EQ(pattern.initial_color(), (Components{0, 0, 0, 1}));
  EXPECT_EQ(build({kLab}).default_decode_arr(8), (Intervals{{0, 100}, {-60, 60}, {0, 100}}));
  // An index is not scaled: 4-bit samples run from 0 to 15 and are themselves the indices.
  EXPECT_EQ(build({"[/I /G 0 <00>]"}).default_decode_arr(4), (Intervals{Interval{0, 15}}));
}

TEST(ColorSpace, RefusesMalformedAndEndlessSpaces) {
  // Contains no cycle, so only the limit of 32 levels can refuse it.
  std::string deep = "/DeviceGray";
  for (int i = 0; i < 40; ++i) deep = "[/Indexed " + deep + " 0 <00>]";
  for (const Objects& objects : std::vector<Objects>{
           {"/Lab"},
           {"[/CalRGB]"},
           {"[/Indexed /DeviceRGB 1]"},
           {"[/Indexed /DeviceGray 256 <00>]"},
           {"[/Indexed 3 0 R 0 <00>]"},
           {"[/Separation /A /DeviceGray /Identity]"},
           {deep},
           device_n("", "0 1", "{}"),
           icc_based(2, "junk"),
           {"[/ICCBased 4 0 R]", stream("", gray_profile(1))},
       }) {
    EXPECT_FALSE(TestObjects(objects).color_space()) << objects[0];
  }
}

}  // namespace
}  // namespace pdf_interpret
