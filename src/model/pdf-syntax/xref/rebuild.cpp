#include "model/pdf-syntax/xref/rebuild.h"

#include <algorithm>
#include <ranges>
#include <unordered_set>

#include "model/pdf-syntax/xref/encryption.h"
#include "model/pdf-syntax/xref/scan.h"

namespace pdf_syntax::xref {
namespace {

using support::fail;

// The scan's map together with the members of its object streams.
LoadResult<IdMap> add_members(const PdfData& data, const Scan& scan, const Decryptor& decryptor,
                              const LoadLimits& limits) {
  IdMap map = scan.map;
  const XRef plain_objects(data, scan.map, /*repaired=*/true, decryptor, limits);
  size_t decoded_size = 0;
  for (const auto& [number, offset] : scan.containers) {
    if (decoded_size > object_stream_budget(data.bytes().size())) break;
    // Members name their container by number, so one that a later object replaces is lost.
    if (map.is_too_large() || plain_objects.object_offset({number, 0}) != offset) continue;
    const auto container = plain_objects.get<Stream>({number, 0});
    const auto stream = container ? ObjectStream::create(*container) : std::nullopt;
    if (!stream) continue;
    decoded_size += stream->memory_size();

    for (size_t index = 0; index < stream->members().size() && !map.is_too_large(); ++index) {
      const auto member = static_cast<int32_t>(stream->members()[index].number);
      const XRefEntry* plain = scan.map.find(member);
      if (plain && plain->position >= offset) continue;
      map.set(member, XRefEntry::in_object_stream(number, index));
    }
  }
  if (map.is_too_large()) return fail(LoadPdfError::too_large(map.size(), 0));
  return map;
}

// The last trailer that names the document's encryption or, in a file without any, the last one.
Bytes last_trailer(const Scan& scan) {
  const auto trailer = std::find_if(scan.trailers.rbegin(), scan.trailers.rend(), [](Bytes text) {
    return Reader(text).read<Dict>({}).value_or(Dict()).contains_key("Encrypt");
  });
  if (trailer != scan.trailers.rend()) return *trailer;
  return scan.trailers.empty() ? Bytes() : scan.trailers.back();
}

TrailerSource choose_trailer(const Scan& scan, const XRef& xref) {
  std::unordered_set<ObjRef> tried_roots;
  for (const Bytes text : scan.trailers | std::views::reverse) {
    const Dict trailer = Reader(text).read<Dict>(xref.context()).value_or(Dict());
    const auto root = trailer.get_ref("Root");
    if (root && !tried_roots.insert(*root).second) continue;
    if (trailer.get<Dict>("Root").value_or(Dict()).contains_key("Pages")) return text;
  }
  // A catalog on its own is read without decryption, which would give garbage.
  if (xref.decryptor().is_encrypted()) return last_trailer(scan);

  const auto ids = xref.object_ids(ObjectOrder::File);
  const auto catalog = std::find_if(ids.rbegin(), ids.rend(), [&](ObjectIdentifier id) {
    return xref.get<Dict>(id).value_or(Dict()).get<Name>("Type") == "Catalog";
  });
  if (catalog == ids.rend()) return last_trailer(scan);
  return *catalog;
}

}  // namespace

LoadResult<IdMap> rebuild_map(const PdfData& data, const Decryptor& decryptor,
                              const LoadLimits& limits) {
  return add_members(data, scan_file(data.bytes()), decryptor, limits);
}

LoadResult<Rebuilt> rebuild(const PdfData& data, std::string_view password,
                            const LoadLimits& limits) {
  const Scan scan = scan_file(data.bytes());
  // Object streams, in which even the catalog may lie, cannot be listed without it.
  const Decryptor decryptor =
      read_decryptor(data, scan.map, last_trailer(scan), /*repaired=*/true, password, limits)
          .value_or(Decryptor());
  TRY_ASSIGN(IdMap map, add_members(data, scan, decryptor, limits));
  const TrailerSource trailer =
      choose_trailer(scan, XRef(data, map, /*repaired=*/true, decryptor, limits));
  return Rebuilt{std::move(map), trailer};
}

}  // namespace pdf_syntax::xref
