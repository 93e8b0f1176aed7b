#pragma once

#include <bit>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/geometry/path.h"
#include "base/support/bytes.h"
#include "fonts/font-data/standard_font.h"

namespace pdf_interpret::font {

class Type3;
class WarningLog;

// One character code of a string and its metrics, in thousandths of text space.
struct Character {
  uint32_t code = 0;
  uint32_t cid = 0;       // in a Type 0 font
  uint8_t length = 1;     // in bytes
  bool is_mapped = true;  // false if the font's CMap has no CID for the code
  bool has_width = true;  // false if the font knows none; `advance` is then 0
  // Along the writing direction: to the right, or upward (and so negative) in vertical writing.
  float advance = 0;
  // From the pen to the origin of the outline. Zero in horizontal writing.
  float origin_x = 0;
  float origin_y = 0;
};

// Glyphs with equal identifiers have the same shape, in whichever font, page or document. The
// numbers are never used again, so a cache may keep them after the font is gone.
struct GlyphIdentifier {
  uint64_t program = 0;
  uint32_t id = 0;
  float stretch = 1;  // a substitute is scaled along x to the width that the document expects

  // Whether the font is no document's own, but comes with the module or the system.
  bool is_installed() const { return (program & kInstalled) != 0; }
  static constexpr uint64_t kInstalled = uint64_t{1} << 63;

  friend bool operator==(const GlyphIdentifier&, const GlyphIdentifier&) = default;
};

// A subset may keep the places of the glyphs that it lacks, so Blank proves nothing of a letter.
enum class GlyphPresence : uint8_t { Missing, Blank, Drawn };

using OutlineFontMetrics = font_data::VerticalMetrics;

// What a TrueType, OpenType or CID-keyed CFF program and its descriptor say about the face.
struct OutlineFontData {
  std::optional<OutlineFontMetrics> metrics;
  std::optional<uint32_t> weight;
  bool is_italic = false;
  bool is_serif = false;
  bool is_monospace = false;
};

// What the font's dictionaries alone say about the face.
struct FontStyle {
  std::string postscript_name;  // without a subset tag; empty if there is none
  bool is_bold = false;         // by the name
  bool is_italic = false;       // by the name or the descriptor's flags

  friend bool operator==(const FontStyle&, const FontStyle&) = default;
};

// A font dictionary, ready to show text. Comes from `load_font`, and borrows from the document.
//
// Any thread may call it. The font program is decoded when something first needs it: shapes,
// `font_data` and `font_metrics` do, text and widths only where the dictionary lacks them.
class Font {
 public:
  Font(const Font&) = delete;
  Font& operator=(const Font&) = delete;
  virtual ~Font() = default;

  // The character at the start of `text`, which is not empty.
  virtual Character read_code(support::Bytes text) const = 0;

  // Its text in UTF-8, which may be several characters or none at all.
  virtual std::optional<std::string> char_code_to_unicode(const Character& character) const = 0;

  // Whether that is a sign which is drawn elsewhere in its syllable than it is read
  // (support/syllables.h). Only a font whose glyphs the document misnames says so.
  virtual bool is_drawn_apart(const Character&) const { return false; }
  // Whether it may be that of another glyph, so that nothing can be written with this one.
  virtual bool is_text_doubtful(const Character&) const { return false; }

  // False if that text is inferred from the glyph or guessed from the CID.
  virtual bool states_text(const Character&) const { return true; }

  // What other readers copy in place of that text, if the document does not state it or gives the
  // glyph the text of another. Empty if they copy nothing.
  virtual std::optional<std::string> misnomer(const Character&) const { return std::nullopt; }

  // Whether the document's font, rather than a stand-in for a damaged one, can show the character.
  virtual GlyphPresence presence(const Character& character) const = 0;
  // Whether it is a null byte that only takes room. Some producers write a text in two bytes per
  // letter although the font reads them one by one.
  bool is_filler(const Character& character) const {
    return character.code == 0 && character.length == 1 && character.advance != 0 &&
           !char_code_to_unicode(character) && presence(character) != GlyphPresence::Drawn;
  }
  // Whether some viewer finds the glyph by the text that /ToUnicode gives: the document has no
  // usable program for it, or a name that is in no list.
  virtual bool is_drawn_by_text(const Character&) const { return false; }
  virtual GlyphIdentifier identifier(const Character& character) const = 0;
  // In 1000 units per em. Empty in a Type 3 font and for a glyph that cannot be drawn.
  virtual geometry::Path outline_glyph(const Character& character) const = 0;
  // Whether that is empty because the glyph's own program is damaged.
  virtual bool is_damaged(const Character&) const { return false; }
  // The character in the font that would be used if the document embedded none, if that has it.
  virtual geometry::Path substitute_outline(const Character&) const { return {}; }

  bool is_vertical() const { return is_vertical_; }
  const FontStyle& style() const { return style_; }
  virtual std::optional<OutlineFontMetrics> font_metrics() const { return std::nullopt; }
  virtual std::optional<OutlineFontData> font_data() const { return std::nullopt; }

  // What one em of the font measures in text space. It is 1 except in some Type 3 fonts, such as
  // those that measure their glyphs in pixels, where it is an estimate.
  virtual double em_size() const { return 1; }
  // Whether the letters hang below the line in text space. Some Type 3 fonts are made for a text
  // matrix that turns them over.
  virtual bool is_upside_down() const { return false; }

  virtual const Type3* as_type3() const { return nullptr; }

  // What went wrong while the font was loaded, its late parts included.
  WarningLog& warnings() const { return *warnings_; }

  // Roughly what the font holds once it is in use.
  virtual size_t memory_size() const = 0;

 protected:
  explicit Font(std::shared_ptr<WarningLog> warnings) : warnings_(std::move(warnings)) {}

  FontStyle style_;
  bool is_vertical_ = false;

 private:
  std::shared_ptr<WarningLog> warnings_;
};

}  // namespace pdf_interpret::font

template <>
struct std::hash<pdf_interpret::font::GlyphIdentifier> {
  size_t operator()(const pdf_interpret::font::GlyphIdentifier& glyph) const noexcept {
    const uint64_t shape = uint64_t{std::bit_cast<uint32_t>(glyph.stretch)} << 32 | glyph.id;
    const uint64_t mixed = (glyph.program * 0x9E3779B97F4A7C15 ^ shape) * 0xD6E8FEB86659FD93;
    return mixed ^ mixed >> 32;
  }
};
