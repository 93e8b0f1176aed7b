/*
 * Finds a font on the system for Chinese, Japanese and Korean text and maps it into memory. get()
 * has find_font() try the paths in order, then remembers the font, or that there is none. A search
 * that a shortage left undecided is not remembered, so the next call repeats it.
 */
#include "draw/pdf-interpret/font/system_cjk_font.h"

#include <cerrno>

#include "base/support/file.h"
#include "base/support/log.h"

namespace pdf_interpret::font {
namespace {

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
  // It is initialized from `file`, which must therefore be declared first.
  FontData data{file.bytes()};
};

bool is_shortage(const support::IoError& error) {
  // These are the limits on open files of the process and of the system, and a lack of memory.
  return error.code == EMFILE || error.code == ENFILE || error.code == ENOMEM;
}

// Null if there is none, and nothing if a shortage left that open.
std::optional<std::shared_ptr<const FontData>> find_font(std::span<const char* const> paths) {
  bool is_certain = true;
  for (const char* path : paths) {
    auto file = support::MappedFile::open(path);
    if (!file) {
      // One shortage is enough to leave the search open, but a later path can still succeed.
      is_certain &= !is_shortage(file.error());
      continue;
    }
    LOG_DEBUG("CJK fallback font loaded from {}", path);
    const auto font = std::make_shared<MappedFont>(*std::move(file));
    // The pointer is to the data but owns the whole MappedFont, so the file stays mapped as long
    // as anyone holds the font.
    return std::shared_ptr<const FontData>(font, &font->data);
  }
  LOG_WARN("no system CJK font found; non-embedded CJK fonts will render with a Latin fallback");
  return is_certain ? std::optional(std::shared_ptr<const FontData>()) : std::nullopt;
}

}  // namespace

SystemCjkFont::SystemCjkFont() : SystemCjkFont(kCjkFontPaths) {}

std::shared_ptr<const FontData> SystemCjkFont::get() const {
  if (const auto* known = font_.get()) return *known;
  // The search runs outside get_or_init(), which would otherwise have to store an undecided result
  // too.
  const auto found = find_font(paths_);
  return found ? font_.get_or_init([&] { return *found; }) : nullptr;
}

}  // namespace pdf_interpret::font
