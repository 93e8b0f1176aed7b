/*
 * Chooses a font for a replacement text and turns the text into codes of that font. It first tries
 * the font of the match and, if a character is missing there, the fallback that the options name.
 * On the way it collects the resource names that the page will need, while the font objects are
 * written later by add_to. The order is encode for all texts, then make_subsets, then add_to, as
 * the last one moves an embedded font out.
 */
#include "edit/pdf-manip/text_edit/font_choice.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/support/checked.h"
#include "base/support/reading_order.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "model/morsane/helvetica.h"

namespace pdf_manip::text_edit {
namespace {

using text_run::Code;
using text_run::Font;
using text_run::Glyph;
using text_run::TextState;

// Moves the last letter, a vowel sign that is drawn there.
void move_before_consonant(Line& line) {
  const auto is_mark = [](const Letter& letter) { return support::is_mark(letter.character); };
  // Goes back over the marks at the end to the last letter that is none. A consonant, a mark and
  // the new sign become the sign, the consonant and the mark. A line of marks alone stays as it
  // is.
  const auto consonant = std::find_if_not(line.rbegin(), line.rend(), is_mark);
  if (consonant != line.rend()) std::rotate(consonant.base() - 1, line.end() - 1, line.end());
}

// A replacement as characters, and as those that a font is to show for them.
class Characters {
 public:
  Characters(std::string_view read, std::string_view text, FitPolicy fit)
      : has_breaks_(fit == FitPolicy::Reflow) {
    // Both texts are read in step, so they must have the same number of characters. With reflow a
    // carriage return is dropped, which leaves one break for "\r\n".
    while (!text.empty()) {
      const Sign sign{support::pop_code_point(read), support::pop_code_point(text)};
      if (!has_breaks_ || sign.drawn != '\r') signs_.push_back(sign);
    }
  }

  std::vector<Sign>& signs() { return signs_; }

  // The reason for refusing a font, if it lacks one of the characters.
  std::optional<Diagnostic> refusal(std::string_view font, auto has) const {
    for (const auto& [read, c, code] : signs_) {
      // A break is never drawn and needs no code. For the rest, a code chosen earlier decides,
      // where null means that the font lacks the form, and only signs without such a choice are
      // looked up.
      if (is_break(c) || (code ? *code != nullptr : static_cast<bool>(has(c)))) continue;
      return Diagnostic{"unencodable",
                        fmt::format("{} cannot encode {} (U+{:04X})", font,
                                    support::debug_quoted(support::to_utf8(c)), uint32_t{c})};
    }
    return std::nullopt;
  }

  // Needs a refusal check with the same lookup before it, as the codes are used here without a
  // test for null. An empty text gives no paragraph, and "a\n" gives two, the second of them
  // empty.
  std::vector<Line> encode(auto code_for) const {
    std::vector<Line> paragraphs(signs_.empty() ? 0 : 1);
    for (const auto& [read, c, code] : signs_) {
      if (is_break(c)) {
        paragraphs.emplace_back();
      } else {
        Line& line = paragraphs.back();
        line.push_back({read, code ? *code : code_for(c)});
        if (line.back().code->is_drawn_apart) move_before_consonant(line);
      }
    }
    return paragraphs;
  }

 private:
  bool is_break(char32_t c) const { return has_breaks_ && c == '\n'; }

