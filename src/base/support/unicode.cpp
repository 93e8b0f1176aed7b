/*
 * Answers questions about characters from ICU's property data, and transforms UTF-8 text by way of
 * UTF-16, which ICU works on. Transformations of a whole text share one path: convert, report the
 * cost to the work limit, let ICU run at most twice, and convert back. Those that normalise first
 * report the cost of sorting marks as well, since it can grow with the square of their number.
 * Several functions try a cheap test on bytes or ranges before they ask ICU. The only state kept
 * between calls is the table of joined shapes, built on first use.
 */
#include "base/support/unicode.h"

#include <fmt/core.h>
#include <unicode/uchar.h>
#include <unicode/unorm2.h>
#include <unicode/usprep.h>
#include <unicode/ustring.h>

#include <algorithm>
#include <map>
#include <new>

#include "base/support/ascii.h"
#include "base/support/checked.h"
#include "base/support/utf.h"
#include "base/support/work.h"

namespace support {
namespace {

bool in_categories(char32_t c, uint32_t mask) {
  return (U_GET_GC_MASK(static_cast<UChar32>(c)) & mask) != 0;
}

bool has_property(char32_t c, UProperty property) {
  return u_hasBinaryProperty(static_cast<UChar32>(c), property) != 0;
}

// A transformation that takes longer for each character of a long text reports the rest before it
// starts, as ICU cannot be stopped.
constexpr uint64_t kWorkPerCharacter = 10;

// Runs an ICU function `(source, length, target, capacity, status)` that returns the length it
// needs, again with more room if need be.
template <typename Transform>
std::optional<std::string> transformed(std::string_view text, Transform transform) {
  const std::u16string source = to_utf16(text);
  spend_work(kWorkPerCharacter * source.size());
  // ICU counts in `int32_t`. A longer text gives nothing, which `always_transformed` turns into
  // std::bad_alloc.
  const auto length = checked_cast<int32_t>(source.size());
  if (!length) return std::nullopt;
  std::u16string target(source.size(), u'\0');
  UErrorCode status = U_ZERO_ERROR;
  // The first attempt has as much room as the source takes. "straße" has 6 units and "STRASSE" 7,
  // so ICU reports an overflow and the length 7, and the second attempt has just that room. After
  // a success the same `resize` cuts off what was not used.
  for (int attempt = 0; attempt < 2; ++attempt) {
    // ICU functions return at once when they are handed a failed status, so the overflow must be
    // cleared before the second attempt.
    status = U_ZERO_ERROR;
    const auto capacity = static_cast<int32_t>(target.size());
    target.resize(std::max(0, transform(source.data(), *length, target.data(), capacity, &status)));
    if (status != U_BUFFER_OVERFLOW_ERROR) break;
  }
  if (U_FAILURE(status)) return std::nullopt;
  return utf16_to_utf8(target);
}

// For transformations that accept any text, and so fail only for want of memory.
template <typename Transform>
std::string always_transformed(std::string_view text, Transform transform) {
  auto result = transformed(text, transform);
  if (!result) throw std::bad_alloc();
  return *std::move(result);
}

// For a normalisation, which moves each mark past those before it on the same letter.
void spend_on_sorting_marks(std::string_view text) {
  UErrorCode status = U_ZERO_ERROR;
  // The compatible form serves for all callers, as it finds more marks: U+FF9E is none by itself
  // but decomposes into the combining U+3099.
  const UNormalizer2* form = unorm2_getNFKDInstance(&status);
  if (U_FAILURE(status)) throw std::bad_alloc();
  uint64_t passed = 0;
  for (uint64_t before = 0; !text.empty();) {
    const auto c = static_cast<UChar32>(pop_code_point(text));
    before = unorm2_hasBoundaryBefore(form, c) ? 0 : before + 1;
    passed += before;
  }
  spend_work(2 * passed);
}

// Whether composing changes neither the character nor one before it. Most are told apart here:
// Latin, Greek, Cyrillic and Armenian letters, punctuation, kana and ideographs.
bool stays_composed(char32_t c) {
  return c < 0x300 || (c > 0x387 && c < 0x590) || (c > 0x2001 && c < 0x20D0) ||
         (c > 0x2FFF && c < 0x302A) || (c > 0x302F && c < 0x3099) || (c > 0x309A && c < 0xA000);
}

bool is_composed(std::string_view text) {
  while (true) {
    // No byte below 0xCC starts a character from U+0300 on.
    const auto next =
        std::ranges::find_if(text, [](char c) { return static_cast<uint8_t>(c) >= 0xCC; });
    if (next == text.end()) return true;
    // Bytes that continue a character are at most 0xBF, so the one found starts a character and
    // the pop begins in the right place.
    text.remove_prefix(next - text.begin());
    if (!stays_composed(pop_code_point(text))) return false;
  }
}

// Characters that extend the one before them count as not printable, since a mark would merge with
// whatever stands in front of it.
bool is_printable(char32_t c) {
  return c == ' ' ||
         !(in_categories(c, U_GC_C_MASK | U_GC_Z_MASK) || has_property(c, UCHAR_GRAPHEME_EXTEND));
}

// Between letters they only draw a word out. Elsewhere they show how a letter joins others, as in
// abbreviations of one letter.
std::string without_tatweels_in_words(std::string_view text) {
  const std::u32string characters = to_utf32(text);
  std::u32string kept;
  for (size_t i = 0; i < characters.size(); ++i) {
    // A tatweel is alphabetic itself, and neighbours are looked up in the original text. So all
    // three in "كتـــاب" go, while one at the start or end of the text stays.
    const bool is_between_letters = i > 0 && i + 1 < characters.size() &&
                                    is_alphabetic(characters[i - 1]) &&
                                    is_alphabetic(characters[i + 1]);
    if (characters[i] != kTatweel || !is_between_letters) kept += characters[i];
  }
  return to_utf8(kept);
}

}  // namespace

bool is_whitespace(char32_t c) {
  if (c < 0x80) return c == ' ' || (c >= '\t' && c <= '\r');
  return has_property(c, UCHAR_WHITE_SPACE);
}
bool is_alphabetic(char32_t c) { return has_property(c, UCHAR_ALPHABETIC); }
bool is_lowercase(char32_t c) { return has_property(c, UCHAR_LOWERCASE); }
bool is_numeric(char32_t c) { return in_categories(c, U_GC_N_MASK); }
bool is_letter_or_digit(char32_t c) { return in_categories(c, U_GC_L_MASK | U_GC_ND_MASK); }
std::optional<uint32_t> digit_value(char32_t c) {
  const int32_t value = u_charDigitValue(static_cast<UChar32>(c));
  return value < 0 ? std::nullopt : std::optional<uint32_t>(value);
}
// "12%" is a number, "A4" is not, and neither is an empty text. A Roman numeral such as U+2168 is
// numeric but also alphabetic, and so is refused.
bool is_number(std::string_view text) {
  const std::u32string characters = to_utf32(text);
  return std::ranges::any_of(characters, is_numeric) &&
         std::ranges::none_of(characters, is_alphabetic);
}
bool is_mark(char32_t c) { return in_categories(c, U_GC_M_MASK); }
bool is_point(char32_t c) { return c >= 0x580 && c < 0x900 && is_mark(c); }

bool is_ideograph(char32_t c) { return has_property(c, UCHAR_IDEOGRAPHIC); }
bool is_ignorable(char32_t c) { return has_property(c, UCHAR_DEFAULT_IGNORABLE_CODE_POINT); }
// The answer comes from the line-breaking class: complex context stands for Thai and its like, H2
// and H3 for Hangul syllables. Punctuation such as "。" has another class and gives false.
bool is_of_unspaced_script(char32_t c) {
  switch (u_getIntPropertyValue(static_cast<UChar32>(c), UCHAR_LINE_BREAK)) {
    case U_LB_IDEOGRAPHIC:
    case U_LB_CONDITIONAL_JAPANESE_STARTER:
    case U_LB_COMPLEX_CONTEXT:
    case U_LB_H2:
    case U_LB_H3: return true;
    default: return false;
  }
}
Joining joining_of(char32_t c) {
  if (is_left_to_right(c)) return {};  // such as a Mongolian letter
  switch (u_getIntPropertyValue(static_cast<UChar32>(c), UCHAR_JOINING_TYPE)) {
    case U_JT_JOIN_CAUSING:
    case U_JT_DUAL_JOINING: return {.before = true, .after = true};
    // ICU names the sides as they are drawn. The right one is where the preceding letter stands,
    // so an alef joins only what comes before it.
    case U_JT_RIGHT_JOINING: return {.before = true};
    case U_JT_LEFT_JOINING: return {.after = true};
    case U_JT_TRANSPARENT: return {.is_passed_over = true};
    default: return {};
  }
}
bool is_control(char32_t c) { return c < 0x20 || (c >= 0x7F && c < 0xA0); }

std::string_view trim_start(std::string_view text) {
  if (!text.empty() && is_visible_ascii(text.front())) return text;
  // `text` moves up to `rest` only once the popped character has proved to be white space, so the
  // first other character is kept. Nothing but white space ends as an empty view.
  for (std::string_view rest = text; !rest.empty() && is_whitespace(pop_code_point(rest));) {
    text = rest;
  }
  return text;
}

std::string_view trim_end(std::string_view text) {
  if (!text.empty() && is_visible_ascii(text.back())) return text;
  for (std::string_view rest = text; !rest.empty() && is_whitespace(pop_last_code_point(rest));) {
    text = rest;
  }
  return text;
}

// Runs at the start and end leave a space too, so " a\n\n b " becomes " a b ". Callers that want
// none there have to trim.
std::string single_spaced(std::string_view text) {
  std::string spaced;
  for (bool follows_space = false; !text.empty();) {
    const char32_t c = pop_code_point(text);
    const bool is_space = is_whitespace(c);
    if (!is_space) append_utf8(spaced, c);
    if (is_space && !follows_space) spaced += ' ';
    follows_space = is_space;
  }
  return spaced;
}

std::string to_lowercase(std::string_view text) {
  return always_transformed(text, [](auto source, auto length, auto out, auto room, auto status) {
    // ICU's case functions take the target before the source, unlike its normalisation, so the
    // arguments change places here.
    return u_strToLower(out, room, source, length, "", status);
  });
}

std::string to_uppercase(std::string_view text) {
  return always_transformed(text, [](auto source, auto length, auto out, auto room, auto status) {
    return u_strToUpper(out, room, source, length, "", status);
  });
}

char32_t fold_case(char32_t c) { return u_foldCase(static_cast<UChar32>(c), U_FOLD_CASE_DEFAULT); }

std::string compose(std::string_view text) {
  // Text that passes this check is returned without any work being reported.
  if (is_composed(text)) return std::string(text);
  spend_on_sorting_marks(text);
  return always_transformed(text, [](auto source, auto length, auto out, auto room, auto status) {
    return unorm2_normalize(unorm2_getNFCInstance(status), source, length, out, room, status);
  });
}

std::optional<char32_t> compose(char32_t letter, char32_t mark) {
  if (stays_composed(mark)) return std::nullopt;
  UErrorCode status = U_ZERO_ERROR;
  // ICU answers with a negative value when the two have no composed character.
  const UChar32 both = unorm2_composePair(unorm2_getNFCInstance(&status),
                                          static_cast<UChar32>(letter), static_cast<UChar32>(mark));
  return both < 0 ? std::nullopt : std::optional<char32_t>(both);
}

std::string decompose_compatibly(std::string_view text) {
  spend_on_sorting_marks(text);
  return always_transformed(text, [](auto source, auto length, auto out, auto room, auto status) {
    return unorm2_normalize(unorm2_getNFKDInstance(status), source, length, out, room, status);
  });
}

std::string to_plain_letters(std::string_view text) {
  // Only radicals, ligatures and joined shapes are taken apart. Decomposing everything would also
  // change signs such as "²" and the wide "．", which have to stay.
  const auto has_plain_form = [](char32_t c) {
    return (c >= 0x2E80 && c <= 0x2FD5) || (c >= 0xFB00 && c <= 0xFDFF) ||
           (c >= 0xFE70 && c <= 0xFEFC);
  };
  const auto is_ascii = [](char c) { return static_cast<unsigned char>(c) < 0x80; };
  std::string plain;
  plain.reserve(text.size());
  for (std::string_view rest = text; !rest.empty();) {
    // Runs of ASCII are copied whole, as none of it is ignorable or has another plain form.
    const auto start = std::ranges::find_if_not(rest, is_ascii) - rest.begin();
    plain += rest.substr(0, start);
    rest.remove_prefix(start);
    if (rest.empty()) break;
    const char32_t c = pop_code_point(rest);
    if (is_ignorable(c)) continue;
    if (has_plain_form(c)) {
      plain += decompose_compatibly(to_utf8(c));
    } else {
      append_utf8(plain, c);
    }
  }
  // Everything was ignorable, so the text is returned as it came rather than as nothing.
  if (plain.empty()) return std::string(text);
  // Composing comes last, because a letter and its mark may have become neighbours only when
  // something between them was dropped.
  return compose(contains(plain, "\u0640") ? without_tatweels_in_words(plain) : plain);
}

// The table is keyed by plain letters and the kind of shape. U+FE91 is stored under "ب" and the
// initial kind, and is found for that letter with `before` false and `after` true.
std::optional<char32_t> joined_shape(std::string_view letters, bool before, bool after) {
  static const auto shapes = [] {
    std::map<std::pair<std::string, int>, char32_t> found;
    const auto add = [&](char32_t first, char32_t last) {
      for (char32_t c = first; c <= last; ++c) {
        const int type = u_getIntPropertyValue(static_cast<UChar32>(c), UCHAR_DECOMPOSITION_TYPE);
        // `emplace` keeps the lowest code if two share a key within a range, and an earlier range
        // wins over a later one. Codes without a joined shape get other types, which are never
        // looked up.
        found.emplace(std::pair(to_plain_letters(to_utf8(c)), type), c);
      }
    };
    // Without the ligatures that few fonts use by themselves.
    add(0xFB50, 0xFBE9);
    add(0xFBFC, 0xFBFF);
    add(0xFE80, 0xFEFC);
    return found;
  }();
  // The sides are meant in reading order: a letter joined only to the one before it ends its group
  // and takes the final shape.
  const int type = before && after ? U_DT_MEDIAL
                   : before        ? U_DT_FINAL
                   : after         ? U_DT_INITIAL
                                   : U_DT_ISOLATED;
  const auto shape = shapes.find({std::string(letters), type});
  return shape == shapes.end() ? std::nullopt : std::optional(shape->second);
}

bool is_right_to_left(char32_t c) {
  const UCharDirection direction = u_charDirection(static_cast<UChar32>(c));
  return direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC;
}

bool is_left_to_right(char32_t c) {
  return u_charDirection(static_cast<UChar32>(c)) == U_LEFT_TO_RIGHT;
}

bool has_right_to_left_letters(std::string_view text) {
  // All of them lie from U+0590 on, which no byte below 0xD6 starts. Counting takes several bytes
  // at a time, and most text has none.
  if (std::ranges::count_if(text, [](char c) { return static_cast<uint8_t>(c) >= 0xD6; }) == 0) {
    return false;
  }
  // A high byte may also start a Chinese character, for example, so only the letters themselves
  // settle it.
  while (!text.empty()) {
    if (is_right_to_left(pop_code_point(text))) return true;
  }
  return false;
}

bool mixes_directions(std::string_view text) {
  if (!has_right_to_left_letters(text)) return false;
  while (!text.empty()) {
    if (is_left_to_right(pop_code_point(text))) return true;
  }
  return false;
}

// Digits, spaces and signs count for neither side: "אב a 12" gives 2 - 1 = 1. The result is
// negative where left-to-right letters prevail, and 0 for a tie or an empty text.
std::ptrdiff_t right_to_left_surplus(std::string_view text) {
  std::ptrdiff_t surplus = 0;
  while (!text.empty()) {
    const char32_t c = pop_code_point(text);
    surplus += is_right_to_left(c) - is_left_to_right(c);
  }
  return surplus;
}

std::optional<std::string> saslprep(std::string_view text) {
  spend_on_sorting_marks(text);
  return transformed(text, [](auto source, auto length, auto out, auto room, auto status) {
    // The profile is closed at the end of each attempt. If it can't be opened, the failed status
    // makes `usprep_prepare` return at once, and the caller gets nothing, just as for prohibited
    // text.
    const icu::LocalUStringPrepProfilePointer profile(
        usprep_openByType(USPREP_RFC4013_SASLPREP, status));
    return usprep_prepare(profile.getAlias(), source, length, out, room, USPREP_DEFAULT, nullptr,
                          status);
  });
}

std::string debug_quoted(std::string_view text) {
  std::string out = "\"";
  while (!text.empty()) {
    switch (const char32_t c = pop_code_point(text)) {
      case '"': out += "\\\""; break;
      case '\\': out += "\\\\"; break;
      case '\n': out += "\\n"; break;
      case '\r': out += "\\r"; break;
      case '\t': out += "\\t"; break;
      case '\0': out += "\\0"; break;
      default:
        if (is_printable(c)) {
          append_utf8(out, c);
        } else {
          out += fmt::format("\\u{{{:x}}}", static_cast<uint32_t>(c));
        }
    }
  }
  return out + '"';
}

}  // namespace support
