// The failures of the editing facade, whichever component they come from.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "api/pdf-engine/error.h"

namespace tavorine::error {

struct Io {
  std::string reason;
  // Stands last so that an error can be built from the reason alone, which leaves this empty.
  std::optional<std::string> path;
};
struct FileNotFound {
  std::string path;
};
struct InvalidPdf {
  std::string message;
  // Counted in bytes. Errors translated by `from_engine` leave it empty.
  std::optional<uint64_t> offset;
};
struct UnsupportedVersion {
  std::string found;
  std::string supported;
};
struct PdfAValidationFailed {
  enum class Profile { A1b, A2b, A3b } profile;
  std::vector<std::pair<std::string, std::string>> violations;
};
enum class Decryption { WrongPassword, UnsupportedAlgorithm, MalformedDictionary };
struct InvalidSignature {
  std::string name;
  std::string reason;
};
// Borrows its text, which must outlive the error wherever that is passed on. String literals do.
struct WasmUnsupported {
  std::string_view operation;
};
struct TextEdit {
  std::string message;
};
// Both views borrow, as in `WasmUnsupported`.
struct MissingDependency {
  std::string_view what;
  std::string_view install_hint;
};
struct MemoryBudgetExceeded {
  uint64_t requested;
  uint64_t limit;
};

// The text for each value is in `kExceededLimits` and must be added along with it.
enum class ResourceLimitKind : uint8_t {
  FileTooLarge,
  StreamTooLarge,
  ImageTooLarge,
  ObjectDepthExceeded,
  TooManyOperators,
  XfaNestingTooDeep,
  FormCalcRecursionTooDeep,
};
struct ResourceLimitExceeded {
  ResourceLimitKind kind;
  // Its unit, like that of `limit`, follows from `kind`: bytes for files and streams, pixels for
  // images, otherwise a depth or a count.
  uint64_t observed;
  uint64_t limit;
};

struct Unsupported {
  std::string message;
};
struct Internal {
  std::string message;
};

using Error =
    std::variant<Io, FileNotFound, InvalidPdf, UnsupportedVersion, PdfAValidationFailed, Decryption,
                 InvalidSignature, WasmUnsupported, TextEdit, MissingDependency,
                 MemoryBudgetExceeded, ResourceLimitExceeded, Unsupported, Internal>;

// `Result<>` is for calls that yield nothing but success or failure.
template <typename T = void>
using Result = support::Result<T, Error>;

// The text can span several lines, as for a missing dependency.
std::string message(const Error& error);

Error from_engine(const pdf_engine::EngineError& error);

}  // namespace tavorine::error
