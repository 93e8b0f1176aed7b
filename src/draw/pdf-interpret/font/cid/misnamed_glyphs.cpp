#include "draw/pdf-interpret/font/cid/misnamed_glyphs.h"

#include <algorithm>
#include <optional>
#include <set>

#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/work.h"

namespace pdf_interpret::font {
namespace {

using pdf_font::cmap::CMap;

// Whether the map has letters of Hebrew, Arabic, Devanagari or Tamil or, without any letter, a
// digit or one text twice: the figures and signs of lines from the right can have a font of their
// own.
bool may_misname(const CMap& map) {
  // One that is made from a text has no more codes than that has different glyphs. Others list all
  // glyphs of the font, as the program names them.
  constexpr size_t kMostCodes = 1000;
  if (map.number_of_bf_runs() > kMostCodes) return false;
  constexpr uint64_t kWorkPerRun = 50;
  constexpr uint64_t kWorkPerCharacter = 10;
  constexpr std::pair<char32_t, char32_t> kScripts[] = {{0x5D0, 0x5EA},   {0x620, 0x6D3},
                                                        {0x900, 0x97F},   {0xB80, 0xBFF},
                                                        {0xFB50, 0xFDFB}, {0xFE70, 0xFEFC}};
  support::WorkTally tally;
  size_t codes = 0;
  std::set<std::string, std::less<>> texts;
  bool has_script = false;
  bool has_letters = false;
  bool has_digits = false;
  bool has_twins = false;
  map.for_each_bf_run([&](uint32_t first, uint32_t last, std::string_view text) {
    tally.add(kWorkPerRun);
    codes += last - first + size_t{1};
    if (codes > kMostCodes) return;
    if (!has_letters) has_twins |= !texts.emplace(text).second;
    while (!text.empty()) {
      const char32_t start = support::pop_code_point(text);
      const char32_t end = text.empty() ? start + (last - first) : start;
      has_script |= std::ranges::any_of(
          kScripts, [&](const auto& block) { return start <= block.second && end >= block.first; });
      for (char32_t c = start; c <= end && !has_letters; ++c) {
        tally.add(kWorkPerCharacter);
        has_letters = support::is_alphabetic(c);
        has_digits |= support::digit_value(c).has_value();
      }
    }
  });
  if (codes > kMostCodes) return false;
  return has_script || (!has_letters && (has_digits || has_twins));
}

// Other alphabets share glyphs with these letters, so theirs are taken as they are stated.
bool is_common_letter(char32_t c) {
  constexpr std::u32string_view kPersian = U"پچژکگی";
  return (c >= 0x620 && c <= 0x64A) || kPersian.find(c) != kPersian.npos;
}

bool is_other_letter(char32_t c) {
  return support::is_letter_or_digit(c) && !support::digit_value(c) && !is_common_letter(c);
}

std::u32string decomposed(std::u32string_view text) {
  return support::to_utf32(support::decompose_compatibly(support::to_utf8(text)));
}

// Hamzas and maddas among them.
bool is_vowel_mark(char32_t c) { return c >= 0x64B && c <= 0x655; }

std::u32string hamzas_of(std::u32string_view text) {
  std::u32string marks = decomposed(text);
  std::erase_if(marks, [](char32_t c) { return c < 0x653 || c > 0x655; });
  return marks;
}

// Without Arabic vowel marks, with digits by their value, and with one letter for those that
// alphabets write otherwise: a text that has another of them contradicts nothing.
std::u32string in_comparable_letters(std::u32string_view text) {
  constexpr std::u32string_view kAlike[] = {U"يىی", U"كک", U"هةەھہ", U"اٱ"};
  std::u32string comparable;
  // Decomposing parts a hamza from its letter, too.
  for (char32_t c : decomposed(text)) {
    if (support::is_mark(c) && c < 0x900) continue;
    if (const auto digit = support::digit_value(c)) c = U'0' + *digit;
    for (const std::u32string_view letters : kAlike) {
      if (letters.find(c) != letters.npos) c = letters[0];
    }
    comparable += c;
  }
  return comparable;
}

std::u32string without_dots(std::u32string text) {
  constexpr std::u32string_view kDotted[] = {U"حجخ", U"دذ", U"رزژ", U"سش", U"صض", U"طظ", U"عغ"};
  for (char32_t& c : text) {
    for (const std::u32string_view letters : kDotted) {
      if (letters.find(c) != letters.npos) c = letters[0];
    }
  }
  return text;
}

std::optional<char32_t> zero_of(char32_t c) {
  const auto value = support::digit_value(c);
  return value ? std::optional<char32_t>(c - *value) : std::nullopt;
}

bool is_sign(char32_t c) {
  constexpr std::u32string_view kOthers = U"«»،؛؟٫";
  return support::is_whitespace(c) || kOthers.find(c) != kOthers.npos ||
         (c > ' ' && c < 0x7F && !support::is_letter_or_digit(c));
}

// Whether such maps give the text of another glyph to one that is drawn so. Of a ligature, its
// neighbours can have a part, unless it is one of lam and alef.
bool can_be_misnamed(std::u32string_view drawn, std::u32string_view stated) {
  constexpr std::u32string_view kAlefs = U"اأإآ";
  if (std::ranges::any_of(stated, is_other_letter)) return false;
  if (drawn.size() == 2) return drawn[0] == U'ل' && kAlefs.find(drawn[1]) != kAlefs.npos;
  if (drawn.size() != 1) return false;
  if (is_common_letter(drawn[0]) || is_vowel_mark(drawn[0]) || support::digit_value(drawn[0])) {
    return true;
  }
  return is_sign(drawn[0]) && std::ranges::any_of(stated, support::is_letter_or_digit);
}

bool is_blank(const ComparedGlyph& glyph) {
  return std::ranges::all_of(glyph.stated, support::is_whitespace);
}

bool states_marks_alone(const ComparedGlyph& glyph) {
  return std::ranges::all_of(glyph.stated, support::is_mark);
}

// Many texts leave these marks out, so only a map with other faults is wrong about them.
bool differs_in_hamza(const ComparedGlyph& glyph) {
  return glyph.stated.size() == glyph.drawn.size() && can_be_misnamed(glyph.drawn, glyph.stated) &&
         in_comparable_letters(glyph.drawn) == in_comparable_letters(glyph.stated) &&
         hamzas_of(glyph.drawn) != hamzas_of(glyph.stated);
}

// What the map states, beside what the program draws for it.
class Comparison {
 public:
  Comparison(const CMap& map, const FontProgram& program) : program_(program) {
    const uint32_t count = program.face()->number_of_glyphs();
    map.for_each_bf_run([&](uint32_t first, uint32_t last, std::string_view) {
      for (uint32_t code = first; code <= last && code < count; ++code) {
        if (const auto text = map.lookup_bf_string(code)) add(code, text->text());
      }
    });
    // Only such programs draw the dots of letters by glyphs of their own.
    const bool has_dots_apart =
        10 * std::ranges::count_if(glyphs_, is_unnamed) > std::ssize(glyphs_);
    for (ComparedGlyph& glyph : glyphs_) glyph.is_right = is_right(glyph, has_dots_apart);
  }

