#include "base/support/misplaced_texts.h"

#include <algorithm>

#include "base/support/reading_order.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/work.h"

namespace support {
namespace {

constexpr size_t kBytesPerGlyph = 100;  // beside its text

// So fonts map the glyphs to which no character leads, such as the shapes within an Arabic word.
bool is_no_text(std::string_view spelt) {
  return spelt == std::string_view("\0", 1) || spelt == "\uFFFD";
}

// Whether the first misplaced text of a paragraph looks so: it is empty or a lone sign. Brackets
// are named by their meaning, and so seem to be misplaced where nothing is.
bool may_start_with(std::string_view actual_text) {
  if (actual_text.empty()) return true;
  const char32_t c = pop_code_point(actual_text);
  if (!actual_text.empty() || c == ' ') return actual_text.empty();
  return !is_letter_or_digit(c) && !is_mark(c) && !is_whitespace(c) && !is_ignorable(c) &&
         turned_bracket(c) == c;
}

// Whether a lone sign cannot be the text of a glyph to which its font gives the other one. A font
// may have one glyph for all blanks, or for signs that look alike. In ASCII none do.
bool is_of_another(std::string_view sign, std::string_view spelt) {
  if (spelt.empty()) return false;
  const char32_t told = pop_code_point(sign);
  const char32_t c = pop_code_point(spelt);
  return is_letter_or_digit(c) || is_whitespace(c) != is_whitespace(told) ||
         (c != told && std::max(c, told) < 0x80);
}

}  // namespace

void MisplacedTexts::start_actual_text(std::string text) {
  actual_text_ = std::move(text);
  glyphs_ = 0;
}

void MisplacedTexts::end_actual_text() {
  // What several glyphs have together tells nothing of each.
  if (actual_text_ && glyphs_ == 1 && !is_blank_) {
    spend_memory(kBytesPerGlyph + actual_text_->size());
    texts_[last_glyph_] = *std::move(actual_text_);
  }
  actual_text_.reset();
}

const std::string* MisplacedTexts::text_of(Glyph glyph, std::string_view spelt) {
  if (is_no_text(spelt)) spelt = {};
  if (actual_text_ && glyphs_ == 0 && !are_misplaced_ && !are_moved_on_) {
    if (may_start_with(*actual_text_)) {
      const bool is_wrong = actual_text_->empty() || is_of_another(*actual_text_, spelt);
      are_moved_on_ = is_wrong && !actual_text_->empty() && has_right_to_left_letters(spelt);
      are_misplaced_ = is_wrong && !are_moved_on_;
    } else if (!spelt.empty() && may_start_with(spelt)) {
      std::string_view rest = *actual_text_;
      are_moved_on_ = is_letter_or_digit(pop_code_point(rest));
    }
  }
  if (is_misplaced()) {
    if (const auto known = texts_.find(glyph); known != texts_.end()) return &known->second;
    if (spelt.empty()) return nullptr;
    spend_memory(kBytesPerGlyph + spelt.size());
    return &texts_.emplace(glyph, to_plain_letters(spelt)).first->second;
  }
  ++glyphs_;
  last_glyph_ = glyph;
  // The same one is drawn for spaces, soft hyphens and direction marks.
  is_blank_ = !spelt.empty() && trim(spelt).empty();
  return nullptr;
}

}  // namespace support
