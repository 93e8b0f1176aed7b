#pragma once

#include <optional>
#include <string>

#include "draw/pdf-interpret/font/font.h"
#include "draw/pdf-interpret/font/resolver.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_interpret::font {

class FontProgram;

// The /Flags of a font descriptor (ISO 32000-1, 9.8.2).
enum class FontFlag : uint32_t {
  FixedPitch = 1 << 0,
  Serif = 1 << 1,
  Symbolic = 1 << 2,
  Nonsymbolic = 1 << 5,
  Italic = 1 << 6,
  SmallCap = 1 << 17,
};

struct StandardMatch {
  font_data::StandardFont font;
  // Whether the document means this very font, and not another face that it can stand in for.
  bool is_standard;
};

// What a font's name and descriptor say about its face.
class FontDescription {
 public:
  // The descriptor of a Type 0 font is that of its descendant, so it may lie in another dictionary.
  FontDescription(const pdf_syntax::Dict& font, const pdf_syntax::Dict& owner_of_descriptor);

  // Empty if there is none.
  const pdf_syntax::Dict& descriptor() const { return descriptor_; }
  bool has(FontFlag flag) const { return (flags_ & static_cast<uint32_t>(flag)) != 0; }

  // By the exact name, or else by the keywords in it and in the family's.
  std::optional<StandardMatch> select_standard_font() const;
  FallbackFontQuery fallback_query() const;

  FontStyle style() const;
  // Nothing for a Type 1 program.
  std::optional<OutlineFontData> outline_font_data(const FontProgram& program) const;

 private:
  std::optional<std::string> base_font_;  // without a subset tag
  pdf_syntax::Dict descriptor_;
  uint32_t flags_;
};

FontStyle style_by_name(std::string_view postscript_name);

// Only an OpenType or TrueType program has them.
std::optional<OutlineFontMetrics> metrics_of(const FontProgram& program);

}  // namespace pdf_interpret::font
