#include "model/morsane/error.h"

#include <fmt/core.h>

#include "base/support/utf.h"

namespace tavorine_morsane {
namespace {

struct Wording {
  std::string_view name;
  std::string_view message;  // each "{}" stands for a detail
};

// Each table is in the order of its enumerators.
constexpr Wording kKinds[] = {
    {"Unimplemented",
     "missing feature of morsane: {}; please open an issue at the Tavorine issue tracker to let "
     "the developers know of your usecase"},
    {"ObjectType", "object has wrong type; expected type {} but found type {}"},
    {"DictType", "dictionary has wrong type: "},
    {"AlreadyEncrypted", "PDF document is already encrypted"},
    {"CharacterEncoding", "invalid character encoding"},
    {"Decompress", "couldn't decompress stream {}"},
    {"Parse", "couldn't parse input: {}"},
    {"Decryption", "decryption error: {}"},
    {"DictKey", "missing required dictionary key \"{}\""},
    {"InvalidInlineImage", "invalid inline image: {}"},
    {"InvalidOutline", "invalid document outline: {}"},
    {"InvalidStream", "invalid stream: {}"},
    {"InvalidObjectStream", "invalid object stream: {}"},
    {"InvalidOffset", "invalid byte offset"},
    {"IO", "IO error: {}"},
    {"NoOutline", "PDF document does not have an outline"},
    {"NotEncrypted", "PDF document is not encrypted"},
    {"InvalidPassword", "invalid password for encrypted PDF"},
    {"MissingXrefEntry", "missing xref entry"},
    {"ObjectNotFound", "object ID {} {} not found"},
    {"ReferenceCycle", "reference cycle with object ID {} {}"},
    {"PageNumberNotFound", "page number not found"},
    {"NumericCast", "numberic type cast failed: {}"},
    {"ReferenceLimit", "dereferencing object reached limit, may indicate a reference cycle"},
    {"TextStringDecode", "decoding text string failed"},
    {"Xref", "failed parsing cross reference table: {}"},
    {"IndirectObject", "invalid indirect object at byte offset {}"},
    {"ObjectIdMismatch", "found object ID does not match expected object ID"},
    {"Image", "image error: {}"},
    {"Syntax", "syntax error in content stream: {}"},
    {"ToUnicodeCMap", "failed parsing ToUnicode CMap: {}"},
    {"TryFromInt", "converting integer: out of range integral type conversion attempted"},
    {"UnsupportedSecurityHandler", "unsupported security handler"},
    {"DocumentTooLarge", "document too large: {} bytes exceeds limit of {} bytes"},
    {"ObjStmDecompress", "failed to decompress ObjStm object {}"},
    {"StreamTooLarge", "decompressed stream too large: exceeds {} bytes"},
};
static_assert(std::size(kKinds) == Error::StreamTooLarge + 1);

constexpr std::string_view kParseErrors[] = {
    "unexpected end of input", "invalid content stream",        "invalid file header",
    "invalid file trailer",    "invalid cross reference table",
};

constexpr std::string_view kXrefErrors[] = {
    "invalid start value",
    "invalid start value in Prev field",
    "invalid start value of XRefStm",
};

constexpr std::string_view kDecryptionErrors[] = {
    "the /Encrypt dictionary is missing",
    "missing encryption version",
    "missing encryption revision",
    "missing the owner password (/O)",
    "missing the user password (/U)",
    "missing the permissions field (/P)",
    "missing the file /ID elements",
    "invalid hash length",
    "invalid key length",
    "invalid ciphertext length",
    "invalid permission length",
    "invalid version",
    "invalid revision",
    "unexpected type; document does not comply with ISO 32000",
    "the object is not capable of being decrypted",
    "the supplied password is incorrect",
    "the document uses an encryption scheme that is not implemented in morsane",
    "the encryption version is not implemented in morsane",
    "the encryption revision is not implemented in morsane",
    "prohibited character",
    "invalid padding encountered when decrypting, key might be incorrect",
};
static_assert(std::size(kDecryptionErrors) == static_cast<size_t>(DecryptionError::Padding) + 1);

}  // namespace

std::string_view message(DecryptionError error) {
  return kDecryptionErrors[static_cast<size_t>(error)];
}

Error::Error(Kind kind, std::string_view first, std::string_view second)
    : kind_(kind), first_(support::utf8_lossy(first)), second_(support::utf8_lossy(second)) {}

Error::Error(Kind kind, uint64_t first, uint64_t second)
    : kind_(kind), first_(std::to_string(first)) {
  const bool has_two = kind == ObjectNotFound || kind == ReferenceCycle || kind == DocumentTooLarge;
  if (has_two) second_ = std::to_string(second);
}

Error::Error(ParseError cause)
    : kind_(Parse), cause_(cause), first_(kParseErrors[static_cast<size_t>(cause)]) {}

Error::Error(XrefError cause)
    : kind_(Xref), cause_(cause), first_(kXrefErrors[static_cast<size_t>(cause)]) {}

Error::Error(DecryptionError cause)
    : kind_(Decryption), cause_(cause), first_(tavorine_morsane::message(cause)) {}

Error::Error(DecompressError cause, std::string_view reason)
    : kind_(Decompress),
      cause_(cause),
      first_(fmt::format("decoding {} failed: {}",
                         cause == DecompressError::Ascii85 ? "ASCII85" : "ASCIIHex", reason)) {}

Error::Error(support::IoError cause) : kind_(IO), cause_(cause), first_(cause.message()) {}

std::string Error::message() const {
  return fmt::format(fmt::runtime(kKinds[kind_].message), first_, second_);
}

std::string Error::debug_text() const {
  const std::string_view name = kKinds[kind_].name;
  if (first_.empty()) return std::string(name);
  return fmt::format("{}({}{}{})", name, first_, second_.empty() ? "" : ", ", second_);
}

}  // namespace tavorine_morsane
