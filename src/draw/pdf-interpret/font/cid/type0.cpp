/*
 * Turns the bytes of a string in a composite font into CIDs, advances, glyphs, outlines and text.
 * create() settles whether there is an embedded file or at least a substitute; read_code() then
 * cuts one character off the string, and the other methods take that Character. Glyph numbers come
 * from map_code(), which works on the program that glyphs() loads at first use, either the
 * embedded one or the substitute's. Text comes from the corrected /ToUnicode map first, then from
 * the map of the character collection if no file is embedded, and last from the program. Costly
 * parts are made on demand and kept in the font.
 */
#include "draw/pdf-interpret/font/cid/type0.h"

#include <numeric>

#include "base/support/log.h"
#include "base/support/utf.h"

namespace pdf_interpret::font {
namespace {

namespace cmap = pdf_font::cmap;
using pdf_syntax::Dict;
using Format = FontProgram::Format;

constexpr char32_t kSoftHyphen = 0xAD;
// As many bytes as the uint32_t that gathers a code can hold.
constexpr size_t kMaxCodeLength = 4;
constexpr size_t kCidCount = 0x10000;

// The encoding's, unless that says nothing and the descendant names one whose CIDs have a meaning.
std::optional<cmap::CharacterCollection> choose_collection(const cmap::CMap& encoding,
                                                           const Dict& descendant) {
  // This may be empty or Identity. It is what the later exits return when the descendant has
  // nothing better.
  const auto& own = encoding.metadata().character_collection;
  if (own && own->family.kind != cmap::CidFamily::Identity) return own;
  const Dict info = descendant.get<Dict>("CIDSystemInfo").value_or(Dict());
  const auto registry = info.get<pdf_syntax::String>("Registry");
  const auto ordering = info.get<pdf_syntax::String>("Ordering");
  if (!registry || !ordering) return own;
  const auto family = cmap::CidFamily::from_registry_ordering(registry->view(), ordering->view());
  // Without a map from its CIDs to Unicode, the descendant's collection would add nothing.
  if (!family.ucs2_cmap()) return own;
  return cmap::CharacterCollection{family, info.get<int32_t>("Supplement").value_or(0)};
}

// The first key that yields a file wins; null means that nothing usable is embedded.
std::shared_ptr<const FontData> first_embedded_file(const Dict& descriptor, Cache& cache) {
  for (const std::string_view key : {"FontFile2", "FontFile3", "FontFile"}) {
    if (auto file = embedded_file(descriptor, key, cache)) return file;
  }
  return nullptr;
}

std::shared_ptr<const GlyphMap> read_cid_to_gid(support::Bytes data) {
  // Two bytes for each CID; an odd last byte is ignored. Entries past 65536 wrap around in the
  // loop, so entry 65536 overwrites entry 0 instead of running off the end.
  auto glyphs = std::make_shared<GlyphMap>(std::min(data.size() / 2, kCidCount));
  for (size_t i = 0; i < data.size() / 2; ++i) {
    (*glyphs)[i % kCidCount] = support::load_big_endian<uint16_t>(&data[2 * i]);
  }
  return glyphs;
}

// What the map does not reach stays itself.
std::shared_ptr<const GlyphMap> inverted(const GlyphMap& map) {
  auto inverse = std::make_shared<GlyphMap>(kCidCount);
  std::iota(inverse->begin(), inverse->end(), 0);
  // Where several entries name one value, the last wins: {0, 5, 5} gives 2 for 5, while 1 and 2
  // stay themselves.
  for (size_t i = 0; i < map.size(); ++i) (*inverse)[map[i]] = i;
  return inverse;
}

bool is_cid_keyed(const FontProgram& program) {
  return program.cff() && program.cff()->is_cid_keyed();
}

// Some producers use Unicode values as CIDs.
std::optional<std::string> identity_guess(char32_t c) {
  // Tab is the one control character let through: 0x41 becomes "A", but 0x0A and 0x85 give
  // nothing, and neither do surrogates.
  const bool is_control = (c < ' ' && c != '\t') || (c >= 0x7F && c <= 0x9F);
  if (is_control || !support::is_scalar_value(c)) return std::nullopt;
  return support::to_utf8(c);
}

}  // namespace

std::shared_ptr<const Font> Type0Font::create(const FontSource& source, Cache& cache) {
  auto encoding = source.read_cmap("Encoding");
  const auto descendants = source.dict.get<pdf_syntax::Array>("DescendantFonts");
  const auto descendant = descendants ? descendants->get<Dict>(0) : std::nullopt;
  if (!encoding || !descendant) return nullptr;
  FontDescription description(source.dict, *descendant);
  // The descriptor has to be read before the description is moved into the font.
  auto file = first_embedded_file(description.descriptor(), cache);
  auto font = std::make_shared<Type0Font>(source, std::move(encoding), *descendant,
                                          std::move(description), std::move(file));
  // The resolver is asked here only if there is no file. A file whose program cannot be used still
  // passes, and load_glyphs() looks for a substitute later.
  return font->file_ || font->substitute() ? font : nullptr;
}

// The encoding is moved into encoding_, so the initializers after it read the member, which must
// be declared before theirs. is_identity_ compares pointers: an embedded map with the same content
// does not count and takes the general path in read_cid().
Type0Font::Type0Font(const FontSource& source, cmap::SharedCMap encoding, const Dict& descendant,
                     FontDescription description, std::shared_ptr<const FontData> file)
    : Font(source.warnings),
      source_(source),
      encoding_(std::move(encoding)),
      is_identity_(encoding_ == cmap::CMap::identity_h() || encoding_ == cmap::CMap::identity_v()),
      descendant_(descendant),
      description_(std::move(description)),
      collection_(choose_collection(*encoding_, descendant)),
      metrics_(descendant, encoding_->metadata().writing_mode == cmap::WritingMode::Vertical),
      file_(std::move(file)) {
  // Set after metrics_ has been built, which is why that asks the encoding for the writing mode
  // itself.
  is_vertical_ = encoding_->metadata().writing_mode == cmap::WritingMode::Vertical;
  style_ = description_.style();
}

Character Type0Font::read_code(support::Bytes text) const {
  Character character = read_cid(text);
  if (is_vertical_) {
    const CidMetrics::Vertical vertical = metrics_.vertical(character.cid);
    character.advance = vertical.advance;
    // The metrics lead from the origin of the outline to the pen, and a character wants the way
    // back: a y of 880 puts the origin 880 below the pen.
    character.origin_x = -vertical.x;
    character.origin_y = -vertical.y;
  } else {
    character.advance = metrics_.width(character.cid);
  }
  return character;
}

Character Type0Font::read_cid(support::Bytes text) const {
  // The bytes 00 41 are code and CID 0x41 at once, without a lookup. A single byte left at the end
  // of a string goes through the loops below.
  if (is_identity_ && text.size() >= 2) {
    const auto code = support::load_big_endian<uint16_t>(text.data());
    return {.code = code, .cid = code, .length = 2};
  }
  const size_t longest = std::min(text.size(), kMaxCodeLength);
  uint32_t code = 0;
  // The shortest code that has a CID wins. The length goes into the lookup because the codes <41>
  // and <0041> are the same number.
  for (uint8_t length = 1; length <= longest; ++length) {
    code = code << 8 | text[length - 1];
    if (const auto cid = encoding_->lookup_cid_code(code, length)) return {code, *cid, length};
  }
  // A code without a CID still has its length, which keeps the rest of the string in step.
  for (uint8_t length = 1; length <= longest; ++length) {
    // By now the code holds the longest run of bytes, so its beginning is shifted down: of 81 40
    // 41 42, length 2 leaves 0x8140.
    const uint32_t start = code >> 8 * (longest - length);
    if (encoding_->in_codespace(start, length)) {
      return {.code = start, .length = length, .is_mapped = false};
    }
  }
  // Reached for empty text and for bytes outside the codespace; the length is then the default of
  // Character.
  return {.is_mapped = false};
}

const Type0Font::Glyphs& Type0Font::glyphs() const {
  return glyphs_.get_or_init([&] { return load_glyphs(); });
}

// A null program in the result means that neither the file nor a substitute has one, and callers
// must check for it.
Type0Font::Glyphs Type0Font::load_glyphs() const {
  Glyphs glyphs{.program = file_ ? file_->program() : nullptr};
  if (glyphs.program == nullptr) {
    if (!substitute()) return {};
    glyphs = {.program = substitute()->program(), .is_substitute = true};
    if (glyphs.program == nullptr) return {};
    // Glyphs of a substitute are found by character, which gives the forms for horizontal lines,
    // so vertical text needs the replacements from GSUB.
    if (const sfnt::Face* face = glyphs.program->face(); face && is_vertical_) {
      glyphs.vertical_forms = sfnt::VerticalForms(face->table("GSUB"));
    }
  }
  const Format format = glyphs.program->format();
  // A name such as Identity is no stream and leaves the map null. For Type1, map_code() returns
  // the CID before it would look at a map.
  if (const auto stream = descendant_.get<pdf_syntax::Stream>("CIDToGIDMap");
      stream && format != Format::Type1) {
    glyphs.cid_to_gid = glyphs.stored_map =
        source_.maps->glyph_maps.get(*stream, warnings().recorder(), read_cid_to_gid);
  }
  // Here the map is applied the other way round: if entry 3 holds 7, CID 7 is drawn by glyph 3.
  // stored_map still refers to the map as it was read.
  if (glyphs.cid_to_gid && format == Format::Cff && is_cid_keyed(*glyphs.program)) {
    glyphs.cid_to_gid = inverted(*glyphs.cid_to_gid);
  }
  return glyphs;
}

const std::shared_ptr<const FontData>& Type0Font::substitute() const {
  return substitute_.get_or_init([&] { return source_.font_resolver(substitute_query()); });
}

FontQuery Type0Font::substitute_query() const {
  // A name such as "SourceHanSans" must not put a Latin font in the place of a CJK one.
  const bool is_cjk = collection_ && collection_->family.ucs2_cmap();
  const auto match = description_.select_standard_font();
  // For a CJK collection, a match counts only if it is marked as standard; otherwise the fallback
  // query, which carries the collection, has to find a font.
  if (match && (match->is_standard || !is_cjk)) return match->font;

  FallbackFontQuery query = description_.fallback_query();
  query.character_collection = collection_;
  LOG_WARN("unable to load CID font {} ({}), attempting fallback",
           query.post_script_name.value_or("(no name)"),
           source_.dict.obj_id() ? std::to_string(source_.dict.obj_id()->obj_number) : "direct");
  warnings().record({InterpreterWarning::UnsupportedFont});
  return query;
}

// The font has a program.
uint32_t Type0Font::map_code(const Character& character) const {
  // The names are bound by position and must follow the order of the fields in Glyphs.
  const auto& [program, is_substitute, cid_to_gid, stored_map, vertical_forms] = glyphs();
  if (is_substitute) {
    auto c = to_unicode().character_to_draw(character);
    // The map need not list every code that is shown.
    if (!c) c = collection_map().character_to_draw(character);
    if (c) {
      // A soft hyphen that is shown looks like any other, but most fonts have no glyph for it.
      const auto glyph = program->glyph_by_character(*c == kSoftHyphen ? U'-' : *c);
      return glyph ? vertical_forms.form_of(*glyph) : kNoGlyph;
    }
    // Without a character, the CID itself can still serve as a glyph number, but not if it is
    // unmapped or 0, or if the substitute has CIDs of its own.
    if (!character.is_mapped || character.cid == 0 || is_cid_keyed(*program)) return kNoGlyph;
  }
  // Glyph 0 is the program's own sign for a missing glyph, whereas kNoGlyph above stands for no
  // glyph at all.
  if (!character.is_mapped) return 0;
  if (program->format() == Format::Type1) return character.cid;
  // The maps have 16-bit indices, so CID 0x10041 is looked up as 0x0041. CIDs past the end of a
  // short map get glyph 0.
  const uint16_t cid = character.cid % kCidCount;
  if (cid_to_gid) return cid < cid_to_gid->size() ? (*cid_to_gid)[cid] : 0;
  return is_cid_keyed(*program) ? program->cff()->glyph_index_by_cid(cid).value_or(0) : cid;
}

std::optional<char32_t> Type0Font::UnicodeMap::character_to_draw(const Character& character) const {
  const auto found = key(character);
  if (!found) return std::nullopt;
  if (const auto text = cmap->lookup_bf_string(*found)) {
    std::string_view characters = text->text();
    // Just the first character of a longer text is drawn. An empty text gives U+0000 and not
    // nothing, so that map_code() neither asks the collection's map nor takes the CID for a glyph.
    return characters.empty() ? U'\0' : support::pop_code_point(characters);
  }
  // A ToUnicode entry may name an encoding, usually Identity-H, whose CIDs are the characters.
  for (size_t length = 1; length <= kMaxCodeLength; ++length) {
    // The key is a bare number without its length, so each length is tried in turn. A CID that is
    // no character, such as 0xD800, ends the search with nothing.
    if (const auto c = cmap->lookup_cid_code(*found, length)) {
      return support::is_scalar_value(*c) ? std::optional<char32_t>(*c) : std::nullopt;
    }
  }
  return std::nullopt;
}

GlyphPresence Type0Font::presence(const Character& character) const {
  if (!character.is_mapped || character.cid == 0) return GlyphPresence::Missing;
  // The glyphs are the viewer's to supply, whichever fonts this system has.
  if (!file_) return GlyphPresence::Drawn;
  // A file was meant to supply the glyph, so one from a substitute does not count as present.
  if (glyphs().program == nullptr || glyphs().is_substitute) return GlyphPresence::Missing;
  return glyphs().program->presence(identifier(character));
}

// True if the embedded program cannot supply the outline. The null check has to come first, as the
// later terms use the program.
bool Type0Font::is_drawn_by_text(const Character& character) const {
  const Glyphs& own = glyphs();
  return own.program == nullptr || own.is_substitute || !own.program->has_outlines() ||
         is_damaged(character);
}

GlyphIdentifier Type0Font::identifier(const Character& character) const {
  const FontProgram* program = glyphs().program;
  if (program == nullptr) return {};
  const uint32_t glyph = map_code(character);
  if (!glyphs().is_substitute) return program->identify(glyph);
  // For a substitute, the width that the document states goes along with the program's own
  // advance. It is empty if the CID has just the default width.
  return program->identify(glyph, metrics_.own_width(character.cid), program->advance(glyph));
}

geometry::Path Type0Font::outline_glyph(const Character& character) const {
  const FontProgram* program = glyphs().program;
  return program ? program->outline(identifier(character)) : geometry::Path();
}

bool Type0Font::is_damaged(const Character& character) const {
  const FontProgram* program = glyphs().program;
  return program && program->is_damaged(identifier(character));
}

geometry::Path Type0Font::substitute_outline(const Character& character) const {
  // Without a text, its CID would be taken for a glyph of the substitute.
  if (!states_text(character)) return {};
  // A second font with the same dictionaries but a null file, so that its load_glyphs() goes
  // straight to the substitute. Encoding and description are copied, since this font goes on using
  // its own.
  const auto& font = without_file_.get_or_init([&] {
    return std::make_unique<Type0Font>(source_, encoding_, descendant_, description_, nullptr);
  });
  return font->outline_glyph(character);
}

std::optional<uint32_t> Type0Font::UnicodeMap::key(const Character& character) const {
  // A map keyed by CID has no answer for an unmapped code, but /ToUnicode, keyed by code, can have
  // one. For code 0x8140 with CID 633, the former is asked for 633 and the latter for 0x8140.
  if (!cmap || (is_keyed_by_cid && !character.is_mapped)) return std::nullopt;
  return is_keyed_by_cid ? character.cid : character.code;
}

const Type0Font::UnicodeMap& Type0Font::to_unicode() const {
  return to_unicode_.get_or_init([&]() -> UnicodeMap {
    // The flag tells key() what to look up: false for codes, true for CIDs as in collection_map().
    if (auto own = source_.read_cmap("ToUnicode")) return {std::move(own), false};
    return collection_map();
  });
}

const Type0Font::UnicodeMap& Type0Font::collection_map() const {
  return collection_map_.get_or_init([&]() -> UnicodeMap {
    const auto name = collection_ ? collection_->family.ucs2_cmap() : std::nullopt;
    // The map is null if the collection is unknown or has no such map; key() then returns nothing,
    // which spares callers the check.
    return {name ? cmap::load(*name, source_.cmap_resolver) : nullptr, true};
  });
}

const MisnamedGlyphs& Type0Font::misnamed_glyphs() const {
  return *misnamed_glyphs_.get_or_init([&] {
    const UnicodeMap& map = to_unicode();
    const bool are_codes_glyphs =
        is_identity_ && !descendant_.get<pdf_syntax::Stream>("CIDToGIDMap");
    // MisnamedGlyphs takes codes for glyph numbers, which holds just for an identity encoding
    // without a /CIDToGIDMap stream. In the other cases an empty object answers null to any code.
    if (!map.cmap || map.is_keyed_by_cid || !file_ || !are_codes_glyphs) {
      return std::make_shared<const MisnamedGlyphs>();
    }
    // The fonts that hold a result hold these two as well, so that no other can take their places.
    const CacheKey key = support::hash_values(reinterpret_cast<uintptr_t>(map.cmap.get()),
                                              reinterpret_cast<uintptr_t>(file_.get()));
    // The cache is reached through the source, so fonts with the same map and file share one
    // comparison.
    return source_.maps->misnamed_glyphs.get(key, [&] {
      return std::make_shared<const MisnamedGlyphs>(*map.cmap, [&]() -> const FontProgram* {
        const FontProgram* program = file_->program();
        // Null makes the constructor leave the map uncorrected. Its comparison calls face()
        // without a check, so a program without one must not get there.
        return program && program->face() && !program->cff() ? program : nullptr;
      });
    });
  });
}

std::optional<std::string> Type0Font::char_code_to_unicode(const Character& character) const {
  const UnicodeMap& map = to_unicode();
  if (const auto key = map.key(character)) {
    if (const GlyphText* glyph = misnamed_glyphs().text_of(*key)) return glyph->text;
    if (const auto text = map.cmap->lookup_bf_string(*key)) return text->text();
    // An empty text is a statement too: it ends the search, and the font program is not asked to
    // fill it.
    if (map.cmap->has_empty_text(*key)) return std::nullopt;
  }
  // Which fonts this system has must not decide what a text says.
  if (const auto key = file_ ? std::nullopt : collection_map().key(character)) {
    if (const auto text = collection_map().cmap->lookup_bf_string(*key)) return text->text();
  }
  return unicode_from_font_program(character);
}

bool Type0Font::is_drawn_apart(const Character& character) const {
  // The code serves as key directly, because corrections exist only for maps that are keyed by
  // code.
  const GlyphText* glyph = misnamed_glyphs().text_of(character.code);
  return glyph != nullptr && glyph->is_drawn_apart;
}

bool Type0Font::is_text_doubtful(const Character& character) const {
  const GlyphText* glyph = misnamed_glyphs().text_of(character.code);
  return glyph != nullptr && glyph->is_doubtful;
}

bool Type0Font::states_text(const Character& character) const {
  const UnicodeMap& map = to_unicode();
  const auto key = map.key(character);
  return key && (map.cmap->lookup_bf_string(*key) || map.cmap->has_empty_text(*key));
}

std::optional<std::string> Type0Font::misnomer(const Character& character) const {
  const auto key = to_unicode().key(character);
  if (!key || !misnamed_glyphs().text_of(*key)) return std::nullopt;
  // Needs no check: a correction is made just for codes whose text this same map returned.
  return to_unicode().cmap->lookup_bf_string(*key)->text();
}

std::optional<std::string> Type0Font::unicode_from_font_program(const Character& character) const {
  const FontProgram* program = glyphs().program;
  // Having no program and having no glyph are treated alike below, and glyph 0 says nothing about
  // the character either.
  const uint32_t glyph = program ? map_code(character) : kNoGlyph;
  if (glyph != 0 && glyph != kNoGlyph) {
    auto text = program->glyph_text(glyph);
    // A glyph's name has the last word, even if it means nothing.
    if (text || !(program->face() || is_cid_keyed(*program))) return text;
  }
  // CIDs are taken for Unicode values only where the collection is Identity; in others they have a
  // meaning of their own.
  if (!collection_ || collection_->family.kind != cmap::CidFamily::Identity) return std::nullopt;
  return identity_guess(character.is_mapped ? character.cid : character.code);
}

std::optional<OutlineFontMetrics> Type0Font::font_metrics() const {
  const FontProgram* program = glyphs().program;
  return program ? metrics_of(*program) : std::nullopt;
}

std::optional<OutlineFontData> Type0Font::font_data() const {
  const FontProgram* program = glyphs().program;
  return program ? description_.outline_font_data(*program) : std::nullopt;
}

size_t Type0Font::memory_size() const {
  constexpr size_t kAllowanceForMaps = 64 << 10;
  // An encoding given by name is not charged to this font, one that comes with the document is.
  // The fixed 64 KiB stand in for maps that are loaded later, when this size may have been taken
  // already.
  const size_t encoding_size =
      source_.dict.get<pdf_syntax::Name>("Encoding") ? 0 : encoding_->memory_size();
  return kAllowanceForMaps + encoding_size + metrics_.memory_size() +
         (file_ ? file_->memory_size() : 0);
}

}  // namespace pdf_interpret::font
