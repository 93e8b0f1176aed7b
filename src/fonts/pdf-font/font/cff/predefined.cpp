/*
 * Holds the strings, charsets and encodings that CFF fonts may refer to without containing them.
 * The string table is indexed by SID, and a second table of SIDs sorted by name serves the search
 * the other way. Charsets are written as runs of SIDs, and each encoding is made by pairing a list
 * of codes with a charset. All of this is computed at compile time, so the functions at the end
 * merely look things up and their results stay valid for the whole run.
 */
#include "fonts/pdf-font/font/cff/predefined.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <stdexcept>

namespace pdf_font::font::cff {
namespace {

// clang-format off
constexpr std::array<std::string_view, kStandardStringCount> kStandardStrings = {
    ".notdef", "space", "exclam", "quotedbl", "numbersign", "dollar", "percent", "ampersand",
    "quoteright", "parenleft", "parenright", "asterisk", "plus", "comma", "hyphen", "period",
    "slash", "zero", "one", "two", "three", "four", "five", "six", "seven", "eight", "nine",
    "colon", "semicolon", "less", "equal", "greater", "question", "at", "A", "B", "C", "D", "E",
    "F", "G", "H", "I", "J", "K", "L", "M", "N", "O", "P", "Q", "R", "S", "T", "U", "V", "W", "X",
    "Y", "Z", "bracketleft", "backslash", "bracketright", "asciicircum", "underscore", "quoteleft",
    "a", "b", "c", "d", "e", "f", "g", "h", "i", "j", "k", "l", "m", "n", "o", "p", "q", "r", "s",
    "t", "u", "v", "w", "x", "y", "z", "braceleft", "bar", "braceright", "asciitilde", "exclamdown",
    "cent", "sterling", "fraction", "yen", "florin", "section", "currency", "quotesingle",
    "quotedblleft", "guillemotleft", "guilsinglleft", "guilsinglright", "fi", "fl", "endash",
    "dagger", "daggerdbl", "periodcentered", "paragraph", "bullet", "quotesinglbase",
    "quotedblbase", "quotedblright", "guillemotright", "ellipsis", "perthousand", "questiondown",
    "grave", "acute", "circumflex", "tilde", "macron", "breve", "dotaccent", "dieresis", "ring",
    "cedilla", "hungarumlaut", "ogonek", "caron", "emdash", "AE", "ordfeminine", "Lslash", "Oslash",
    "OE", "ordmasculine", "ae", "dotlessi", "lslash", "oslash", "oe", "germandbls", "onesuperior",
    "logicalnot", "mu", "trademark", "Eth", "onehalf", "plusminus", "Thorn", "onequarter", "divide",
    "brokenbar", "degree", "thorn", "threequarters", "twosuperior", "registered", "minus", "eth",
    "multiply", "threesuperior", "copyright", "Aacute", "Acircumflex", "Adieresis", "Agrave",
    "Aring", "Atilde", "Ccedilla", "Eacute", "Ecircumflex", "Edieresis", "Egrave", "Iacute",
    "Icircumflex", "Idieresis", "Igrave", "Ntilde", "Oacute", "Ocircumflex", "Odieresis", "Ograve",
    "Otilde", "Scaron", "Uacute", "Ucircumflex", "Udieresis", "Ugrave", "Yacute", "Ydieresis",
    "Zcaron", "aacute", "acircumflex", "adieresis", "agrave", "aring", "atilde", "ccedilla",
    "eacute", "ecircumflex", "edieresis", "egrave", "iacute", "icircumflex", "idieresis", "igrave",
    "ntilde", "oacute", "ocircumflex", "odieresis", "ograve", "otilde", "scaron", "uacute",
    "ucircumflex", "udieresis", "ugrave", "yacute", "ydieresis", "zcaron", "exclamsmall",
    "Hungarumlautsmall", "dollaroldstyle", "dollarsuperior", "ampersandsmall", "Acutesmall",
    "parenleftsuperior", "parenrightsuperior", "twodotenleader", "onedotenleader", "zerooldstyle",
    "oneoldstyle", "twooldstyle", "threeoldstyle", "fouroldstyle", "fiveoldstyle", "sixoldstyle",
    "sevenoldstyle", "eightoldstyle", "nineoldstyle", "commasuperior", "threequartersemdash",
    "periodsuperior", "questionsmall", "asuperior", "bsuperior", "centsuperior", "dsuperior",
    "esuperior", "isuperior", "lsuperior", "msuperior", "nsuperior", "osuperior", "rsuperior",
    "ssuperior", "tsuperior", "ff", "ffi", "ffl", "parenleftinferior", "parenrightinferior",
    "Circumflexsmall", "hyphensuperior", "Gravesmall", "Asmall", "Bsmall", "Csmall", "Dsmall",
    "Esmall", "Fsmall", "Gsmall", "Hsmall", "Ismall", "Jsmall", "Ksmall", "Lsmall", "Msmall",
    "Nsmall", "Osmall", "Psmall", "Qsmall", "Rsmall", "Ssmall", "Tsmall", "Usmall", "Vsmall",
    "Wsmall", "Xsmall", "Ysmall", "Zsmall", "colonmonetary", "onefitted", "rupiah", "Tildesmall",
    "exclamdownsmall", "centoldstyle", "Lslashsmall", "Scaronsmall", "Zcaronsmall", "Dieresissmall",
    "Brevesmall", "Caronsmall", "Dotaccentsmall", "Macronsmall", "figuredash", "hypheninferior",
    "Ogoneksmall", "Ringsmall", "Cedillasmall", "questiondownsmall", "oneeighth", "threeeighths",
    "fiveeighths", "seveneighths", "onethird", "twothirds", "zerosuperior", "foursuperior",
    "fivesuperior", "sixsuperior", "sevensuperior", "eightsuperior", "ninesuperior", "zeroinferior",
    "oneinferior", "twoinferior", "threeinferior", "fourinferior", "fiveinferior", "sixinferior",
    "seveninferior", "eightinferior", "nineinferior", "centinferior", "dollarinferior",
    "periodinferior", "commainferior", "Agravesmall", "Aacutesmall", "Acircumflexsmall",
    "Atildesmall", "Adieresissmall", "Aringsmall", "AEsmall", "Ccedillasmall", "Egravesmall",
    "Eacutesmall", "Ecircumflexsmall", "Edieresissmall", "Igravesmall", "Iacutesmall",
    "Icircumflexsmall", "Idieresissmall", "Ethsmall", "Ntildesmall", "Ogravesmall", "Oacutesmall",
    "Ocircumflexsmall", "Otildesmall", "Odieresissmall", "OEsmall", "Oslashsmall", "Ugravesmall",
    "Uacutesmall", "Ucircumflexsmall", "Udieresissmall", "Yacutesmall", "Thornsmall",
    "Ydieresissmall", "001.000", "001.001", "001.002", "001.003", "Black", "Bold", "Book", "Light",
    "Medium", "Regular", "Roman", "Semibold",
};
// clang-format on

constexpr auto kSidsByName = [] {
  // Starts as 0, 1, 2 and so on, then is reordered by the string each SID stands for. The strings
  // themselves stay in SID order, which standard_string depends on.
  std::array<uint16_t, kStandardStringCount> sids{};
  std::iota(sids.begin(), sids.end(), 0);
  std::ranges::sort(sids, {}, [](uint16_t sid) { return kStandardStrings[sid]; });
  return sids;
}();

// The numbers from `first` to `last`.
struct Run {
  uint16_t first;
  // A run with one number, such as {99}, ends where it starts.
  uint16_t last = first;
};

// Writes the runs out one after another, in the order given: {0, 1}, {229, 238} gives 0, 1, 229,
// 230 and so on. As it runs only at compile time, a mistyped run stops the build: too many numbers
// fail in at(), too few reach the throw.
template <size_t kSize>
consteval std::array<uint16_t, kSize> expand(std::initializer_list<Run> runs) {
  std::array<uint16_t, kSize> numbers{};
  size_t size = 0;
  for (const Run run : runs) {
    // The counter has the type of `last`, so a run that ended at 65535 would never finish. The
    // largest number used here is 378.
    for (uint16_t number = run.first; number <= run.last; ++number) numbers.at(size++) = number;
  }
  if (size != kSize) throw std::logic_error("the runs do not fill the table");
  return numbers;
}

// Here the SID equals the glyph number throughout.
constexpr auto kIsoAdobeCharset = expand<229>({{0, 228}});
// clang-format off
constexpr auto kExpertCharset = expand<166>({
    {0, 1}, {229, 238}, {13, 15}, {99}, {239, 248}, {27, 28}, {249, 266}, {109, 110}, {267, 318},
    {158}, {155}, {163}, {319, 326}, {150}, {164}, {169}, {327, 378}});
// The position in the table is the glyph number, so the runs must not be sorted. The first two
// give glyphs 0 to 3, the third glyphs 4 to 7, and SID 13 is therefore glyph 8.
constexpr auto kExpertSubsetCharset = expand<87>({
    {0, 1}, {231, 232}, {235, 238}, {13, 15}, {99}, {239, 248}, {27, 28}, {249, 251}, {253, 266},
    {109, 110}, {267, 270}, {272}, {300, 302}, {305}, {314, 315}, {158}, {155}, {163},
    {320, 326}, {150}, {164}, {169}, {327, 346}});

// The 95 codes from 32 to 126 take SIDs 1 to 95, so code 65 is the 34th and gets SID 34, "A". Code
// 161 follows with SID 96. The rest of the charset, from SID 150 on, has no code.
constexpr auto kStandardCodes = expand<149>({
    {32, 126}, {161, 175}, {177, 180}, {182, 189}, {191}, {193, 200}, {202, 203}, {205, 208}, {225},
    {227}, {232, 235}, {241}, {245}, {248, 251}});
// One code for each glyph of kExpertCharset but glyph 0, hence 165 against 166. Code 32 gets SID
// 1, 33 gets 229, 34 gets 230, and 36 goes on with 231 because 35 is left out.
constexpr auto kExpertCodes = expand<165>({
    {32, 34}, {36, 63}, {65, 69}, {73}, {76, 79}, {82, 84}, {86, 91}, {93, 126}, {161, 163},
    {166, 170}, {172}, {175}, {178, 179}, {182, 184}, {188, 197}, {200, 255}});
// clang-format on

// Each encoding gives its codes, in order, to the glyphs of a charset from glyph 1 on.
consteval std::array<uint16_t, 256> encoding(std::span<const uint16_t> codes,
                                             std::span<const uint16_t> charset) {
  // Codes that are not listed keep SID 0, which is ".notdef".
  std::array<uint16_t, 256> sids{};
  // The charset must have at least one entry more than there are codes, since its entry 0 is
  // passed over. Reading past its end would not compile.
  for (size_t i = 0; i < codes.size(); ++i) sids[codes[i]] = charset[i + 1];
  return sids;
}

constexpr auto kStandardEncoding = encoding(kStandardCodes, kIsoAdobeCharset);
constexpr auto kExpertEncoding = encoding(kExpertCodes, kExpertCharset);

}  // namespace

// Does not check its argument: `sid` must be below kStandardStringCount. It also serves as the
// projection in the search below.
std::string_view standard_string(uint16_t sid) { return kStandardStrings[sid]; }

std::optional<uint16_t> find_standard_string(std::string_view name) {
  // The names must compare here as they did when kSidsByName was sorted, or the halving goes
  // astray.
  const auto* sid = std::ranges::lower_bound(kSidsByName, name, {}, standard_string);
  // The search stops at the first name not less than `name`, which may be a different one or the
  // end of the table, so equality still has to be tested.
  if (sid == kSidsByName.end() || standard_string(*sid) != name) return std::nullopt;
  return *sid;
}

// The ids are the charset offsets 0 to 2 of a Top DICT. Larger values are not refused but get the
// expert subset, so a caller has to sort out real offsets beforehand.
std::span<const uint16_t> predefined_charset(uint32_t id) {
  if (id == 0) return kIsoAdobeCharset;
  if (id == 1) return kExpertCharset;
  return kExpertSubsetCharset;
}

// A uint8_t cannot go past the 256 entries, so no check is needed. A result of 0 means that the
// encoding leaves the code unused.
uint16_t standard_encoding_sid(uint8_t code) { return kStandardEncoding[code]; }
uint16_t expert_encoding_sid(uint8_t code) { return kExpertEncoding[code]; }

}  // namespace pdf_font::font::cff
