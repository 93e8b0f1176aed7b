#include "draw/pdf-interpret/font/source.h"

#include "draw/pdf-interpret/cache.h"

namespace pdf_interpret::font {

namespace cmap = pdf_font::cmap;

cmap::SharedCMap FontSource::read_cmap(std::string_view key) const {
  const pdf_syntax::Object entry = dict.get(key).value_or(pdf_syntax::Object());
  if (const auto* name = entry.get_if<pdf_syntax::Name>()) {
    return cmap::load(cmap::CMapName::from_bytes(name->view()), cmap_resolver);
  }
  const auto* stream = entry.get_if<pdf_syntax::Stream>();
  const auto data = stream ? decode_or_warn(*stream, warnings->recorder()) : std::nullopt;
  return data ? cmap::parse_inner(*data, cmap_resolver) : nullptr;
}

std::shared_ptr<const FontData> embedded_file(const pdf_syntax::Dict& descriptor,
                                              std::string_view key, Cache& cache) {
  const auto stream = descriptor.get<pdf_syntax::Stream>(key);
  if (!stream) return nullptr;
  return cache.get_or_insert<FontData>(
      Cache::Store::Fonts, cache_key(*stream), ignore_warning,
      [&](const WarningSink&) { return std::make_shared<FontData>(*stream); });
}

}  // namespace pdf_interpret::font
