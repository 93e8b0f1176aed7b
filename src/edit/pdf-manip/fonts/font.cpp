#include "edit/pdf-manip/fonts/font.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/support/latin_texts.h"
#include "base/support/reading_order.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"
#include "base/support/work.h"
#include "draw/pdf-interpret/font/font.h"
#include "draw/pdf-interpret/font/load.h"
#include "draw/pdf-interpret/settings.h"

namespace pdf_manip::text_run {
namespace {

using pdf_interpret::font::GlyphPresence;

// Other readers do not advance after a code beyond the widths that the font gives, whatever its
// program says.
bool has_width(const Lookup& font, uint32_t code) {
  const Lookup widths = font["Widths"];
  if (!widths.array()) return true;  // a composite font or a standard one
  const int64_t index = int64_t{code} - font["FirstChar"].integer().value_or(0);
  return index >= 0 && widths.at(static_cast<size_t>(index)).number();
}

// There are no combining marks among the Latin letters, nor among punctuation and symbols.
bool may_be_combining(char32_t c) { return c >= 0x300 && (c < 0x2000 || c >= 0x20D0); }

}  // namespace

Font::Font(std::shared_ptr<const pdf_interpret::font::Font> reader, const Lookup& dict,
           Shapes& shapes)
    : reader_(std::move(reader)), shapes_(shapes), dict_(dict), is_usable_(reader_ != nullptr) {
  if (!reader_) reader_ = pdf_interpret::font::load_fallback_font({});
  is_vertical_ = reader_->is_vertical();
  is_upside_down_ = reader_->is_upside_down();
  em_ = reader_->em_size();

  const Lookup descendant = dict["DescendantFonts"].at(0);
  states_widths_ = !descendant || descendant["W"] || descendant["DW"];

  const Lookup descriptor = this->descriptor();
  const double ascent = descriptor["Ascent"].number().value_or(0) / 1000;
  const double descent = descriptor["Descent"].number().value_or(0) / 1000;
  constexpr double kLowestDescent = -0.75;
  if (ascent >= 0.5 && ascent <= 1.5) heights_.ascent = ascent;
  if (descent <= -0.05 && descent >= kLowestDescent) heights_.descent = descent;
  // The large signs of TeX's formulas hang from the line.
  if (ascent > 0 && ascent < 0.5 && descent <= -0.5) {
    heights_ = {ascent, std::max(descent, kLowestDescent)};
  }
}

Heights Font::heights_in_line() const {
  constexpr double kGreatHeight = 1.4;
  if (heights_.ascent - heights_.descent <= kGreatHeight) return heights_;
  const auto own = reader_->font_metrics().value_or(pdf_interpret::font::OutlineFontMetrics());
  constexpr Heights kLeast;
  return {std::min(heights_.ascent, std::max(kLeast.ascent, own.ascent / 1000)),
          std::max(heights_.descent, std::min(kLeast.descent, own.descent / 1000))};
}

Lookup Font::descriptor() const {
  const Lookup descendant = dict_["DescendantFonts"].at(0);
  return (descendant ? descendant : dict_)["FontDescriptor"];
}

const Code& Font::read_code(Bytes text) const {
  const auto character = reader_->read_code(text);
  if (character.length != 1) return code_of(character, text);
  const Code*& known = short_codes_[text[0]];
  if (known == nullptr) known = &code_of(character, text);
  return *known;
}

const Code& Font::code_of(const pdf_interpret::font::Character& character, Bytes text) const {
  // From the bytes, because the reader gives no number for a code outside the code space.
  const auto value = support::big_endian_value<uint32_t>(text.first(character.length));

  const auto [known, is_new] = codes_.try_emplace(uint64_t{character.length} << 32 | value);
  if (is_new) {
    auto unicode = reader_->char_code_to_unicode(character);
    if (unicode) support::replace_control_characters(*unicode);
    Code& code = known->second;
    code = {.font = this,
            .value = value,
            .length = character.length,
            .text = support::to_plain_letters(unicode.value_or("")),
            .is_text_stated = reader_->states_text(character),
            .is_drawn_apart = reader_->is_drawn_apart(character),
            .width = character.advance / 1000.0,
            .letter_width = letter_width(character)};
    if (auto misnomer = reader_->misnomer(character)) {
      support::replace_control_characters(*misnomer);
      code.misnomer = support::to_plain_letters(*misnomer);
    }
    code.is_filler = reader_->is_filler(character);
    // Some producers part words by a code that means nothing, such as that of a tab.
    if (!unicode && !code.is_filler && !code.is_text_stated &&
        support::is_word_gap(std::abs(code.width) / em_, "", "") &&
        reader_->presence(character) != GlyphPresence::Drawn) {
      code.text = " ";
    }
    // Many fonts call their hyphen a soft one. SpanBuilder in pdf-engine/text decides this
    // for search, where /Widths need not list the code.
    if (code.text == "\u00AD" && has_glyph(code)) code.text = "-";
    code.is_text_copied = code.is_text_stated && !code.misnomer && unicode == code.text;
    code.is_blank = !code.text.empty() && support::trim(code.text).empty();
    // As SpanBuilder in pdf-engine/text has it.
    const bool is_placeholder = code.text == "\uFFFD" && code.width == 0 &&
                                reader_->presence(character) != GlyphPresence::Drawn;
    code.is_invisible = code.is_filler || is_placeholder || support::is_invisible(code.text);
  }
  return known->second;
}

// Some producers place each letter by itself, so they leave all widths at one em, the default.
double Font::letter_width(const pdf_interpret::font::Character& character) const {
  const bool is_own_letter =
      !states_widths_ && !is_vertical_ && !reader_->is_drawn_by_text(character);
  const auto outline = is_own_letter ? shape(character).bounds : geometry::Rect();
  return (outline.is_empty() ? character.advance : outline.x1) / 1000;
}

bool Font::has_glyph(const Code& code) const {
  if (!is_usable_ || !has_width(dict_, code.value)) return false;
  const auto character = character_of(code);
  const GlyphPresence presence = reader_->presence(character);
  if (presence == GlyphPresence::Missing || reader_->is_text_doubtful(character)) return false;

  // Producers give the codes that they do not use a width of 0. Only combining marks mean it.
  const std::u32string text = support::to_utf32(code.text);
  if (text.empty() || (code.width == 0 && !may_be_combining(text[0]))) return false;
  // Fonts of TeX without a blank have the stroke of "ł" at its code.
  if (support::is_whitespace(text[0])) return shape(character).bounds.is_empty();
  return presence == GlyphPresence::Drawn;
}

const geometry::Rect& Font::ink(const Code& code) const {
  const auto [known, is_new] = inks_.try_emplace(&code);
  if (is_new) {
    const auto character = character_of(code);
    const auto place = geometry::Affine::translate(character.origin_x, character.origin_y);
    known->second = (geometry::Affine::scale(0.001) * place).map_bounds(shape(character).bounds);
  }
  return known->second;
}

std::optional<bool> Font::names_shape(const Code& bracket) const {
  const std::optional<bool> opens = shape(character_of(bracket)).opens;
  if (!opens) return std::nullopt;
  return *opens == (bracket.text < support::with_turned_brackets(bracket.text));
}

const Shape& Font::shape(const pdf_interpret::font::Character& character) const {
  const auto [known, is_new] = shapes_.try_emplace(reader_->identifier(character));
  if (!is_new) return known->second;
  const geometry::Path outline = reader_->outline_glyph(character);
  const geometry::Rect bounds = outline.bounds();
  const double middle = bounds.center().y;
  double left = bounds.x1;
  double right = bounds.x0;
  geometry::Point start;  // of its contour, which ends there too
  geometry::Point last;
  const auto go_to = [&](geometry::Point next) {
    const geometry::Point from = std::exchange(last, next);
    if ((from.y < middle) == (next.y < middle)) return;
    const double x = std::lerp(from.x, next.x, (middle - from.y) / (next.y - from.y));
    left = std::min(left, x);
    right = std::max(right, x);
  };
  outline.for_each([&](geometry::Verb verb, std::span<const geometry::Point> points) {
    if (verb == geometry::Verb::MoveTo) start = last = points[0];
    if (verb == geometry::Verb::Close) go_to(start);
    std::ranges::for_each(points, go_to);
  });
  const double room_on_left = left - bounds.x0;
  const double room_on_right = bounds.x1 - right;
  known->second.bounds = bounds;
  if (room_on_left != room_on_right) known->second.opens = room_on_left < room_on_right;
  return known->second;
}

bool Font::is_drawn_by_text(const Code& code) const {
  return is_usable_ && reader_->is_drawn_by_text(character_of(code));
}

std::optional<std::string> Font::stated_text(const Code& code) const {
  if (!code.is_text_stated) return std::nullopt;
  return reader_->char_code_to_unicode(character_of(code)).value_or("");
}

pdf_interpret::font::Character Font::character_of(const Code& code) const {
  ByteVector bytes;
  code.append_to(bytes);
  return reader_->read_code(bytes);
}

// A short map can name all codes, and a small file can have many fonts that share it.
void Font::index_codes() const {
  constexpr uint64_t kWorkPerCode = 70;
  constexpr uint64_t kBytesPerText = 280;
  auto& index = by_character_.emplace();
  const auto add_as = [&](const Code& code, std::string_view text) {
    if (support::count_code_points(text) != 1) return;
    const char32_t c = support::to_utf32(text)[0];
    if (support::is_stand_in(c)) return;  // it would not be read
    auto& codes = index[c].codes;
    // Variants such as small capitals share a letter's text, but not its usual place.
    codes.insert(code.value == c ? codes.begin() : codes.end(), &code);
  };
  std::vector<const Code*> others;
  const auto add = [&](Bytes bytes) {
    support::spend_work(kWorkPerCode);
    const auto character = reader_->read_code(bytes);
    if (character.length != bytes.size() || !character.is_mapped) return false;
    if (!reader_->states_text(character)) return true;
    support::spend_memory(kBytesPerText);
    const Code& code = read_code(bytes);
    const std::string stated = stated_text(code).value_or("");
    add_as(code, stated);
    // Some programs call the "-" of their fonts a minus sign.
    if (code.length == 1 && code.value == '-') add_as(code, support::with_plain_hyphens(stated));
    if (stated != code.text) others.push_back(&code);
    if (support::count_code_points(code.text) > 1 &&
        support::has_right_to_left_letters(code.text)) {
      ligatures_[code.text].push_back(&code);
    }
    return true;
  };
  for (unsigned first = 0; first < 256; ++first) {
    uint8_t bytes[] = {static_cast<uint8_t>(first), 0};
    if (add(Bytes(bytes, 1))) continue;
    do {
      add(bytes);
    } while (++bytes[1] != 0);
  }
  // What only reads as a character comes last, such as a control character that reads as a blank.
  for (const Code* code : others) add_as(*code, code->text);
}

std::vector<const Code*> Font::codes_for(std::u32string_view text) const {
  if (!by_character_) index_codes();
  if (text.size() > 1) {
    const auto found = ligatures_.find(support::to_utf8(text));
    return found == ligatures_.end() ? std::vector<const Code*>() : found->second;
  }
  const auto found = by_character_->find(text[0]);
  return found == by_character_->end() ? std::vector<const Code*>() : found->second.codes;
}

const Code* Font::code_for(char32_t character) const {
  if (!by_character_) index_codes();
  const auto found = by_character_->find(character);
  if (found == by_character_->end()) return nullptr;
  auto& [codes, chosen] = found->second;
  if (!chosen) {
    const auto shown = std::ranges::find_if(codes, [&](const Code* c) { return has_glyph(*c); });
    chosen = shown == codes.end() ? nullptr : *shown;
  }
  return *chosen;
}

}  // namespace pdf_manip::text_run
