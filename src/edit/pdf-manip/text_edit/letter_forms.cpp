/*
 * Finds the glyphs for letters that join their neighbours. read_page works out from the positions
 * on the page which glyphs touch, and counts the joints with which each code is shown. choose and
 * choose_shapes both go through replace_letters, which derives the joints of each character from
 * the text around it, and at the borders from the letters that stay on the page. It offers runs of
 * letters, the longest first, to a callback that finds a code by those counts or a Unicode shape.
 * letters_, usages_ and shown_ are filled together in one pass, which has to come before ends_of,
 * joints_of and code_for.
 */
#include "edit/pdf-manip/text_edit/letter_forms.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/work.h"

namespace pdf_manip::text_edit {
namespace {

using geometry::Point;
using support::joining_of;
using text_run::Code;
using text_run::Font;
using text_run::Glyph;

bool is_joiner(char32_t c) { return c == 0x200C || c == 0x200D; }
bool joins_letters(char32_t c) {
  return !is_joiner(c) && (joining_of(c).before || joining_of(c).after);
}

// The first character that is no mark, or 0.
char32_t first_letter(auto&& characters) {
  const auto is_mark = [](char32_t c) { return joining_of(c).is_passed_over; };
  const auto letter = std::ranges::find_if_not(characters, is_mark);
  return letter == characters.end() ? U'\0' : *letter;
}
char32_t first_letter_of(const Glyph& glyph) {
  return first_letter(support::to_utf32(glyph.code->text));
}
// A glyph can stand for several letters. One for lam with alef is joined to what comes before it
// by its lam, and to what follows by its alef, so both ends are needed.
char32_t last_letter_of(const Glyph& glyph) {
  const std::u32string text = support::to_utf32(glyph.code->text);
  return first_letter(text | std::views::reverse);
}

bool is_lam_with_alef(char32_t first, char32_t second) {
  constexpr std::u32string_view kAlefs = U"اأإآٱ";
  return first == U'ل' && kAlefs.find(second) != kAlefs.npos;
}

// `letters` must not be empty. For an alef after a lam that is itself joined to a seen, the form
// is joined before, not after, with the lam as partner and is_lam_joined set. A ligature of the
// two has no partner, as both are inside it.
Form form_of(std::u32string_view letters, const Joints& joints) {
  Form form{joints.before != 0, joints.after != 0};
  if (is_lam_with_alef(joints.before, letters.front())) {
    form.partner = joints.before;
    form.is_lam_joined = joints.is_before_joined;
  } else if (is_lam_with_alef(letters.back(), joints.after)) {
    form.partner = joints.after;
  }
  return form;
}

// Nothing if the glyph has no outline, as in a Type 3 font.
std::optional<bool> reaches_left_edge(const Font& font, const Code& code) {
  constexpr double kRoundingError = 0.001;
  const geometry::Rect& ink = font.ink(code);
  return ink.is_empty() ? std::nullopt : std::optional(ink.x0 <= kRoundingError);
}

}  // namespace

void LetterForms::read_page() {
  constexpr uint64_t kWorkPerGlyph = 10;
  constexpr uint64_t kWorkPerLetter = 1000;
  constexpr uint64_t kWorkPerStep = 3;
  // Caps the candidates for one letter, however many glyphs are crowded at the same x.
  constexpr int kMostSteps = 256;
  constexpr double kFarthest = 0.1;  // in em, for letters that touch

  struct Placed {
    uint32_t letter = 0;
    bool joins_before = false;
    bool joins_after = false;
    bool reaches_left_edge = false;
    double em = 0;
    Point left;
    Point right;
  };
  std::vector<Letter>& letters = letters_.emplace();
  std::vector<Placed> placed;
  support::spend_work(kWorkPerGlyph * scan_.glyphs.size());
  for (uint32_t i = 0; i < scan_.glyphs.size(); ++i) {
    const Glyph& glyph = scan_.glyphs[i];
    if (!support::has_right_to_left_letters(glyph.code->text)) continue;
    const support::Joining first = joining_of(first_letter_of(glyph));
    const support::Joining last = joining_of(last_letter_of(glyph));
    // Letters that join on neither outer side are left out, so an index into `letters` is not one
    // into the glyphs of the scan.
    if (!first.before && !last.after) continue;
    support::spend_work(kWorkPerLetter);
    const text_run::TextState& state = scan_.show_of(glyph).state;
    const geometry::Affine matrix = scan_.matrix_at(glyph);
    const double width = glyph.code->letter_width * state.font_size * state.scaling();
    // A NaN among the sort keys would break the ordering that the sort and the binary search rely
    // on.
    if (!matrix.is_finite() || !std::isfinite(width)) continue;
    // Without an outline a glyph counts as reaching its edge, and the distance alone decides.
    // `letter` is the index that the push below is about to fill, so the two have to stay in this
    // order.
    placed.push_back(
        {.letter = static_cast<uint32_t>(letters.size()),
         .joins_before = first.before,
         .joins_after = last.after,
         .reaches_left_edge = reaches_left_edge(*state.font, *glyph.code).value_or(true),
         .em = std::abs(state.em()) * matrix.x_scale(),
         .left = matrix.translation(),
         .right = matrix * Point{width, 0}});
    letters.push_back({i});
  }

  // The alef can stand within the lam.
  const auto are_lam_with_alef = [&](const Placed& first, const Placed& second) {
    return is_lam_with_alef(last_letter_of(scan_.glyphs[letters[first.letter].glyph]),
                            first_letter_of(scan_.glyphs[letters[second.letter].glyph]));
  };
  const auto right_end = [](const Placed& letter) { return letter.right.x; };
  // The text runs leftwards, so the next letter has its right end near the left end of this one.
  // Sorting by right ends makes those candidates neighbours.
  std::ranges::sort(placed, {}, right_end);
  for (const Placed& letter : placed) {
    if (!letter.joins_after) continue;
    double distance = kFarthest * letter.em;
    const Placed* next = nullptr;
    auto other = std::ranges::lower_bound(placed, letter.left.x - distance, {}, right_end);
    for (int i = 0; i < kMostSteps && other != placed.end(); ++i, ++other) {
      support::spend_work(kWorkPerStep);
      // The window narrows with each closer find. With an em of 10 it reaches from 99 to 101
      // around a left end at 100, and after a find at a distance of 0.4 it ends at 100.4. The full
      // distance is compared below, which keeps out letters of other lines at the same x.
      if (!(other->right.x <= letter.left.x + distance)) break;
      const double own = (other->right - letter.left).length();
      if (!other->joins_before || own > distance) continue;
      if (!letter.reaches_left_edge && !are_lam_with_alef(letter, *other)) continue;
      distance = own;
      next = &*other;
    }
    if (!next) continue;
    letters[letter.letter].after = next->letter;
    letters[next->letter].before = letter.letter;
  }

  // Counting has to wait until all links are set, because joints_of also asks whether the letter
  // before is joined to a further one.
  for (const Letter& letter : letters) {
    const Code* code = scan_.glyphs[letter.glyph].code;
    const auto [entry, is_new] = usages_.try_emplace(code);
    if (is_new) shown_[{code->font, code->text}].push_back(code);
    Usage& usage = entry->second;
    const Joints joints = joints_of(letter);
    ++usage.forms[form_of(support::to_utf32(code->text), joints)];
    if (joints.before != 0) ++usage.before[joints.before];
    if (joints.after != 0) ++usage.after[joints.after];
  }
}

Joints LetterForms::joints_of(const Letter& letter) const {
  Joints joints;
  if (letter.before) {
    const Letter& before = (*letters_)[*letter.before];
    joints.before = last_letter_of(scan_.glyphs[before.glyph]);
    joints.is_before_joined = before.before.has_value();
  }
  if (letter.after) {
    joints.after = first_letter_of(scan_.glyphs[(*letters_)[*letter.after].glyph]);
  }
  return joints;
}

Joints LetterForms::ends_of(OldGlyphs old) {
  // A neighbour stays if it is in none of the old ranges, which include both their ends.
  const auto stays = [&](std::optional<uint32_t> letter) {
    return letter && std::ranges::none_of(old, [&](GlyphRange glyphs) {
             const uint32_t glyph = (*letters_)[*letter].glyph;
             return glyph >= glyphs.first && glyph <= glyphs.last;
           });
  };
  // A final letter can reach its edge, too, and touch the next word. What most of its kind do
  // tells.
  const auto is_mostly_joined = [&](const Letter& letter, bool Form::*side) {
    // Signed, as the unjoined uses can outnumber the joined ones. A tie counts as joined.
    int64_t surplus = 0;
    for (const auto& [form, count] : usages_.at(scan_.glyphs[letter.glyph].code).forms) {
      surplus += form.*side ? int64_t{count} : -int64_t{count};
    }
    return surplus >= 0;
  };
  Joints ends;
  for (const auto& [first, last] : old) {
    // Not every glyph has an entry, so this finds the first letter at or after the start of the
    // range. It relies on letters_ being in glyph order.
    auto letter = std::ranges::lower_bound(*letters_, first, {}, &Letter::glyph);
    for (; letter != letters_->end() && letter->glyph <= last; ++letter) {
      if (stays(letter->before) && is_mostly_joined(*letter, &Form::is_joined_before)) {
        ends.before = joints_of(*letter).before;
        ends.is_before_joined = joints_of(*letter).is_before_joined;
      }
      if (stays(letter->after) && is_mostly_joined(*letter, &Form::is_joined_after)) {
        ends.after = joints_of(*letter).after;
      }
    }
  }
  return ends;
}

const Code* LetterForms::code_for(std::u32string_view letters, const Joints& joints,
                                  const Font& font) const {
  constexpr uint64_t kWorkPerCode = 50;
  const auto has_no_glyph = [&](const Code* code) { return !font.has_glyph(*code); };
  std::vector<const Code*> shown;
  if (const auto codes = shown_.find({&font, support::to_utf8(letters)}); codes != shown_.end()) {
    shown = codes->second;
    std::erase_if(shown, has_no_glyph);
  }
  std::vector<const Code*> others = font.codes_for(letters);
  support::spend_work(kWorkPerCode * (shown.size() + others.size()));
  std::erase_if(others,
                [&](const Code* code) { return usages_.contains(code) || has_no_glyph(code); });
  // With a single candidate for a single letter there is nothing to choose, so its form is not
  // asked for. A ligature still has to prove itself below.
  if (letters.size() == 1 && shown.size() + others.size() == 1) {
    return shown.empty() ? others.front() : shown.front();
  }

  const auto count_in = [](const auto& counts, const auto& key) {
    const auto found = counts.find(key);
    return found == counts.end() ? 0 : found->second;
  };
  // Of several, the one that is mostly shown beside the same letters.
  const auto mostly_shown = [&](const Form& form) {
    const Code* best = nullptr;
    std::pair<uint32_t, uint32_t> most;
    for (const Code* code : shown) {
      const auto& [forms, before, after] = usages_.at(code);
      const uint32_t count = count_in(forms, form);
      // A code shown five times joined after and twice unjoined is no candidate for the unjoined
      // form: those two are more likely chance contacts or gaps. Only forms with the same partner
      // are compared.
      const bool is_mostly_other = std::ranges::any_of(forms, [&](const auto& other) {
        return other.first.partner == form.partner && other.second > count;
      });
      if (count == 0 || is_mostly_other) continue;
      // Pairs compare by their first part, so the same neighbours outweigh frequency: (3, 4) beats
      // (2, 9). On a tie the earlier code stays.
      const std::pair fit{count_in(before, joints.before) + count_in(after, joints.after), count};
      if (best && fit <= most) continue;
      best = code;
      most = fit;
    }
    return best;
  };
  Form form = form_of(letters, joints);
  if (const Code* code = mostly_shown(form)) return code;
  // Other ligatures than this one are a matter of taste.
  if (letters.size() > 1 && !is_lam_with_alef(letters[0], letters[1])) return nullptr;
  // No code is known for this very pair of lam and alef, so the plain form of the letter is tried.
  if (form.partner != 0) {
    form = {form.is_joined_before, form.is_joined_after};
    if (const Code* code = mostly_shown(form)) return code;
  }

  // The page gives no example, so the outline has to tell: ink up to the left edge means a joint
  // after the letter. A code without an outline yields no value, which equals neither answer, and
  // is dropped too.
  std::erase_if(others, [&](const Code* code) {
    return reaches_left_edge(font, *code) != form.is_joined_after;
  });
  if (!others.empty()) {
    // Most fonts have the form with a joint before it after the one without.
    const auto [first, last] = std::ranges::minmax(others, {}, &Code::value);
    return form.is_joined_before ? last : first;
  }
  // As a last resort the joint before the letter is given up and the one after it kept. This can
  // still end in null.
  form.is_joined_before = !form.is_joined_before;
  return mostly_shown(form);
}

void LetterForms::replace_letters(std::vector<Sign>& text, OldGlyphs old, Chooser choose) {
  constexpr size_t kLongestLigature = 4;
  std::u32string read;
  for (const Sign& sign : text) read += sign.read;
  // Text without joining letters is left untouched and does not cause the page to be read. Empty
  // text ends here as well, so `read.size() - 1` below cannot wrap around.
  if (std::ranges::none_of(read, joins_letters)) return;
  if (!letters_) read_page();

  // The letters on either side of each character, with marks passed over.
  const Joints ends = ends_of(old);
  // The passes below overwrite all but the first `before` and the last `after`, which therefore
  // keep the letters beside the old text. Until joints_of filters them, these are merely the
  // nearest letters, joined or not.
  std::vector<Joints> around(read.size(), ends);
  const auto carry = [](char32_t c, char32_t last) {
    return joining_of(c).is_passed_over ? last : c;
  };
  const auto are_joined = [](char32_t first, char32_t second) {
    return joining_of(first).after && joining_of(second).before;
  };
  for (size_t i = 1; i < read.size(); ++i) {
    const char32_t last = around[i - 1].before;
    around[i].before = carry(read[i - 1], last);
    around[i].is_before_joined = joining_of(read[i - 1]).is_passed_over
                                     ? around[i - 1].is_before_joined
                                     : are_joined(last, read[i - 1]);
  }
  for (size_t i = read.size() - 1; i > 0; --i) {
    around[i - 1].after = carry(read[i], around[i].after);
  }
  const auto joints_of = [&](size_t first, size_t last) {
    const auto [before, _, is_before_joined] = around[first];
    const char32_t after = around[last].after;
    Joints joints;
    if (are_joined(before, read[first])) joints = {before, 0, is_before_joined};
    if (are_joined(read[last], after)) joints.after = after;
    return joints;
  };

  std::vector<Sign> chosen;
  for (size_t i = 0; i < read.size(); ++i) {
    if (is_joiner(read[i])) continue;
    Sign& sign = chosen.emplace_back(text[i]);
    const std::u32string_view rest = std::u32string_view(read).substr(i, kLongestLigature);
    size_t length = std::ranges::find_if_not(rest, joins_letters) - rest.begin();
    // A run of four is tried whole, then its first three letters, two and one. If nothing fits,
    // the sign stays as the last try left it, and the loop moves on by one character.
    while (length > 0 && !choose(rest.substr(0, length), joints_of(i, i + length - 1), sign)) {
      --length;
    }
    i += std::max<size_t>(length, 1) - 1;
  }
  text = std::move(chosen);
}

void LetterForms::choose(std::vector<Sign>& text, OldGlyphs old, const Font& font) {
  replace_letters(text, old, [&](std::u32string_view letters, const Joints& joints, Sign& sign) {
    // A null is remembered as well, so a form that the font lacks is not searched for again. It
    // also stays in the sign if no shorter run is found.
    const auto [known, is_new] = chosen_.try_emplace({&font, std::u32string(letters), joints});
    if (is_new) known->second = code_for(letters, joints, font);
    sign.code = known->second;
    return *sign.code != nullptr;
  });
}

void LetterForms::choose_shapes(std::vector<Sign>& text, OldGlyphs old,
                                support::FunctionRef<bool(char32_t)> has) {
  replace_letters(text, old, [&](std::u32string_view letters, const Joints& joints, Sign& sign) {
    const auto shape =
        support::joined_shape(support::to_utf8(letters), joints.before != 0, joints.after != 0);
    // Giving false makes the caller try a shorter run. A shape changes only what is drawn, while
    // `read` remains the letter itself.
    if (!shape || !has(*shape)) return false;
    sign.drawn = *shape;
    return true;
  });
}

}  // namespace pdf_manip::text_edit