  // The character maps of some programs are wrong throughout.
  bool is_program_reliable() const {
    size_t right = 0;
    size_t wrong = 0;
    for (const ComparedGlyph& glyph : glyphs_) {
      if (!glyph.drawn.empty() && !is_blank(glyph)) ++(glyph.is_right ? right : wrong);
    }
    return 4 * right >= wrong;
  }

  std::vector<GlyphText> corrections() const {
    std::vector<GlyphText> texts = texts_of_syllables(glyphs_, program_);
    if (!texts.empty()) return texts;
    if (std::ranges::none_of(glyphs_, [&](const auto& glyph) { return is_misnamed(glyph); })) {
      return texts;
    }
    for (const ComparedGlyph& glyph : glyphs_) {
      if (!is_misnamed(glyph) && !differs_in_hamza(glyph)) continue;
      support::spend_on_growth(texts);
      texts.push_back({glyph.code, support::to_utf8(with_stated_digits(glyph))});
    }
    return texts;
  }

 private:
  void add(uint32_t code, const std::string& text) {
    constexpr uint64_t kWorkPerGlyph = 500;
    constexpr uint64_t kWorkPerByte = 50;
    support::spend_work(kWorkPerGlyph + kWorkPerByte * text.size());
    std::u32string stated = support::to_utf32(text);
    for (const char32_t c : stated) {
      const auto zero = zero_of(c);
      if (zero && zeros_.find(*zero) == zeros_.npos) zeros_ += *zero;
    }
    // A redaction leaves U+FFFD for what it has removed.
    if (stated.find(support::kReplacementCharacter) != stated.npos) return;
    glyphs_.push_back({code, std::move(stated), drawn_by(code)});
  }

