#include "model/pdf-syntax/xref/encryption.h"

#include "model/pdf-syntax/xref/xref.h"

namespace pdf_syntax::xref {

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
  return crypto::get(*encrypt, id.bytes(), support::as_bytes(password))
      .map_error(LoadPdfError::from);
}

}  // namespace pdf_syntax::xref
