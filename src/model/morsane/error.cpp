/*
 * Turns the failures of the model into text, for users and for developers. Constant tables give
 * the wording of the kinds and of three lower-layer causes, and the constructors look up or build
 * a cause's text once and keep it as the first detail. The cause itself is stored beside it, so
 * callers can still compare the error with it. Both text methods then build a new string from the
 * kind and the two details, and leave the error unchanged.
 */
#include "model/morsane/error.h"

#include <fmt/core.h>

#include "base/support/enum_table.h"
#include "base/support/utf.h"

namespace tavorine_morsane {
namespace {

// Both members are views of string literals, which live as long as the program, so the tables own
// no memory.
struct Wording {
  std::string_view name;
  std::string_view message;  // each "{}" stands for a detail
};

// Each message is formatted with the same two details, and fmt ignores arguments that no
// placeholder takes, so a text may hold none, one or two "{}". A third would make fmt throw when
// the message is built, as these texts are not checked at compile time. A literal brace has to be
// doubled. A kind without a placeholder can still carry a detail: the offset of InvalidOffset
// shows up in debug_text alone.
constexpr support::EnumTable<Error::Kind, Wording> kKinds = {
    {{Error::Unimplemented,
      {"Unimplemented",
       "missing feature of morsane: {}; please open an issue at the Tavorine issue tracker to let "
       "the developers know of your usecase"}},
     {Error::ObjectType,
      {"ObjectType", "object has wrong type; expected type {} but found type {}"}},
     {Error::DictType, {"DictType", "dictionary has wrong type: "}},
     {Error::AlreadyEncrypted, {"AlreadyEncrypted", "PDF document is already encrypted"}},
     {Error::CharacterEncoding, {"CharacterEncoding", "invalid character encoding"}},
     {Error::Decompress, {"Decompress", "couldn't decompress stream {}"}},
     {Error::Parse, {"Parse", "couldn't parse input: {}"}},
     {Error::Decryption, {"Decryption", "decryption error: {}"}},
     {Error::DictKey, {"DictKey", "missing required dictionary key \"{}\""}},
     {Error::InvalidInlineImage, {"InvalidInlineImage", "invalid inline image: {}"}},
     {Error::InvalidOutline, {"InvalidOutline", "invalid document outline: {}"}},
     {Error::InvalidStream, {"InvalidStream", "invalid stream: {}"}},
     {Error::InvalidObjectStream, {"InvalidObjectStream", "invalid object stream: {}"}},
     {Error::InvalidOffset, {"InvalidOffset", "invalid byte offset"}},
     {Error::IO, {"IO", "IO error: {}"}},
     {Error::NoOutline, {"NoOutline", "PDF document does not have an outline"}},
     {Error::NotEncrypted, {"NotEncrypted", "PDF document is not encrypted"}},
     {Error::InvalidPassword, {"InvalidPassword", "invalid password for encrypted PDF"}},
     {Error::MissingXrefEntry, {"MissingXrefEntry", "missing xref entry"}},
     {Error::ObjectNotFound, {"ObjectNotFound", "object ID {} {} not found"}},
     {Error::ReferenceCycle, {"ReferenceCycle", "reference cycle with object ID {} {}"}},
     {Error::PageNumberNotFound, {"PageNumberNotFound", "page number not found"}},
     {Error::NumericCast, {"NumericCast", "numberic type cast failed: {}"}},
     {Error::ReferenceLimit,
      {"ReferenceLimit", "dereferencing object reached limit, may indicate a reference cycle"}},
     {Error::TextStringDecode, {"TextStringDecode", "decoding text string failed"}},
     {Error::Xref, {"Xref", "failed parsing cross reference table: {}"}},
     {Error::IndirectObject, {"IndirectObject", "invalid indirect object at byte offset {}"}},
     {Error::ObjectIdMismatch,
      {"ObjectIdMismatch", "found object ID does not match expected object ID"}},
     {Error::Image, {"Image", "image error: {}"}},
     {Error::Syntax, {"Syntax", "syntax error in content stream: {}"}},
     {Error::ToUnicodeCMap, {"ToUnicodeCMap", "failed parsing ToUnicode CMap: {}"}},
     {Error::TryFromInt,
      {"TryFromInt", "converting integer: out of range integral type conversion attempted"}},
     {Error::UnsupportedSecurityHandler,
      {"UnsupportedSecurityHandler", "unsupported security handler"}},
     {Error::DocumentTooLarge, {"DocumentTooLarge", "document too large: {} exceeds limit of {}"}},
     {Error::ObjStmDecompress, {"ObjStmDecompress", "failed to decompress ObjStm object {}"}},
     {Error::StreamTooLarge, {"StreamTooLarge", "decompressed stream too large: exceeds {} bytes"}},
     {Error::PagesLost, {"PagesLost", "the damaged page tree has {} of {} pages"}}}};

// These texts complete the message of the Parse kind: InvalidTrailer reads "couldn't parse input:
// invalid file trailer". They are passed as arguments, so a brace in them would be printed as it
// is.
constexpr support::EnumTable<ParseError, std::string_view> kParseErrors = {
    {{ParseError::EndOfInput, "unexpected end of input"},
     {ParseError::InvalidContentStream, "invalid content stream"},
     {ParseError::InvalidFileHeader, "invalid file header"},
     {ParseError::InvalidTrailer, "invalid file trailer"},
     {ParseError::InvalidXref, "invalid cross reference table"}}};

// Prev and XRefStm are trailer entries that hold byte offsets of further cross-reference sections,
// hence three separate start values.
constexpr support::EnumTable<XrefError, std::string_view> kXrefErrors = {
    {{XrefError::Start, "invalid start value"},
     {XrefError::PrevStart, "invalid start value in Prev field"},
     {XrefError::StreamStart, "invalid start value of XRefStm"}}};

// The free function message() hands these out on their own, so each has to make sense alone as
// well as after "decryption error: ".
constexpr support::EnumTable<DecryptionError, std::string_view> kDecryptionErrors = {
    {{DecryptionError::MissingEncryptDictionary, "the /Encrypt dictionary is missing"},
     {DecryptionError::MissingVersion, "missing encryption version"},
     {DecryptionError::MissingRevision, "missing encryption revision"},
     {DecryptionError::MissingOwnerPassword, "missing the owner password (/O)"},
     {DecryptionError::MissingUserPassword, "missing the user password (/U)"},
     {DecryptionError::MissingPermissions, "missing the permissions field (/P)"},
     {DecryptionError::MissingFileID, "missing the file /ID elements"},
     {DecryptionError::InvalidHashLength, "invalid hash length"},
     {DecryptionError::InvalidKeyLength, "invalid key length"},
     {DecryptionError::InvalidCipherTextLength, "invalid ciphertext length"},
     {DecryptionError::InvalidPermissionLength, "invalid permission length"},
     {DecryptionError::InvalidVersion, "invalid version"},
     {DecryptionError::InvalidRevision, "invalid revision"},
     {DecryptionError::InvalidType, "unexpected type; document does not comply with ISO 32000"},
     {DecryptionError::NotDecryptable, "the object is not capable of being decrypted"},
     {DecryptionError::IncorrectPassword, "the supplied password is incorrect"},
     {DecryptionError::UnsupportedEncryption,
      "the document uses an encryption scheme that is not implemented in morsane"},
     {DecryptionError::UnsupportedVersion, "the encryption version is not implemented in morsane"},
     {DecryptionError::UnsupportedRevision,
      "the encryption revision is not implemented in morsane"},
     {DecryptionError::StringPrep, "prohibited character"},
     {DecryptionError::Padding,
      "invalid padding encountered when decrypting, key might be incorrect"}}};

}  // namespace

// The view points to a string literal, so a caller may keep it.
std::string_view message(DecryptionError error) { return kDecryptionErrors[error]; }

// The details are copied into owned strings. The overloads for numbers rely on that, since they
// pass views of temporaries from std::to_string. A detail may hold raw bytes of a PDF, hence the
// conversion to UTF-8.
Error::Error(Kind kind, std::string_view first, std::string_view second)
    : kind_(kind), first_(support::utf8_lossy(first)), second_(support::utf8_lossy(second)) {}

Error::Error(ParseError cause) : kind_(Parse), cause_(cause), first_(kParseErrors[cause]) {}

Error::Error(XrefError cause) : kind_(Xref), cause_(cause), first_(kXrefErrors[cause]) {}

// The qualified name is needed: inside the class, a plain message(cause) would find the member
// function, which takes no arguments, and would not compile.
Error::Error(DecryptionError cause)
    : kind_(Decryption), cause_(cause), first_(tavorine_morsane::message(cause)) {}

// The result is nested in the kind's text, as in "couldn't decompress stream decoding ASCIIHex
// failed: invalid hex digit".
Error::Error(DecompressError cause, std::string_view reason)
    : kind_(Decompress),
      cause_(cause),
      first_(fmt::format("decoding {} failed: {}",
                         cause == DecompressError::Ascii85 ? "ASCII85" : "ASCIIHex", reason)) {}

Error::Error(support::IoError cause) : kind_(IO), cause_(cause), first_(cause.message()) {}

// The format string is picked at run time, so fmt::runtime has to switch off the compile-time
// check. ObjectNotFound with the details 7 and 0 gives "object ID 7 0 not found".
std::string Error::message() const {
  return fmt::format(fmt::runtime(kKinds[kind_].message), first_, second_);
}

std::string Error::debug_text() const {
  const std::string_view name = kKinds[kind_].name;
  // An empty first detail counts as no details at all, so InvalidPassword prints its bare name.
  // ObjectType with "Name" and "Array" gives "ObjectType(Name, Array)", and the comma goes away
  // with an empty second detail.
  if (first_.empty()) return std::string(name);
  return fmt::format("{}({}{}{})", name, first_, second_.empty() ? "" : ", ", second_);
}

}  // namespace tavorine_morsane
