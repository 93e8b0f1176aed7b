#include "draw/pdf-interpret/font/resolver.h"

#include <array>

#include "base/support/file.h"
#include "base/support/log.h"
#include "base/support/once.h"
#include "draw/pdf-interpret/font/font_data.h"

namespace pdf_interpret::font {
namespace {

using font_data::StandardFont;

constexpr const char* kCjkFontPaths[] = {
    "/System/Library/Fonts/Supplemental/Arial Unicode.ttf",
    "/usr/share/fonts/noto-cjk/NotoSansCJK-Regular.ttc",
    "/usr/share/fonts/truetype/noto/NotoSansCJK-Regular.ttc",
    "/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc",
    "/usr/share/fonts/noto-cjk/NotoSansCJKsc-Regular.otf",
    "/usr/share/fonts/truetype/wqy/wqy-microhei.ttc",
    "/usr/share/fonts/truetype/wqy/wqy-zenhei.ttc",
    "/usr/share/fonts/truetype/arphic/uming.ttc",
    "/usr/share/fonts/google-noto-sans-cjk-fonts/NotoSansCJK-Regular.ttc",
    "/usr/share/fonts/google-noto-cjk/NotoSansCJK-Regular.ttc",
    "/usr/share/fonts/wqy-microhei-fonts/wqy-microhei.ttc",
    "/usr/share/fonts/wqy-microhei/wqy-microhei.ttc",
    "/usr/share/fonts/wqy-zenhei-fonts/wqy-zenhei.ttc",
    "/usr/share/fonts/wqy-zenhei/wqy-zenhei.ttc",
    "/usr/share/fonts/truetype/droid/DroidSansFallbackFull.ttf",
    "/usr/share/fonts/google-droid-sans-fonts/DroidSansFallbackFull.ttf",
    "/usr/share/fonts/google-droid/DroidSansFallback.ttf",
};

struct MappedFont {
  explicit MappedFont(support::MappedFile mapped) : file(std::move(mapped)) {}

  support::MappedFile file;
  FontData data{file.bytes()};
};

std::shared_ptr<const FontData> find_system_cjk_font() {
  for (const char* path : kCjkFontPaths) {
    auto file = support::MappedFile::open(path);
    if (!file) continue;
    LOG_DEBUG("CJK fallback font loaded from {}", path);
    const auto font = std::make_shared<MappedFont>(*std::move(file));
    return {font, &font->data};
  }
  LOG_WARN("no system CJK font found; non-embedded CJK fonts will render with a Latin fallback");
  return nullptr;
}

std::shared_ptr<const FontData> substitute(StandardFont font) {
  using Slot = support::Once<std::shared_ptr<const FontData>>;
  // Never destroyed, nor is the system's font: other threads may be drawing when the process exits.
  static const auto& files = *new std::array<Slot, font_data::kStandardFontCount>;
  return files[static_cast<size_t>(font)].get_or_init(
      [&] { return std::make_shared<FontData>(font_data::substitute_program(font)); });
}

}  // namespace

StandardFont FallbackFontQuery::closest_standard_font() const {
  const StandardFont proportional = is_serif ? StandardFont::TimesRoman : StandardFont::Helvetica;
  return with_style(is_fixed_pitch ? StandardFont::Courier : proportional, is_bold, is_italic);
}

std::shared_ptr<const FontData> default_font_resolver(const FontQuery& query) {
  if (const auto* standard = std::get_if<StandardFont>(&query)) return substitute(*standard);
  const auto& fallback = std::get<FallbackFontQuery>(query);
  if (fallback.character_collection && fallback.character_collection->family.ucs2_cmap()) {
    static const auto& SYSTEM_CJK_FONT = *new std::shared_ptr(find_system_cjk_font());
    if (SYSTEM_CJK_FONT) return SYSTEM_CJK_FONT;
  }
  return substitute(fallback.closest_standard_font());
}

}  // namespace pdf_interpret::font
