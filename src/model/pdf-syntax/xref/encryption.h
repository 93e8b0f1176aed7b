#pragma once

#include <string_view>

#include "model/pdf-syntax/crypto/decryptor.h"
#include "model/pdf-syntax/data.h"
#include "model/pdf-syntax/load_error.h"
#include "model/pdf-syntax/load_limits.h"
#include "model/pdf-syntax/xref/id_map.h"

namespace pdf_syntax::xref {

// The decryptor that a trailer's Encrypt and ID entries and the password give. Without an Encrypt
// dictionary that resolves, it is the one for a document that is not encrypted.
LoadResult<Decryptor> read_decryptor(const PdfData& data, const IdMap& map, support::Bytes trailer,
                                     bool repaired, std::string_view password,
                                     const LoadLimits& limits);

// For version 4 of the security handler. Some writers fill a short file key up with zeros before
// they derive the keys of objects from it, and some do not. This fills it if a stream decodes only
// then.
Decryptor settle_short_key(const PdfData& data, const IdMap& map, const Decryptor& decryptor,
                           const LoadLimits& limits = {});

}  // namespace pdf_syntax::xref
