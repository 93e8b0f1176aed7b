/*
 * Runs the filters through `filter::apply` or a whole Stream and compares the result with plain
 * bytes known beforehand. Parameters are written as dictionary entries and parsed, so each case
 * states them as a PDF would. Small inputs stand in tables with their outcome and, for damaged
 * ones, the leniency event. Larger ones are encoded by Python and tiffcp in a workspace, or built
 * in the test itself.
 */
#include "model/pdf-syntax/filter/filter.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include "base/fixtures/workspace.h"
#include "base/support/deflate.h"
#include "model/pdf-syntax/leniency.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_syntax {
namespace {

using namespace std::string_literals;
using fixtures::from_hex;
using support::as_bytes;
using support::as_text;

DecodeResult<FilterResult> run(Filter filter, std::string_view input, std::string_view entries = "",
                               const DecodeLimits& limits = {}) {
  const std::string text = fmt::format("<< {} >>", entries);
  const Dict params = Reader(text).read_without_context<Dict>().value();
  return filter::apply(filter, as_bytes(input), params, {}, limits);
}

// A refusal becomes nullopt, which keeps it apart from an empty result. The reason is lost on the
// way, so checks of the failure itself go through `run`.
std::optional<std::string> decode(Filter filter, std::string_view input,
                                  std::string_view entries = "") {
  const auto result = run(filter, input, entries);
  return result ? std::optional<std::string>(as_text(result->data)) : std::nullopt;
}

std::string deflated(std::string_view plain) {
  return std::string(as_text(support::deflate(as_bytes(plain))));
}

// Matching is exact in case, and not every full name has a short form: `JPX` alone is unknown.
TEST(Filter, KnowsNamesAndAbbreviations) {
  EXPECT_EQ(filter::from_name("CCF"), Filter::CcittFax);
  EXPECT_EQ(filter::from_name("JBIG2Decode"), Filter::Jbig2);
  for (const char* name : {"", "JPX", "flatedecode"}) EXPECT_FALSE(filter::from_name(name)) << name;
}

// An odd hex digit is padded with 0, so 414 gives 41 40. In Ascii85 a `z` closes an open group:
// `9j` yields M before the four zero bytes. `s8W-!` is the largest 32-bit value, so a last digit
// one higher is refused. A run length of 0xFE repeats a byte 257 - 254 = 3 times. A literal run
// short of bytes is dropped, but a repeat without its byte fails.
TEST(Filter, ToleratesSomeDamageAndRefusesTheRest) {
  using enum Filter;
  // Code 259 comes when the table still ends before 258, and 258 alone has no previous string to
  // extend; only the first raises an event. The damaged Flate cases break, in turn, the checksum,
  // the complement of a stored block's length, and the type of the second block, where 07 selects
  // the reserved type 3. What was inflated before the damage is kept.
  const struct {
    Filter filter;
    std::string input;
    std::optional<std::string> plain;
    std::string_view event;
  } cases[] = {
      {AsciiHex, "4 1\0006a>zz"s, "Aj"},
      {AsciiHex, "414", "A@"},
      {AsciiHex, "", ""},
      {AsciiHex, "4G", {}},
      {Ascii85, "9jqo^\n9jqo~>junk{", "Man Man"},
      {Ascii85, "9jzs8W-!", "M\0\0\0\0\xFF\xFF\xFF\xFF"s},
      {Ascii85, "9jqo^9~>", "Man ", "ASCII85_LENIENT_PARTIAL"},
      {Ascii85, "s8W-\"", {}},
      {Ascii85, "9jqo^v", {}},
      {RunLength,
       "\1AB\xFE"
       "C\x80\0D"s,
       "ABCCC"},
      {RunLength,
       "\x81"
       "A",
       std::string(128, 'A')},
      {RunLength, "\0A\5B"s, "A"},
      {RunLength, "\0A\xFF"s, {}},
      {RunLength, "", {}},
      // The example of ISO 32000-1, 7.4.4.2, whole and without its end code.
      {Lzw, from_hex("80 0B 60 50 22 0C 0C 85 01"), "-----A---B"},
      {Lzw, from_hex("80 0B 60 50 22 0C 0C 85"), "-----A---B", "LZW_PREMATURE_EOF"},
      {Lzw, from_hex("80 10 60 60"), {}, "LZW_INVALID_CODE"},  // 256 65 259
      {Lzw, from_hex("81 00"), {}},                            // 258
      {Flate, from_hex("4B 04 00"), "a"},
      {Flate, from_hex("789C 4B 04 00 DEADBEEF"), "a", "FLATE_BROKEN_FALLBACK"},
      {Flate, from_hex("789C 01 0200 1234 6162"), "ab", "FLATE_BROKEN_FALLBACK"},
      {Flate, from_hex("789C 00 0200 FDFF 6162 07 6364"), "ab", "FLATE_BAD_BLOCK"},
      {Crypt, "anything", {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::PrintToString(c.input));
    // A new collector for each case, so that no event of an earlier one is seen.
    const leniency::Collector leniencies;
    EXPECT_EQ(decode(c.filter, c.input), c.plain);
    const auto& events = leniencies.events();
    // Only the last event counts. The bad block case raises FLATE_BROKEN_FALLBACK first and
    // FLATE_BAD_BLOCK after it.
    EXPECT_EQ(events.empty() ? "" : events.back().code, c.event);
  }
}

TEST(Filter, UndoesForeignEncoders) {
  const fixtures::Workspace workspace;
  // The same 60000 bytes serve as 200 x 100 RGB pixels and as 300 x 100 samples of 16 bits, so one
  // plain file fits every case. `-r 100` puts all rows in a single strip, whose offset and length
  // are TIFF tags 273 and 279; cutting it out leaves the bare filter data. `-B` makes the 16-bit
  // samples big-endian, the order in which the predictor reads them.
  workspace.run_python(R"(
import base64, random, subprocess, zlib
from PIL import Image
random.seed(1)
plain = bytes(random.choice(b"\0\0\0\0\0\0ab\xff") for _ in range(200 * 100 * 3))
open("plain", "wb").write(plain)
open("hex", "wb").write(base64.b16encode(plain))
open("a85", "wb").write(base64.a85encode(plain, wrapcol=71) + b"~>")
open("flate", "wb").write(zlib.compress(plain))
Image.frombytes("RGB", (200, 100), plain).save("rgb.tif")
Image.frombytes("I;16B", (300, 100), plain).save("deep.tif")
for name, source, method in ("lzw", "rgb", "lzw"), ("lzw8", "rgb", "lzw:2"), \
                            ("lzw16", "deep", "lzw:2"), ("runs", "rgb", "packbits"):
    subprocess.check_call(["tiffcp", "-B", "-r", "100", "-c", method, source + ".tif", name + ".tif"])
    tags = Image.open(name + ".tif").tag_v2
    open(name, "wb").write(open(name + ".tif", "rb").read()[tags[273][0]:][:tags[279][0]])
)");
  const struct {
    const char* file;
    Filter filter;
    std::string_view entries;
  } cases[] = {
      {"hex", Filter::AsciiHex},
      {"a85", Filter::Ascii85},
      {"flate", Filter::Flate},
      {"runs", Filter::RunLength},
      {"lzw", Filter::Lzw},
      {"lzw8", Filter::Lzw, "/Predictor 2 /Colors 3 /Columns 200"},
      {"lzw16", Filter::Lzw, "/Predictor 2 /BitsPerComponent 16 /Columns 300"},
  };
  const std::string plain = workspace.read("plain");
  for (const auto& c : cases) {
    SCOPED_TRACE(c.file);
    const std::string input = workspace.read(c.file);
    EXPECT_TRUE(decode(c.filter, input, c.entries) == plain);
    // A limit equal to the size must pass. One byte less must fail, with 60000 observed against
    // 59999.
    EXPECT_TRUE(run(c.filter, input, c.entries, {.max_bytes = plain.size()}));
    EXPECT_EQ(run(c.filter, input, c.entries, {.max_bytes = plain.size() - 1}).error(),
              (DecodeFailure{DecodeFailure::StreamTooLarge, plain.size(), plain.size() - 1}));
  }
}

// Code i is read with 257 + i entries in the table, so widths grow at i = 255, 767 and 1791, when
// that sum reaches 512, 1024 and 2048. The table is full at i = 3839, and the remaining codes must
// still decode at 12 bits. There is no end code, which is tolerated.
TEST(Filter, LzwWidensLateOnRequestAndGoesOnWithAFullTable) {
  // Literal codes only. Each but the first adds an entry, until there are 4096.
  std::string plain;
  std::string bits;
  for (size_t i = 0; i < 4000; ++i) {
    plain += static_cast<char>(i);
    bits += fmt::format("{:0{}b}", i % 256, i < 255 ? 9 : i < 767 ? 10 : i < 1791 ? 11 : 12);
  }
  std::string input((bits.size() + 7) / 8, '\0');
  // Codes are packed from the highest bit of each byte down.
  for (size_t i = 0; i < bits.size(); ++i) input[i / 8] |= (bits[i] - '0') << (7 - i % 8);
  EXPECT_TRUE(decode(Filter::Lzw, input, "/EarlyChange 0") == plain);
  // By default the width grows one code sooner, at i = 254, and everything after it is read out of
  // step.
  EXPECT_FALSE(decode(Filter::Lzw, input) == plain);
}

// The first filter yields only the small inner stream; the second would yield 16 MiB and has to
// stop at 1 MiB. The damaged variant puts an empty stored block with a wrong length complement
// after the zlib header, so that the strict decoder gives up and the fallback has to keep the
// limit.
TEST(Filter, NestedBombStopsAtTheLimitEvenWhenDamaged) {
  const std::string inner = deflated(std::string(16 << 20, '\0'));
  for (const std::string& bomb : {inner, "\x78\x9C\0\0\0\0\0"s + inner.substr(2)}) {
    const std::string twice = deflated(bomb);
    const Dict dict = Reader("<< /Filter [/Fl /Fl] >>").read_without_context<Dict>().value();
    EXPECT_EQ(Stream(as_bytes(twice), dict, 1 << 20).decoded().error().kind,
              DecodeFailure::StreamTooLarge);
  }
}

// Each row has 120 bytes, which all five pixel sizes divide, so the plain bytes stay the same.
// Sizes 1, 3 and 4 take the unrolled path, 2 and 6 the general one. The row type cycles through
// all five values and starts at another one for most sizes, so that the first row, with nothing
// above it, varies too.
TEST(Predictor, UndoesPngRowsOfEveryTypeAndPixelSize) {
  const fixtures::Workspace workspace;
  workspace.run_python(R"(
import random, zlib
random.seed(2)
plain = bytes(random.choice((0, 1, 2, 3, 128, 254, 255, random.randrange(256))) for _ in range(6000))
open("plain", "wb").write(plain)
for size in 1, 2, 3, 4, 6:
    out, above = bytearray(), bytes(120)
    for y in range(50):
        row, kind = plain[y * 120:][:120], (y + size) % 5
        out.append(kind)
        for x, a, b, c in zip(row, bytes(size) + row, above, bytes(size) + above):
            nearest = min((a, b, c), key=lambda n: abs(a + b - c - n))
            out.append((x - (0, a, b, (a + b) // 2, nearest)[kind]) % 256)
        above = row
    open(str(size), "wb").write(zlib.compress(out))
)");
  for (const int size : {1, 2, 3, 4, 6}) {
    const auto entries = fmt::format("/Predictor 15 /Colors {} /Columns {}", size, 120 / size);
    EXPECT_TRUE(decode(Filter::Flate, workspace.read(std::to_string(size)), entries) ==
                workspace.read("plain"))
        << size;
  }
}

// In the first case the unknown type 9 leaves its row as it is, type 2 adds the row above, and the
// incomplete third row is dropped. Three colours of 4 bits make a pixel of 2 bytes, which does not
// divide the row of 5. With predictor 2, nibbles 1 F 2 3 sum to 1 0 2 5, modulo 16, and the next
// row starts from zero again. The huge column count is 2^61 + 1: times 8 bits it would wrap round
// to 8 and pass for a row of one byte.
TEST(Predictor, HandlesOddRowsAndRefusesBadParameters) {
  const struct {
    std::string_view entries;
    std::string_view input;
    std::optional<std::string_view> plain;
  } cases[] = {
      {"/Predictor 12 /Columns 2", "09 0102  02 0101  02 01", "0102 0203"},
      {"/Predictor 11 /Columns 9 /BitsPerComponent 1", "01 0F01", "0F10"},
      {"/Predictor 11 /Columns 3 /Colors 3 /BitsPerComponent 4", "01 0102030405", "0102040609"},
      {"/Predictor 2 /Columns 4 /BitsPerComponent 4", "1F23 1111", "1025 1234"},
      {"/Predictor 2 /Columns 8 /BitsPerComponent 1", "88", "F0"},
      {"/Predictor 12 /Columns 0", "0000", ""},
      {"/Predictor 1 /BitsPerComponent 3", "AB", "AB"},
      {"/Predictor 2 /BitsPerComponent 3", "AB", {}},
      {"/Predictor 2 /Colors 0", "AB", {}},
      {"/Predictor 5", "AB", {}},
      {"/Predictor 12 /Columns 2305843009213693953", "00AB", {}},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(decode(Filter::Flate, deflated(from_hex(c.input)), c.entries),
              c.plain ? std::optional(from_hex(*c.plain)) : std::nullopt)
        << c.entries;
  }
}

}  // namespace
}  // namespace pdf_syntax
