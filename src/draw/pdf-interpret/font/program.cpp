/*
 * Recognises a font program by its bytes and answers for its glyphs. identify() puts the program's
 * number and a horizontal stretch into a GlyphIdentifier, and an identifier with another program's
 * number yields an empty outline and counts as missing. Shapes come from the format's subclass
 * through outline_glyph(), and bounds() caches their unstretched boxes, by which presence() tells
 * blank glyphs from drawn ones.
 */
#include "draw/pdf-interpret/font/program.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "draw/pdf-interpret/font/format/cff.h"
#include "draw/pdf-interpret/font/format/open_type.h"
#include "draw/pdf-interpret/font/format/type1.h"
#include "fonts/font-data/glyph_names.h"

namespace pdf_interpret::font {
namespace {

bool has_segment(const geometry::Path& path) {
  return std::ranges::any_of(path.verbs(), [](geometry::Verb verb) {
    return verb != geometry::Verb::MoveTo && verb != geometry::Verb::Close;
  });
}

}  // namespace

uint64_t next_program_number() {
  static std::atomic<uint64_t> last = 0;
  return ++last;
}

std::unique_ptr<FontProgram> FontProgram::parse(support::Bytes data, uint32_t face_index) {
  if (auto face = sfnt::Face::parse(data, face_index)) {
    // Ends the search at once: a garbled sfnt is not tried as bare CFF or Type 1.
    if (face->is_garbled()) return nullptr;
    return std::make_unique<OpenTypeFontBlob>(*std::move(face));
  }
  if (auto table = pdf_font::font::cff::Table::parse(data)) {
    return std::make_unique<CffFontBlob>(*std::move(table));
  }
  if (auto table = pdf_font::font::type1::Table::parse(data)) {
    return std::make_unique<Type1FontBlob>(*std::move(table));
  }
  return nullptr;
}

std::unique_ptr<FontProgram> FontProgram::parse_installed(support::Bytes data,
                                                          uint32_t face_index) {
  auto program = parse(data, face_index);
  // Must happen before any identify() call, since identifiers made with the old number would no
  // longer match.
  if (program) program->number_ |= GlyphIdentifier::kInstalled;
  return program;
}

GlyphIdentifier FontProgram::identify(uint32_t glyph, std::optional<float> target_width,
                                      std::optional<float> width) const {
  const float stretch = target_width && width ? *target_width / *width : 1;
  // Stretched to a width of 0, which some files give to letters that they show, it would vanish.
  const bool is_visible = stretch > 0 && std::isnormal(stretch);
  return {number_, glyph, is_visible ? stretch : 1};
}

GlyphPresence FontProgram::presence(const GlyphIdentifier& glyph) const {
  // Type 1 finds .notdef by name, as it need not be glyph 0.
  const uint32_t notdef =
      format_ == Format::Type1 ? glyph_by_name(".notdef").value_or(kNoGlyph) : 0;
  if (glyph.program != number_ || glyph.id == kNoGlyph || glyph.id == notdef) {
    return GlyphPresence::Missing;
  }
  return bounds(glyph) == geometry::Rect() ? GlyphPresence::Blank : GlyphPresence::Drawn;
}

bool FontProgram::is_damaged(const GlyphIdentifier& glyph) const {
  return glyph.program == number_ && is_broken(glyph.id) && outline(glyph).empty();
}

geometry::Path FontProgram::outline(const GlyphIdentifier& glyph) const {
  if (glyph.program != number_ || glyph.id == kNoGlyph) return {};
  geometry::Path path = outline_glyph(glyph.id);
  if (!has_segment(path)) return {};
  if (glyph.stretch != 1) path.transform(geometry::Affine::scale(glyph.stretch, 1));
  return path;
}

geometry::Rect FontProgram::bounds(GlyphIdentifier glyph) const {
  // The program can outlive any number of documents, each with widths of its own.
  glyph.stretch = 1;
  // Held while the outline is made, so that threads asking for the same glyph do the work once.
  // The mutex is not recursive: outline_glyph() must not call bounds() or presence().
  const std::scoped_lock lock(bounds_mutex_);
  const auto known = bounds_.find(glyph);
  if (known != bounds_.end()) return known->second;
  return bounds_.emplace(glyph, outline(glyph).bounds()).first->second;
}

std::optional<uint32_t> FontProgram::glyph_by_any_name(std::string_view name) const {
  if (const auto glyph = glyph_by_name(name)) return glyph;
  return glyph_by_name(font_data::normalized_glyph_name(name));
}

}  // namespace pdf_interpret::font
