/*
 * Turns a page into characters with places, and refuses it on finding damage that could hide or
 * garble text. scan_page gives the page's content and then a layer for each annotation with a
 * shown appearance, while scan_stream reads one stream apart. Both send their scans through
 * checked(), which limits the work and looks for damaged streams and resources. characters() then
 * makes text of such a scan. Fonts, complete streams and the work of each page are remembered
 * between calls, so scans and the characters made from them belong to one extractor.
 */
#include "edit/pdf-extract/text.h"

#include <algorithm>

#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"

namespace tavorine_extract::text {
namespace {

using pdf_manip::Object;
using pdf_manip::text_run::Font;
using pdf_manip::text_run::FontCache;
using pdf_manip::text_run::FontMap;
using pdf_manip::text_run::Glyph;
using pdf_manip::text_run::Reader;

// In the units of Scan::work. What a page merely names is not held at once, and can be the forms
// of a whole book.
constexpr size_t kMaxShownWork = 12'000'000;
constexpr size_t kMaxNamedWork = 100'000'000;

constexpr char32_t kHamzaAbove = 0x654;

// Some producers put the map of a composite font into its descendant.
std::optional<Object> map_of_descendant(const Lookup& font) {
  // The font's own map wins, and then there is nothing to override.
  if (font["ToUnicode"].stream()) return std::nullopt;
  for (const Lookup& descendant : font["DescendantFonts"].elements()) {
    if (const auto* map = descendant["ToUnicode"].stream()) return *map;
  }
  return std::nullopt;
}

// Helvetica stands in for a font that cannot be loaded, and would misread these.
bool is_unreadable(const Font& font) {
  return !font.is_usable() && (font.dict()["ToUnicode"] || font.dict()["DescendantFonts"]);
}

// The cell of the letter at `index` among the `count` that a glyph stands for.
geometry::Rect letter_cell(const Scan& scan, const Glyph& glyph, size_t index, size_t count) {
  // Divides the width evenly. Of a glyph 500 units wide that stands for two letters, each gets
  // 250, and the second starts one share after the pen.
  if (count == 1) return scan.cell(glyph);
  pdf_manip::text_run::Code share = {.width = glyph.code->width / count};
  const double offset = scan.show_of(glyph).state.width(share) * index;
  return scan.cell({&share, glyph.show, glyph.pen + offset});
}

// Whether a hamza is none of the letter before it. TeX draws lines from the left, and there the
// hamza of a final "هٔ" comes right after the first letter of the next word.
bool stands_apart(const Scan& scan, const Glyph& hamza, const Glyph& letter) {
  constexpr double kWidestGap = 0.15;  // in em, besides letter spacing
  // Measuring in the letter's own space keeps rotation and scale out of the gap. A matrix without
  // an inverse has no such space, and the hamza is then not held to be apart.
  const auto to_letter = scan.matrix_at(letter).inverse();
  if (!to_letter) return false;
  const pdf_manip::text_run::TextState& state = scan.show_of(letter).state;
  // At size 10, a hamza at 7.6 after a letter that advances by 6 leaves 1.6, or 0.16 em, and
  // stands apart. One drawn back over its letter has a negative gap and never does.
  const double gap = (*to_letter * scan.matrix_at(hamza)).e - state.advance(*letter.code);
  return gap / (state.em() * state.scaling()) > kWidestGap;
}

}  // namespace

Result<Page> Page::numbered(std::span<const ObjectId> ids, uint64_t number) {
  // Zero must be refused here, since number - 1 would wrap round.
  if (number == 0 || number > ids.size()) {
    return fail(ExtractError::page_out_of_range(number, ids.size()));
  }
  return Page{ids[number - 1], static_cast<uint32_t>(number)};
}

// The callback given to the font cache holds `this`, so an extractor has to stay at one address.
Extractor::Extractor(const Document& document, std::shared_ptr<const pdf_manip::PageTree> pages,
                     FontCache::ToUnicodeOverride to_unicode)
    : document_(document),
      scanner_(std::make_shared<FontCache>(
          document, std::move(pages),
          [this, to_unicode = std::move(to_unicode)](const Lookup& font) {
            auto map = to_unicode ? to_unicode(font) : std::nullopt;
            // Null is noted as a loss and still passed on, so the descendant's map is not tried in
            // its place.
            if (map && map->is<pdf_manip::Null>()) fonts_with_lost_map_.insert(font.dict());
            return map ? map : map_of_descendant(font);
          })),
      lost_resources_(document) {}

Result<std::vector<Layer>> Extractor::scan_page(const Page& page) {
  if (document_.is_encrypted()) {
    return fail(ExtractError::unreadable(page.number, "the document is encrypted"));
  }
  const auto is_array = [](const Lookup& element) { return element.array() != nullptr; };
  if (std::ranges::any_of(document_.lookup(page.id)["Contents"].elements(), is_array)) {
    return fail(ExtractError::unreadable(page.number, "/Contents holds a nested array"));
  }
  // A new scan of the page starts its count afresh. Its layers and later calls of scan_stream add
  // to it.
  work_by_page_[page.number] = 0;
  std::vector<Layer> layers(1);
  TRY_ASSIGN(layers[0].scan, checked(page, scanner_.scan_page(page.id), kMaxShownWork));

  const Lookup dict = document_.lookup(page.id);
  const Lookup annotations = dict["Annots"];
  const auto is_gone = [&](const Object& element) { return is_lost(document_, &element); };
  // What the page has lost of a field, the form may still hold.
  if (is_lost(document_, dict.dict()->find("Annots")) ||
      (annotations.array() && std::ranges::any_of(*annotations.array(), is_gone))) {
    return fail(ExtractError::unreadable(page.number, "one of its annotations is damaged"));
  }
  for (size_t i = 0; i < annotations.size(); ++i) {
    const auto shown = pdf_manip::shown_appearance(annotations.at(i));
    // No layer is made here, so an annotation is identified by Layer::annotation and not by the
    // position of its layer.
    if (!shown) continue;
    auto scan = scanner_.scan_form(shown->stream, scanner_.fonts_of(page.id), shown->placement);
    layers.push_back({i, {}});
    TRY_ASSIGN(layers.back().scan, checked(page, std::move(scan), kMaxShownWork));
  }
  return layers;
}

Result<Scan> Extractor::scan_stream(const Page& page, ObjectId stream,
                                    std::optional<ObjectId> owner,
                                    const geometry::Affine& placement) {
  FontMap outer = scanner_.fonts_of(page.id);
  if (owner) outer = FontMap::from_xobject_stream(document_, *owner, std::move(outer));
  return checked(page, scanner_.scan_form(stream, outer, placement), kMaxNamedWork);
}

Result<Scan> Extractor::checked(const Page& page, pdf_manip::Result<Scan> scan, size_t work_limit) {
  const auto unreadable = [&](std::string_view reason) {
    return fail(ExtractError::unreadable(page.number, reason));
  };
  if (!scan) return unreadable(scan.error().message());
  size_t& work = work_by_page_[page.number];
  // The limit applies to the page's total so far. After 10 million units, another layer may take 2
  // million, but a stream that is merely named 90 million.
  work += scan->work;
  if (work > work_limit) return unreadable("too many glyphs or operations");

  // A page's operators are in its /Contents streams and not in the page object, so these are
  // checked along with the containers.
  std::vector<ObjectId> streams = document_.get_page_contents(scan->containers[0].id);
  for (const auto& container : scan->containers) {
    if (lost_resources_.are_named_by(document_.lookup(container.id)))
      return unreadable("one of its resources is damaged");
    streams.push_back(container.id);
  }
  for (const ObjectId id : streams) {
    if (is_lost(document_, id)) return unreadable("a content stream is damaged");
    const auto* stream = complete_streams_.contains(id) ? nullptr : document_.lookup(id).stream();
    // Passes over streams already found complete, and containers such as pages that are no
    // streams.
    if (!stream) continue;
    if (const auto whole = stream->check_complete(); !whole) {
      return unreadable(whole.error().message());
    }
    complete_streams_.insert(id);
  }
  return *std::move(scan);
}

// Whether the map is lost is settled when a font is first asked for. The scan has loaded the font
// by then, and loading is when the callback notes the loss.
FontInfo& Extractor::info_of(const Font& font) {
  return fonts_.try_emplace(&font, font.dict(), fonts_with_lost_map_.contains(font.dict().dict()))
      .first->second;
}

// Goes through the scan in pieces. Actual text and pieces of several glyphs give all their letters
// one common box, while a single glyph is divided among its letters. Either way add() may merge a
// letter into the one before it.
Result<std::vector<PositionedChar>> Extractor::characters(const Page& page, const Scan& scan,
                                                          TextSource source) {
  std::vector<PositionedChar> characters;
  characters.reserve(scan.glyphs.size());
  // Carried over glyphs that have no text.
  Separation separation = Separation::None;
  const Font* font = nullptr;
  FontInfo* info = nullptr;
  std::u32string misnomer;
  Reader reader(scan, source);
  for (pdf_manip::text_run::Piece piece; reader.next(piece);) {
    const uint32_t first = piece.first_glyph;
    const Glyph& glyph = scan.glyphs[first];
    // Keeps the strongest separation until a character takes it: a glyph without text after a line
    // break leaves NewLine to the next letter. This needs the enumerators in order of strength.
    separation = std::max(separation, piece.separation);
    // The character before a new line turns into a soft hyphen only if its font states U+00AD for
    // it. A plain "-" stays.
    if (separation == Separation::NewLine && !characters.empty() && characters.back().ch == U'-') {
      const Glyph& hyphen = scan.glyphs[characters.back().glyph];
      // From a line's end, a word or a number may go on without it.
      if (scan.show_of(hyphen).state.font->stated_text(*hyphen.code) == "\u00AD") {
        characters.back().ch = support::kSoftHyphen;
      }
    }
    // Appends a character, or composes it with the previous one if nothing separates them: an alef
    // and a hamza above become U+0623, with a box around both.
    const auto add = [&](char32_t c, const geometry::Rect& box) {
      if (separation == Separation::None && !characters.empty()) {
        PositionedChar& letter = characters.back();
        const auto both = support::compose(letter.ch, c);
        // The last glyph of the letter so far, which differs from its first once a mark has been
        // merged into it.
        const Glyph& last = scan.glyphs[letter.glyph + letter.further_glyphs];
        if (both && (c != kHamzaAbove || !stands_apart(scan, glyph, last))) {
          letter.ch = *both;
          letter.box = letter.box.unite(box);
          // Counted from the letter's first glyph: a letter at glyph 4 with a mark at glyph 5 has
          // one further glyph.
          letter.further_glyphs = piece.last_glyph - letter.glyph;
          return;
        }
      }
      // Taking the separation also resets it, so that only the first letter of a piece starts a
      // new word or line.
      characters.push_back({box, page.number, c, first, piece.last_glyph - first,
                            std::exchange(separation, Separation::None)});
    };
    if (piece.is_actual_text || piece.last_glyph != first) {
      geometry::Rect box = scan.cell(glyph);
      for (uint32_t i = first; i <= piece.last_glyph; ++i) {
        box = box.unite(scan.cell(scan.glyphs[i]));
      }
      for (const char32_t c : support::to_utf32(piece.text)) add(c, box);
      continue;
    }

    if (const Font* next_font = scan.show_of(glyph).state.font; next_font != font) {
      font = next_font;
      if (is_unreadable(*font)) {
        return fail(ExtractError::unreadable(page.number, "one of its fonts is damaged"));
      }
      info = &info_of(*font);
    }
    // Tested before any misnomer is considered, so a lost map is an error for either source.
    const auto& own_letters = info->characters(*glyph.code);
    if (!own_letters) {
      return fail(ExtractError::unreadable(
          page.number, "an earlier redaction removed the /ToUnicode map of one of its fonts"));
    }
    const bool is_misnamed = source == TextSource::Misnomers && glyph.code->misnomer;
    // `letters` only refers to its text, which therefore has to be in the cache or in the variable
    // outside the loop, not in a temporary.
    const std::u32string& letters =
        is_misnamed ? misnomer = support::to_utf32(*glyph.code->misnomer) : *own_letters;
    const auto blanks = std::find_if_not(letters.rbegin(), letters.rend(), support::is_whitespace);
    // The length without trailing blanks. For "a" and two spaces it is 1, which marks the "a"; for
    // blanks alone it is 0, which marks nothing.
    const size_t end = letters.rend() - blanks;
    for (size_t k = 0; k < letters.size(); ++k) {
      add(letters[k], letter_cell(scan, glyph, k, letters.size()));
      characters.back().is_before_blanks = k + 1 == end && end < letters.size();
    }
  }
  return characters;
}

// Joins the layers in painting order and stops at the first that fails. A character's glyph index
// still counts within the scan of its own layer, so in the joined list it does not identify a
// glyph by itself.
Result<std::vector<PositionedChar>> extract_positioned_chars(const Document& document,
                                                             uint32_t page_number) {
  TRY_ASSIGN(const Page page, Page::numbered(document.page_ids(), page_number));
  Extractor extractor(document, std::make_shared<const pdf_manip::PageTree>(document));
  TRY_ASSIGN(const auto layers, extractor.scan_page(page));
  std::vector<PositionedChar> all;
  for (const Layer& layer : layers) {
    TRY_ASSIGN(const auto characters, extractor.characters(page, layer.scan));
    all.insert(all.end(), characters.begin(), characters.end());
  }
  return all;
}

}  // namespace tavorine_extract::text
