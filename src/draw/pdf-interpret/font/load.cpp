/*
 * Turns a font dictionary into a font object, choosing the class by /Subtype. load_font runs that
 * choice inside the cache's lookup, so a dictionary already kept there is not read again. Warnings
 * take two ways: a font carries its own and sends them at each call, while those of a failed load
 * go to the sink that the cache hands in.
 */
#include "draw/pdf-interpret/font/load.h"

#include "base/support/log.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "draw/pdf-interpret/cache.h"
#include "draw/pdf-interpret/font/cid/type0.h"
#include "draw/pdf-interpret/font/simple/true_type.h"
#include "draw/pdf-interpret/font/simple/type1.h"
#include "draw/pdf-interpret/font/simple/type3.h"
#include "draw/pdf-interpret/settings.h"

namespace pdf_interpret::font {
namespace {

std::shared_ptr<const Font> create_font(const FontSource& source, Cache& cache) {
  const auto subtype = source.dict.get<pdf_syntax::Name>("Subtype");
  if (!subtype) return nullptr;
  const std::string_view type = subtype->view();
  if (type == "Type1" || type == "MMType1") return Type1Font::create(source, cache);
  // Both names lead to one class, whatever the format of the embedded file.
  if (type == "TrueType" || type == "OpenType") return TrueTypeFont::create(source, cache);
  if (type == "Type0") return Type0Font::create(source, cache);
  if (type == "Type3") return Type3::create(source);
  // A name in a PDF is a string of bytes, so it is logged only if it is valid UTF-8.
  LOG_WARN("unimplemented font type {}",
           support::debug_quoted(support::is_valid_utf8(type) ? type : "unknown type"));
  return nullptr;
}

}  // namespace

std::shared_ptr<const Font> load_font(const pdf_syntax::Dict& dict,
                                      const InterpreterSettings& settings, Cache& cache) {
  auto font = cache.get_or_insert<Font>(
      Cache::Store::Fonts, cache_key(dict), settings.warning_sink, [&](const WarningSink& sink) {
        const FontSource source{dict, settings.font_resolver, settings.cmap_resolver,
                                SharedMaps::of(cache)};
        auto created = create_font(source, cache);
        // With no font to keep them, the cache does.
        if (!created) source.warnings->send_all(sink);
        return created;
      });
  // A null font has nothing to send from here; its warnings went out through the callback's sink.
  if (font) font->warnings().send_all(settings.warning_sink);
  return font;
}

std::shared_ptr<const Font> load_fallback_font(const InterpreterSettings& settings) {
  // This font belongs to no document, hence the empty dictionary and the null in place of shared
  // maps.
  return Type1Font::create_standard({{}, settings.font_resolver, settings.cmap_resolver, nullptr},
                                    font_data::StandardFont::Helvetica);
}

}  // namespace pdf_interpret::font
