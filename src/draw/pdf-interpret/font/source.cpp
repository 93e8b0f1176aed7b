#include "draw/pdf-interpret/font/source.h"

#include <utility>

#include "draw/pdf-interpret/cache.h"

namespace pdf_interpret::font {
namespace {

namespace cmap = pdf_font::cmap;

// The fonts own a file and answer for its size. The cache only brings them together.
struct FileSlot {
  mutable std::mutex mutex;
  mutable std::weak_ptr<const FontData> file;
};

// Reads a CMap to be kept, which can take several times as much memory as its stream.
cmap::SharedCMap parse_and_pay(support::Bytes data, const cmap::CMapResolver& resolver,
                               unsigned depth, cmap::SharedCMap parent) {
  cmap::SharedCMap map = cmap::parse_inner(data, resolver, depth, std::move(parent));
  if (map) support::spend_memory(map->memory_size());
  return map;
}

// The CMap that the stream of another continues (ISO 32000-1, 9.7.5.4), or null. It is read anew
// for each, so that no CMap depends on the one through which it was reached first.
cmap::SharedCMap read_parent(const pdf_syntax::Stream& child, const cmap::CMapResolver& resolver,
                             const WarningSink& sink, unsigned depth = 1) {
  const pdf_syntax::Object entry = child.dict().get("UseCMap").value_or(pdf_syntax::Object());
  if (const auto* name = entry.get_if<pdf_syntax::Name>()) {
    return cmap::load(cmap::CMapName::from_bytes(name->view()), resolver, depth);
  }
  const auto* stream = entry.get_if<pdf_syntax::Stream>();
  const auto data = stream != nullptr && depth < cmap::kMaxChainLength
                        ? decode_or_warn(*stream, sink)
                        : std::nullopt;
  if (!data) return nullptr;
  support::spend_memory(data->size());
  return parse_and_pay(*data, resolver, depth, read_parent(*stream, resolver, sink, depth + 1));
}

}  // namespace

std::shared_ptr<const SharedMaps> SharedMaps::of(Cache& cache) {
  return cache.get_or_insert_with<SharedMaps>({}, [] { return std::make_shared<SharedMaps>(); });
}

cmap::SharedCMap FontSource::read_cmap(std::string_view key) const {
  const pdf_syntax::Object entry = dict.get(key).value_or(pdf_syntax::Object());
  if (const auto* name = entry.get_if<pdf_syntax::Name>()) {
    return cmap::load(cmap::CMapName::from_bytes(name->view()), cmap_resolver);
  }
  const auto* stream = entry.get_if<pdf_syntax::Stream>();
  if (stream == nullptr) return nullptr;
  const WarningSink sink = warnings->recorder();
  return maps->cmaps.get(*stream, sink, [&](support::Bytes data) {
    return parse_and_pay(data, cmap_resolver, 0, read_parent(*stream, cmap_resolver, sink));
  });
}

std::shared_ptr<const FontData> embedded_file(const pdf_syntax::Dict& descriptor,
                                              std::string_view key, Cache& cache) {
  const auto stream = descriptor.get<pdf_syntax::Stream>(key);
  if (!stream) return nullptr;
  const auto slot = cache.get_or_insert_with<FileSlot>(cache_key(*stream),
                                                       [] { return std::make_shared<FileSlot>(); });
  const std::scoped_lock lock(slot->mutex);
  auto file = slot->file.lock();
  if (!file) {
    file = std::make_shared<FontData>(*stream);
    slot->file = file;
  }
  return file;
}

}  // namespace pdf_interpret::font
