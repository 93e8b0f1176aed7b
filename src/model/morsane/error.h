// The failures of the editable model.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <variant>

#include "base/support/file.h"
#include "base/support/result.h"
#include "model/morsane/object_id.h"

namespace tavorine_morsane {

enum class ParseError : uint8_t {
  EndOfInput,
  InvalidContentStream,
  InvalidFileHeader,
  InvalidTrailer,
  InvalidXref,
};

// Which offset of a cross-reference section is unusable.
enum class XrefError : uint8_t { Start, PrevStart, StreamStart };

enum class DecompressError : uint8_t { Ascii85, AsciiHex };

// The failures of the standard security handler.
enum class DecryptionError : uint8_t {
  MissingEncryptDictionary,
  MissingVersion,
  MissingRevision,
  MissingOwnerPassword,
  MissingUserPassword,
  MissingPermissions,
  MissingFileID,
  InvalidHashLength,
  InvalidKeyLength,
  InvalidCipherTextLength,
  InvalidPermissionLength,
  InvalidVersion,
  InvalidRevision,
  InvalidType,
  NotDecryptable,
  IncorrectPassword,
  UnsupportedEncryption,
  UnsupportedVersion,
  UnsupportedRevision,
  StringPrep,
  Padding,
};

std::string_view message(DecryptionError error);

// What failed, and the details that its message shows. It compares with its kind and with its
// cause: `error == Error::InvalidPassword`, `error == ParseError::InvalidXref`.
class Error {
 public:
  // The comments list the details that a kind is made with.
  enum Kind : uint8_t {
    Unimplemented,  // the feature
    ObjectType,     // expected, found
    DictType,       // expected, found
    AlreadyEncrypted,
    CharacterEncoding,
    Decompress,
    Parse,
    Decryption,
    DictKey,              // the key
    InvalidInlineImage,   // the reason
    InvalidOutline,       // the reason
    InvalidStream,        // the reason
    InvalidObjectStream,  // the reason
    InvalidOffset,        // the offset
    IO,                   // the reason
    NoOutline,
    NotEncrypted,
    InvalidPassword,
    MissingXrefEntry,
    ObjectNotFound,      // the identifier
    ReferenceCycle,      // the identifier
    PageNumberNotFound,  // the number
    NumericCast,         // the reason
    ReferenceLimit,
    TextStringDecode,
    Xref,
    IndirectObject,  // the offset
    ObjectIdMismatch,
    Image,          // the reason
    Syntax,         // the reason
    ToUnicodeCMap,  // the reason
    TryFromInt,
    UnsupportedSecurityHandler,  // its name
    DocumentTooLarge,            // size, limit
    ObjStmDecompress,            // the container's number
    StreamTooLarge,              // the limit
    PagesLost,                   // how many are in place, of how many
  };

  Error(Kind kind, std::string_view first = {}, std::string_view second = {});
  Error(Kind kind, uint64_t detail) : Error(kind, std::to_string(detail)) {}
  Error(Kind kind, uint64_t first, uint64_t second)
      : Error(kind, std::to_string(first), std::to_string(second)) {}
  Error(Kind kind, ObjectId id) : Error(kind, id.number, id.generation) {}

  // The failure of a lower layer, inside the kind that carries it.
  Error(ParseError cause);
  Error(XrefError cause);
  Error(DecryptionError cause);
  Error(DecompressError cause, std::string_view reason);
  Error(support::IoError cause);

  Kind kind() const { return kind_; }
  // The lower layer's failure, if it is a T.
  template <typename T>
  const T* cause() const {
    return std::get_if<T>(&cause_);
  }

  // For users.
  std::string message() const;
  // For developers: the kind's name and every detail.
  std::string debug_text() const;

  friend bool operator==(const Error& error, Kind kind) { return error.kind_ == kind; }
  template <typename Cause>
    requires(std::is_enum_v<Cause> && !std::is_same_v<Cause, Kind>)
  friend bool operator==(const Error& error, Cause cause) {
    return error.cause<Cause>() && *error.cause<Cause>() == cause;
  }

 private:
  Kind kind_;
  std::variant<std::monostate, ParseError, XrefError, DecompressError, DecryptionError,
               support::IoError>
      cause_;
  std::string first_;
  std::string second_;
};

template <typename T = void>
using Result = support::Result<T, Error>;
using support::fail;

}  // namespace tavorine_morsane
