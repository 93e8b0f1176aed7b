#include "model/pdf-syntax/xref/encryption.h"

#include "base/support/deflate.h"
#include "model/pdf-syntax/xref/xref.h"

namespace pdf_syntax::xref {
namespace {

bool decrypts_to_deflate_data(const XRef& xref, ObjectIdentifier id) {
  using enum support::InflateStatus;
  constexpr size_t kEnough = 1 << 20;
  const auto stream = xref.get<Stream>(id);
  const auto filters = stream ? stream->filters() : support::SmallVector<Filter, 4>();
  if (filters.empty() || filters[0] != Filter::Flate) return false;
  const RawData data = stream->raw_data();
  const bool is_in_clear = data.bytes().data() == stream->stored_data().data();
  if (is_in_clear) return false;
  const auto status = support::inflate(data.bytes(), kEnough).status;
  return status == Complete || status == TooLarge;
}

}  // namespace

LoadResult<Decryptor> read_decryptor(const PdfData& data, const IdMap& map, Bytes trailer,
                                     bool repaired, std::string_view password,
                                     const LoadLimits& limits) {
  if (!Reader(trailer).read<Dict>({}).value_or(Dict()).contains_key("Encrypt")) return Decryptor();

  // These entries are stored in clear. Whatever else is read on the way to them is garbage, and
  // goes away with this XRef.
  const XRef in_clear(data, map, repaired, Decryptor(), limits);
  const Dict dict = Reader(trailer).read<Dict>(in_clear.context()).value_or(Dict());
  const auto encrypt = dict.get<Dict>("Encrypt");
  if (!encrypt) return Decryptor();
  const String id = dict.get<Array>("ID").value_or(Array()).get<String>(0).value_or(String());
  auto decryptor = crypto::get(*encrypt, id.bytes(), support::as_bytes(password));
  if (!decryptor) return support::fail(LoadPdfError::from(decryptor.error()));
  if (encrypt->get<int32_t>("V") != 4) return *std::move(decryptor);
  return settle_short_key(data, map, *decryptor, limits);
}

Decryptor settle_short_key(const PdfData& data, const IdMap& map, const Decryptor& decryptor,
                           const LoadLimits& limits) {
  constexpr size_t kFullSize = 16;
  if (decryptor.file_key().size() >= kFullSize) return decryptor;
  Decryptor filled = decryptor.with_key_of_size(kFullSize);
  // As if repaired already: this is no time to search the file.
  const XRef with_short_key(data, map, /*repaired=*/true, decryptor, limits);
  const XRef with_filled_key(data, map, /*repaired=*/true, filled, limits);
  for (const ObjectIdentifier id : with_short_key.object_ids(ObjectOrder::File)) {
    if (decrypts_to_deflate_data(with_short_key, id)) return decryptor;
    if (decrypts_to_deflate_data(with_filled_key, id)) return filled;
  }
  return decryptor;
}

}  // namespace pdf_syntax::xref
