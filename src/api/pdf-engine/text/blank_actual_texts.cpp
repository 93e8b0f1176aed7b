/*
 * Numbers the blank texts of a page in the order they start, and flags those with words under
 * them. A first reading sets the flags and a second looks them up in start(). Both must therefore
 * meet the same texts in the same order, with one end() for each start().
 */
#include "api/pdf-engine/text/blank_actual_texts.h"

#include <algorithm>
#include <utility>

#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"
#include "base/support/work.h"

namespace pdf_engine::text {
namespace {

bool is_blank(std::string text) {
  support::spend_memory(text.size());
  support::replace_control_characters(text);
  // An empty text is not blank here, so start() counts it among the others.
  return !text.empty() && support::trim(text).empty();
}

}  // namespace

bool BlankActualTexts::start(const std::string& text) {
  // Within a text of another kind, blank ones are only counted too, so end() can match them
  // without a number.
  if (others_ > 0 || !is_blank(text)) {
    ++others_;
    return false;
  }
  if (next_ == have_words_.size()) have_words_.push_back(false);
  const bool is_passed_over = have_words_[next_];
  open_.push_back({next_++, is_passed_over});
  return is_passed_over;
}

bool BlankActualTexts::end() {
  if (others_ > 0) {
    --others_;
    return false;
  }
  const Open ended = open_.back();
  open_.pop_back();
  // What it has, the one around it has too.
  if (!open_.empty()) {
    if (have_words_[ended.number]) have_words_[open_.back().number] = true;
    // If the inner text ends with "a" and "b" follows outside it, the outer one has a word.
    if (ended.last_letter != 0) add_letter(ended.last_letter);
  }
  return ended.is_passed_over;
}

void BlankActualTexts::add(const pdf_interpret::font::Glyph& glyph,
                           const pdf_interpret::GlyphDrawMode& mode) {
  if (open_.empty() || have_words_[open_.back().number] ||
      std::holds_alternative<pdf_interpret::InvisibleGlyph>(mode)) {
    return;
  }
  const std::string text = glyph.as_unicode().value_or("");
  support::spend_memory(text.size());
  for (std::string_view rest = text; !rest.empty();) {
    const char32_t c = support::pop_code_point(rest);
    if (c == open_.back().last_letter || !support::is_letter_or_digit(c)) continue;
    if (!glyph.is_drawn()) return;
    add_letter(c);
  }
}

// The dots of a contents line are no word, nor is a single letter, which may be an ornament.
void BlankActualTexts::add_letter(char32_t letter) {
  Open& text = open_.back();
  const char32_t last = std::exchange(text.last_letter, letter);
  // With "aa" the flag stays unset, with "ab" the second letter sets it.
  if (last != 0 && last != letter) have_words_[text.number] = true;
}

bool BlankActualTexts::start_again() {
  // The flags stay set, so the result is true after the second reading as well.
  next_ = 0;
  return std::ranges::find(have_words_, true) != have_words_.end();
}

}  // namespace pdf_engine::text
