/*
 * Turns the alternatives of `Error` into texts for the user, and translates failures of the PDF
 * engine into that variant. `message` visits the variant, and overload resolution picks the
 * `describe` for the alternative it holds. `from_engine` unwraps the engine's own variant, where a
 * broken limit goes through the matching `exceeded`. A new alternative of `Error` thus needs a
 * `describe` here before the visit compiles. The tables supply the wording for enum values, and no
 * state is kept between calls.
 */
#include "api/editing-facade/error.h"

#include <fmt/core.h>

#include "base/support/enum_table.h"

namespace tavorine::error {
namespace {

// Begins with a line break, so callers append the result straight after their last sentence and
// the address gets a line of its own.
std::string docs(std::string_view code) {
  return fmt::format("\n  Docs: https://tavorine.invalid/errors/{}", code);
}

using Profile = PdfAValidationFailed::Profile;
// `describe` looks the name up with no fallback, so a profile added to the enum needs its row here
// as well.
constexpr support::EnumTable<Profile, std::string_view> kProfiles = {
    {{Profile::A1b, "A1b"}, {Profile::A2b, "A2b"}, {Profile::A3b, "A3b"}}};

constexpr support::EnumTable<Decryption, std::string_view> kDecryptionFailures = {
    {{Decryption::WrongPassword, "wrong password"},
     {Decryption::UnsupportedAlgorithm, "unsupported encryption algorithm"},
     {Decryption::MalformedDictionary, "malformed encryption dictionary"}}};

// These texts stand in front of the two numbers. An image of 200 pixels under a limit of 100 reads
// "Resource limit exceeded: image too large (pixel count) (observed 200, limit 100)."
constexpr support::EnumTable<ResourceLimitKind, std::string_view> kExceededLimits = {
    {{ResourceLimitKind::FileTooLarge, "file too large"},
     {ResourceLimitKind::StreamTooLarge, "decompressed stream too large"},
     {ResourceLimitKind::ImageTooLarge, "image too large (pixel count)"},
     {ResourceLimitKind::ObjectDepthExceeded, "object reference depth exceeded"},
     {ResourceLimitKind::TooManyOperators, "content stream operator count exceeded"},
     {ResourceLimitKind::XfaNestingTooDeep, "XFA template nesting too deep"},
     {ResourceLimitKind::FormCalcRecursionTooDeep, "FormCalc recursion too deep"}}};

// With the path "a.pdf" and the reason "denied" this gives "I/O error on a.pdf: denied", and
// without a path "I/O error: denied".
std::string describe(const Io& e) {
  return e.path ? fmt::format("I/O error on {}: {}", *e.path, e.reason) : "I/O error: " + e.reason;
}
std::string describe(const FileNotFound& e) { return "File not found: " + e.path; }
std::string describe(const InvalidPdf& e) {
  // Tests whether there is an offset, not its value, so a fault at the very start still reads "at
  // byte 0".
  if (e.offset) return fmt::format("Invalid PDF at byte {}: {}", *e.offset, e.message);
  return "Invalid PDF: " + e.message;
}
std::string describe(const UnsupportedVersion& e) {
  return fmt::format("Unsupported PDF version {} (this build supports up to {})", e.found,
                     e.supported);
}
// Gives just the number of violations. Whoever wants the pairs themselves has to read them from
// the error.
std::string describe(const PdfAValidationFailed& e) {
  return fmt::format("PDF/A validation failed for profile {} with {} violation(s)",
                     kProfiles[e.profile], e.violations.size());
}
// Takes the enum itself, because `Decryption` is an alternative of the variant with no struct
// around it.
std::string describe(Decryption reason) {
  return fmt::format("Decryption failed: {}", kDecryptionFailures[reason]);
}
std::string describe(const InvalidSignature& e) {
  return fmt::format("Signature '{}' is invalid: {}", e.name, e.reason);
}
std::string describe(const WasmUnsupported& e) {
  return fmt::format("Operation `{}` is not supported on wasm32 targets.{}", e.operation,
                     docs("E-ENV-UNSUPPORTED-ON-WASM"));
}
std::string describe(const TextEdit& e) { return "Text edit failed: " + e.message; }
// Makes three lines: what is missing, how to install it, and the address that `docs` adds.
std::string describe(const MissingDependency& e) {
  return fmt::format("Missing dependency: {}.\n  Install: {}{}", e.what, e.install_hint,
                     docs("E-ENV-MISSING-DEPENDENCY"));
}
std::string describe(const MemoryBudgetExceeded& e) {
  return fmt::format("Memory budget exceeded: requested {} bytes, limit is {}", e.requested,
                     e.limit);
}
std::string describe(const ResourceLimitExceeded& e) {
  return fmt::format("Resource limit exceeded: {} (observed {}, limit {}).{}",
                     kExceededLimits[e.kind], e.observed, e.limit, docs("E-BUDGET-RESOURCE-LIMIT"));
}
std::string describe(const Unsupported& e) { return "Unsupported operation: " + e.message; }
// The version is part of the text, so a message that a user copies into a report also tells which
// build it came from.
std::string describe(const Internal& e) {
  return fmt::format("Internal error (please report): {} [tavorine {}]", e.message,
                     TAVORINE_VERSION);
}

namespace limits = pdf_engine::limits;

// The initializers follow the order of the struct: kind, observed, limit. The last two have the
// same type, so the compiler would not notice if they were swapped.
ResourceLimitExceeded exceeded(const limits::FileTooLarge& e) {
  return {ResourceLimitKind::FileTooLarge, e.actual_bytes, e.limit_bytes};
}
ResourceLimitExceeded exceeded(const limits::StreamTooLarge& e) {
  return {ResourceLimitKind::StreamTooLarge, e.actual_bytes, e.limit_bytes};
}
// Width and height are dropped, as the limit is on their product: 3000 by 2000 is reported as
// 6000000 observed.
ResourceLimitExceeded exceeded(const limits::ImageTooLarge& e) {
  return {ResourceLimitKind::ImageTooLarge, e.pixels, e.limit_pixels};
}
ResourceLimitExceeded exceeded(const limits::ObjectDepthExceeded& e) {
  return {ResourceLimitKind::ObjectDepthExceeded, e.depth, e.limit};
}
ResourceLimitExceeded exceeded(const limits::TooManyOperators& e) {
  return {ResourceLimitKind::TooManyOperators, e.count, e.limit};
}
ResourceLimitExceeded exceeded(const limits::XfaNestingTooDeep& e) {
  return {ResourceLimitKind::XfaNestingTooDeep, e.depth, e.limit};
}
ResourceLimitExceeded exceeded(const limits::FormCalcRecursionTooDeep& e) {
  return {ResourceLimitKind::FormCalcRecursionTooDeep, e.depth, e.limit};
}

}  // namespace

// `std::visit` throws std::bad_variant_access for a variant left without a value by an assignment
// that threw.
std::string message(const Error& error) {
  return std::visit([](const auto& kind) { return describe(kind); }, error);
}

// Tries the alternatives that have a counterpart in the facade. The rest, such as a page index out
// of range, end as `InvalidPdf` with the engine's debug text. No offset is set on either path to
// `InvalidPdf`.
Error from_engine(const pdf_engine::EngineError& error) {
  if (const auto* e = std::get_if<pdf_engine::InvalidPdf>(&error)) return InvalidPdf{e->text};
  if (const auto* e = std::get_if<pdf_engine::LimitExceeded>(&error)) {
    // The limit is a variant inside the variant, hence the second visit. A limit added to the
    // engine needs an `exceeded` overload, a `ResourceLimitKind` and a row in `kExceededLimits`.
    return std::visit([](const auto& limit) -> Error { return exceeded(limit); }, e->limit);
  }
  // The other two values of `Decryption` do not arise from this translation.
  if (std::holds_alternative<pdf_engine::Encrypted>(error)) return Decryption::WrongPassword;
  return InvalidPdf{pdf_engine::debug_text(error)};
}

}  // namespace tavorine::error
