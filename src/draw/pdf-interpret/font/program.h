#pragma once

#include <cstdint>
#include <limits>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

#include "base/geometry/path.h"
#include "draw/pdf-interpret/font/font.h"
#include "fonts/pdf-font/font/cff/table.h"
#include "fonts/sfnt/face.h"

namespace pdf_interpret::font {

// Draws nothing, unlike glyph 0, which is the font's sign for a missing glyph.
inline constexpr uint32_t kNoGlyph = std::numeric_limits<uint32_t>::max();

// A new number for GlyphIdentifier::program. Never 0.
uint64_t next_program_number();

// A font program of any format, with lengths in thousandths of an em. It borrows its bytes. Safe to
// call from any thread.
class FontProgram {
 public:
  enum class Format : uint8_t { Cff, Type1, OpenType };

  // The bytes tell the format. Null if they are no usable program.
  static std::unique_ptr<FontProgram> parse(support::Bytes data, uint32_t face_index = 0);
  // The same for a font that no document embeds.
  static std::unique_ptr<FontProgram> parse_installed(support::Bytes data, uint32_t face_index);

  virtual ~FontProgram() = default;

  Format format() const { return format_; }

  // False for a TrueType font of which little more than the directory is sound.
  virtual bool has_outlines() const { return true; }

  // Stretched along x from `width` to `target_width`, if both are known and it still shows.
  GlyphIdentifier identify(uint32_t glyph, std::optional<float> target_width = {},
                           std::optional<float> width = {}) const;
  // Empty if the glyph is missing or cannot be drawn.
  geometry::Path outline(const GlyphIdentifier& glyph) const;
  // Those of the outline before it is stretched, which is made only once for all fonts that share
  // the program.
  geometry::Rect bounds(GlyphIdentifier glyph) const;
  // The sign for a missing glyph counts as missing.
  GlyphPresence presence(const GlyphIdentifier& glyph) const;
  // Whether nothing is drawn for the glyph because its own program is broken or lost.
  bool is_damaged(const GlyphIdentifier& glyph) const;

  virtual std::optional<float> advance(uint32_t glyph) const = 0;
  // What the glyph's name, or else the character map, says it stands for, in UTF-8.
  virtual std::optional<std::string> glyph_text(uint32_t glyph) const = 0;

  virtual std::optional<uint32_t> glyph_by_name(std::string_view name) const = 0;
  // The same, taking the space and the hyphen for their no-break and soft forms if need be.
  std::optional<uint32_t> glyph_by_any_name(std::string_view name) const;
  // What a TrueType program calls this glyph and no other. Others are asked for `built_in_name`.
  virtual std::optional<std::string_view> own_name(uint32_t /*glyph*/) const { return {}; }
  virtual std::optional<uint32_t> glyph_by_character(char32_t character) const = 0;
  // By the program's own encoding.
  virtual std::optional<std::string_view> built_in_name(uint8_t code) const = 0;

  // The bare CFF program, or the one within an OpenType font.
  virtual const pdf_font::font::cff::Table* cff() const { return nullptr; }
  // Of an OpenType or TrueType font.
  virtual const sfnt::Face* face() const { return nullptr; }

 protected:
  explicit FontProgram(Format format) : format_(format) {}

  virtual geometry::Path outline_glyph(uint32_t glyph) const = 0;
  // Whether drawing it ends with an error. For `kNoGlyph`, whether the font has lost glyphs.
  virtual bool is_broken(uint32_t /*glyph*/) const { return false; }

 private:
  Format format_;
  mutable std::mutex bounds_mutex_;
  mutable std::unordered_map<GlyphIdentifier, geometry::Rect> bounds_;
  uint64_t number_ = next_program_number();
};

}  // namespace pdf_interpret::font
