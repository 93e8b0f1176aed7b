// Where the program of a font comes from when the document does not embed one.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <variant>

#include "fonts/font-data/standard_font.h"
#include "fonts/pdf-font/cmap/cmap.h"

namespace pdf_interpret::font {

class FontData;

enum class FontStretch : uint8_t {
  Normal,
  UltraCondensed,
  ExtraCondensed,
  Condensed,
  SemiCondensed,
  SemiExpanded,
  Expanded,
  ExtraExpanded,
  UltraExpanded,
};

// What the document says of a font that is none of the standard ones. Names have no subset tag.
struct FallbackFontQuery {
  std::optional<std::string> post_script_name;
  std::optional<std::string> font_name;
  std::optional<std::string> font_family;
  std::optional<pdf_font::cmap::CharacterCollection> character_collection;
  uint32_t weight = 400;
  bool is_fixed_pitch = false;
  bool is_serif = false;
  bool is_italic = false;
  bool is_bold = false;
  bool is_small_cap = false;
  FontStretch stretch = FontStretch::Normal;

  // The Latin standard font that is closest by the flags.
  font_data::StandardFont closest_standard_font() const;
};

using FontQuery = std::variant<font_data::StandardFont, FallbackFontQuery>;

// Answers with a font file (font_data.h) or null, and may be called from any thread. A file is
// parsed once, so a resolver should keep those that it hands out.
using FontResolver = std::function<std::shared_ptr<const FontData>(const FontQuery&)>;

// The built-in substitutes, and for Chinese, Japanese and Korean a font of the system if it has
// one.
std::shared_ptr<const FontData> default_font_resolver(const FontQuery& query);

}  // namespace pdf_interpret::font