  std::vector<Sign> signs_;
  bool has_breaks_;
};

std::string label(std::string_view resource_name) {
  return "font /" + support::utf8_lossy(resource_name);
}

// The codes of the match itself come first, so that small capitals and the like stay what they are.
auto own_codes(const PageText& page, GlyphRange glyphs, GlyphRange around) {
  // The result keeps references to the page and its font, so it must not outlive them. It gives
  // null if neither the glyphs around nor the typeface have the character.
  const text_run::Scan& scan = page.scan();
  const Font& font = *scan.show_of(scan.glyphs[glyphs.first]).state.font;
  std::map<char32_t, const Code*> shown;
  for (const auto& [first, last] : {glyphs, around}) {
    for (uint32_t i = first; i <= last; ++i) {
      const Code* code = scan.glyphs[i].code;
      // A ligature stands for several characters and cannot serve for one of them. The first code
      // found for a character stays, which is why the match is gone through before its
      // surroundings.
      const std::u32string text = support::to_utf32(code->text);
      if (text.size() == 1 && code->font->has_glyph(*code) &&
          page.typefaces().are_one(*code->font, font)) {
        shown.emplace(text[0], code);
      }
    }
  }
  return [&, shown = std::move(shown)](char32_t c) {
    const auto found = shown.find(c);
    return found != shown.end() ? found->second : page.typefaces().code_for(font, c);
  };
}

// The text with the names of those glyphs that look like its brackets. If they don't tell, the
// order does.
std::string with_brackets_of(auto own_glyph, std::string_view text, const Order& order) {
  std::string named;
  const std::string drawn = order.with_drawn_brackets(text);
  for (std::string_view rest = drawn; !rest.empty();) {
    char32_t c = support::pop_code_point(rest);
    if (const char32_t other = support::turned_bracket(c); other != c) {
      const Code* code = own_glyph(c);
      const auto names_shape = code ? code->font->names_shape(*code) : std::nullopt;
      // One bracket that doesn't tell is enough to drop what was gathered, so that the text never
      // mixes the two ways of naming.
      if (!names_shape) return order.with_named_brackets(text);
      if (!*names_shape) c = other;
    }
    support::append_utf8(named, c);
  }
  return named;
}

// What stands between words where the font has no glyph for a blank, as in all files by TeX. It is
// as wide as the first gap around.
Code blank_by_position(const text_run::Scan& scan, const TextState& state, GlyphRange around) {
  constexpr double kUsualWidth = 1.0 / 3;  // in em
  // The spacing is taken relative to the font size, and a size of 0 must not be divided by.
  const double spacing = state.font_size == 0 ? 0 : state.char_spacing / state.font_size;
  double width = kUsualWidth;
  // Stops before the last glyph because each step looks at the next one too. If no gap is found,
  // the usual width stays.
  for (uint32_t i = around.first; i < around.last; ++i) {
    const Glyph& next = scan.glyphs[i + 1];
    // After an accent the gap may be one from its letter.
    const auto gap = scan.gap(scan.glyphs[i], next);
    if (!gap || scan.separation(scan.glyphs[i], next) != text_run::Separation::Gap) continue;
    width = *gap - spacing / state.font->em();
    break;
  }
  // The writer adds the spacing of a further character.
  return {.length = 0, .text = " ", .width = width * state.font->em() - spacing};
}

// Puts fillers between the letters if the match has some there, from the end on and as far as there
// is room. Without them, part of a number would stand apart from the rest.
void add_fillers(const text_run::Scan& scan, GlyphRange glyphs, Line& line) {
  const TextState& state = scan.show_of(scan.glyphs[glyphs.first]).state;
  const Code* filler = nullptr;
  double room = 0;
  for (uint32_t i = glyphs.first; i <= glyphs.last; ++i) {
    const Code* code = scan.glyphs[i].code;
    if (code->is_filler) filler = code;
    room += state.advance(*code);
  }
  if (!filler) return;
  for (const Letter& letter : line) room -= state.advance(*letter.code);
  // Room is what the old glyphs took up less what the new letters need. If the new text is longer,
  // the room is negative and the count becomes 0.
  const auto count = support::saturate_cast<uint32_t>(std::ceil(room / state.advance(*filler)));
  Line filled;
  for (size_t i = 0; i < line.size(); ++i) {
    // No filler goes before the first letter, so a line takes at most one fewer than it has
    // letters. With four letters and a count of 2, they go before the third and the fourth.
    if (i > 0 && i + count >= line.size()) filled.push_back({U'\0', filler});
    filled.push_back(line[i]);
  }
  line = std::move(filled);
}

}  // namespace

// The id comes from adding the font to standard_, so that member has to be declared first.
FontChoice::FontChoice() : standard_id_(standard_.add_object(tavorine_morsane::helvetica())) {}

const Font& FontChoice::standard_font() {
  return standard_fonts_.get(standard_.lookup(standard_id_));
}

EmbeddedFont& FontChoice::embedded(const unicode_font::UnicodeFont& font) {
  // Texts with the same font share one entry and thus one subset. The address of an entry later
  // serves as its key, so entries must stay in place while the list grows.
  for (EmbeddedFont& known : embedded_) {
    if (known.is_made_of(font)) return known;
  }
  return embedded_.emplace_back(font);
}

std::string_view FontChoice::resource_name(const PageText& page, uint32_t container,
                                           Source source) {
  // Names are kept by the holder of the resources, so containers that share one also share its
  // names.
  Names& added = names_[{page.id(), page.scan().holder_of_resources(container)}];
  for (const auto& [name, known] : added) {
    if (known == source) return name;
  }
  const text_run::FontMap& fonts = page.scan().containers[container].fonts;
  for (size_t number = 1;; ++number) {
    std::string name = fmt::format("TvF{}", number);
    // A name must be new both to the fonts that the container can already reach and to those added
    // here, or it would hide another font.
    if (fonts.resource("Font", name) || added.contains(name)) continue;
    return added.emplace(std::move(name), source).first->first;
  }
}

std::string_view FontChoice::resource_name(const PageText& page, uint32_t container,
                                           std::string_view name, const Font& font) {
  const Dictionary* const dict = font.dict().dict();
  const Lookup named = page.scan().containers[container].fonts.own_resource("Font", name);
  // The name can stay only if it leads to this very font in the container's own resources.
  // Otherwise the font is added under a new name, by its id or, if it is a direct object, by a
  // copy that add_to picks up.
  if (!dict || named.dict() == dict) return name;
  if (font.id()) return resource_name(page, container, *font.id());
  direct_fonts_.try_emplace(dict, *dict);
  return resource_name(page, container, dict);
}

TextState FontChoice::named(const PageText& page, const text_run::Show& show) {
  TextState state = show.state;
  state.font_name = resource_name(page, show.container, state.font_name, *state.font);
  return state;
}

TextState FontChoice::with_font(const PageText& page, uint32_t container, TextState state,
                                const Font& font) {
  state.font = &font;
  state.font_name = resource_name(page, container, page.typefaces().resource_name(font), font);
  return state;
}

FontChoice::Names FontChoice::added_names(const PageText& page, uint32_t container) const {
  // The container has to be the holder of the resources itself, as it is not looked up here.
  const auto added = names_.find({page.id(), container});
  return added == names_.end() ? Names() : added->second;
}

support::Result<EncodedText, Diagnostic> FontChoice::encode(
    const PageText& page, std::span<const GlyphRange> old_glyphs, GlyphRange around,
    std::string_view text, const Order& order, const ReplaceOptions& options) {
  using Encoded = support::Result<EncodedText, Diagnostic>;
  const text_run::Scan& scan = page.scan();
  // There must be at least one range. The first glyph of the first range sets the font and the
  // state for the whole text.
  const GlyphRange glyphs = old_glyphs.front();
  const text_run::Show& show = scan.show_of(scan.glyphs[glyphs.first]);
  const TextState& own = show.state;
  const auto own_glyph = own_codes(page, glyphs, around);
  const bool may_name_meanings =
      page.text(text_run::TextSource::Glyphs).has_right_to_left_letters &&
      support::has_turnable_brackets(text);
  Characters own_characters(text,
                            may_name_meanings ? with_brackets_of(own_glyph, text, order)
                                              : order.with_named_brackets(text),
                            options.fit);
  // The letter forms are kept from one text to the next and made anew when the page changes.
  if (!letter_forms_ || letter_forms_->page_id() != page.id()) letter_forms_.emplace(page);
  // This fills in codes for some of the signs, so it has to come before the refusal check and the
  // encoding, which both read them.
  letter_forms_->choose(own_characters.signs(), old_glyphs, *own.font);
  const Code* blank = own_glyph(' ');
  // The codes point to this blank after the call, so it is kept in a member whose elements must
  // not move.
  if (!blank) blank = &blanks_.emplace_back(blank_by_position(scan, own, around));
  const auto own_code = [&](char32_t c) { return c == ' ' ? blank : own_glyph(c); };
  const auto own_refusal = own_characters.refusal(label(own.font_name), own_code);
  if (!own_refusal) {
    EncodedText encoded{own_characters.encode(own_code), named(page, show)};
    for (Line& line : encoded.paragraphs) add_fillers(scan, glyphs, line);
    return encoded;
  }

  // Any other font names brackets by their shape.
  Characters characters(text, order.with_drawn_brackets(text), options.fit);
  const auto substitute = [&](const Font& font, std::string_view name, auto code_for) {
    EncodedText encoded{characters.encode(code_for), own, true};
    encoded.state.font = &font;
    encoded.state.font_name = name;
    // Keeps the size of the letters: if an em of the old text is 10 and that of the new font is 1,
    // the size is 10.
    encoded.state.font_size = own.em() / font.em();
    return encoded;
  };
  // In each branch the name is taken only once the font has passed the refusal check, so a refused
  // text leaves no name behind.
  const support::Overloaded fall_back{
      [&](DenyFallback) -> Encoded { return fail(*own_refusal); },
      [&](InjectStandardFont) -> Encoded {
        const Font& font = standard_font();
        const auto code_for = [&](char32_t c) { return font.code_for(c); };
        if (const auto refusal = characters.refusal("Helvetica", code_for)) return fail(*refusal);
        return substitute(font, resource_name(page, show.container, Source()), code_for);
      },
      [&](const NamedFont& choice) -> Encoded {
        const std::string& name = choice.resource_name;
        // The name is looked up in the first container, the page, though the match may be in a
        // form. The call at the end finds a name that holds where the match is.
        const text_run::FontMap& fonts = scan.containers.front().fonts;
        if (!fonts.resource("Font", name)) {
          return fail(
              Diagnostic{"font_not_found", label(name) + " is not in the page's resources"});
        }
        const Font& font = fonts.font(name);
        const auto code_for = [&](char32_t c) {
          // A vertical font gives no codes at all, so it is refused at the first character that
          // has no chosen form.
          return font.is_vertical() ? nullptr : font.code_for(c);
        };
        letter_forms_->choose(characters.signs(), old_glyphs, font);
        if (const auto refusal = characters.refusal(label(name), code_for)) return fail(*refusal);
        return substitute(font, resource_name(page, show.container, name, font), code_for);
      },
      [&](const unicode_font::UnicodeFont& choice) -> Encoded {
        EmbeddedFont& font = embedded(choice);
        const auto has = [&](char32_t c) { return font.has(c); };
        letter_forms_->choose_shapes(characters.signs(), old_glyphs, has);
        if (const auto refusal = characters.refusal("the Unicode font", has)) return fail(*refusal);
        // Its codes bring their widths; in direction and em it is like the standard font.
        return substitute(standard_font(), resource_name(page, show.container, &font),
                          [&](char32_t c) { return &font.use(c); });
      }};
  return std::visit(fall_back, options.font_fallback);
}

pdf_manip::Result<> FontChoice::make_subsets() {
  for (EmbeddedFont& font : embedded_) {
    // A font whose texts were all refused has no characters in use and is passed over.
    if (font.is_used()) TRY(font.make_subset());
  }
  return {};
}

ObjectId FontChoice::add_to(Document& document, Source source) {
  const support::Overloaded add{
      [&](std::monostate) { return document.add_object(standard_.objects().at(standard_id_)); },
      [&](EmbeddedFont* font) { return std::move(*font).add_to(document); },
      [](ObjectId id) { return id; },
      [&](const Dictionary* font) { return document.add_object(direct_fonts_.at(font)); }};
  // Each source is added once, and later calls get the same id. The ids are not kept by document,
  // so one object of this class serves one document.
  const auto [id, is_new] = ids_.try_emplace(source);
  if (is_new) id->second = std::visit(add, source);
  return id->second;
}

}  // namespace pdf_manip::text_edit