  std::u32string drawn_by(uint32_t code) const {
    constexpr std::u32string_view kOtherHehs = U"ھہە";
    constexpr std::u32string_view kHehs = U"ه\uFEE9\uFEEA\uFEEB\uFEEC";
    std::u32string drawn =
        support::to_utf32(support::to_plain_letters(program_.glyph_text(code).value_or("")));
    // Marks that have a character of their own together stand on a blank there.
    if (drawn.size() > 1 && drawn[0] == U' ') drawn.erase(0, 1);
    // A glyph that serves several characters goes by the first.
    const bool is_heh = drawn.size() == 1 && kOtherHehs.find(drawn[0]) != kOtherHehs.npos &&
                        std::ranges::any_of(kHehs, [&](char32_t c) {
                          return program_.glyph_by_character(c) == code;
                        });
    return is_heh ? U"ه" : drawn;
  }

  bool is_right(const ComparedGlyph& glyph, bool has_dots_apart) {
    // A glyph can serve several characters, of which `drawn` is one.
    if (glyph.stated.size() == 1 && program_.glyph_by_character(glyph.stated[0]) == glyph.code) {
      return true;
    }
    const bool is_mark = glyph.drawn.size() == 1 && is_vowel_mark(glyph.drawn[0]);
    const bool has_own_mark = !glyph.drawn.empty() && support::is_mark(glyph.drawn[0]) &&
                              decomposed(glyph.stated).find(glyph.drawn[0]) != std::u32string::npos;
    if (is_mark && !states_marks_alone(glyph) && !has_own_mark) return false;
    const std::u32string drawn = in_comparable_letters(glyph.drawn);
    std::u32string stated = in_comparable_letters(glyph.stated);
    const size_t start = stated.find(drawn);
    if (start == stated.npos) {
      return has_dots_apart && without_dots(stated).find(drawn) != stated.npos;
    }
    stated.erase(start, drawn.size());
    if (has_own_mark || !drawn.empty()) lent_.insert(stated.begin(), stated.end());
    return true;
  }

  bool is_misnamed(const ComparedGlyph& glyph) const {
    if (glyph.is_right || !can_be_misnamed(glyph.drawn, glyph.stated)) return false;
    // A neighbour can have the text of one that states no letter.
    return !(is_blank(glyph) || states_marks_alone(glyph)) ||
           std::ranges::none_of(in_comparable_letters(glyph.drawn),
                                [&](char32_t c) { return lent_.contains(c); });
  }

  // Fonts name the shapes of Persian digits as they like, so that their kind is the map's to tell.
  std::u32string with_stated_digits(const ComparedGlyph& glyph) const {
    const auto zero = zero_of(glyph.drawn[0]);
    if (!zero || zeros_.empty()) return glyph.drawn;
    char32_t stated_zero = zeros_.find(*zero) == zeros_.npos ? zeros_[0] : *zero;
    for (const char32_t c : glyph.stated) stated_zero = zero_of(c).value_or(stated_zero);
    return {glyph.drawn[0] - *zero + stated_zero};
  }

  const FontProgram& program_;
  std::vector<ComparedGlyph> glyphs_;
  std::u32string zeros_;     // of the kinds of digits that the map states
  std::set<char32_t> lent_;  // letters that other glyphs state beside their own
};

}  // namespace

MisnamedGlyphs::MisnamedGlyphs(const CMap& map,
                               support::FunctionRef<const FontProgram*()> load_program) {
  const FontProgram* program = may_misname(map) ? load_program() : nullptr;
  if (program == nullptr) return;
  const Comparison comparison(map, *program);
  if (comparison.is_program_reliable()) texts_ = comparison.corrections();
}

const GlyphText* MisnamedGlyphs::text_of(uint32_t code) const {
  const auto found = std::ranges::lower_bound(texts_, code, {}, &GlyphText::code);
  return found != texts_.end() && found->code == code ? &*found : nullptr;
}

}  // namespace pdf_interpret::font
