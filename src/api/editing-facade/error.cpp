#include "api/editing-facade/error.h"

#include <fmt/core.h>

#include "base/support/functional.h"

namespace tavorine::error {
namespace {

std::string docs(std::string_view code) {
  return fmt::format("\n  Docs: https://tavorine.invalid/errors/{}", code);
}

template <typename Enum>
std::string_view text_of(Enum value, std::initializer_list<std::string_view> texts) {
  return std::data(texts)[static_cast<size_t>(value)];
}

std::string describe(const Io& e) {
  return e.path ? fmt::format("I/O error on {}: {}", *e.path, e.reason) : "I/O error: " + e.reason;
}
std::string describe(const FileNotFound& e) { return "File not found: " + e.path; }
std::string describe(const InvalidPdf& e) {
  if (e.offset) return fmt::format("Invalid PDF at byte {}: {}", *e.offset, e.message);
  return "Invalid PDF: " + e.message;
}
std::string describe(const UnsupportedVersion& e) {
  return fmt::format("Unsupported PDF version {} (this build supports up to {})", e.found,
                     e.supported);
}
std::string describe(const PdfAValidationFailed& e) {
  return fmt::format("PDF/A validation failed for profile {} with {} violation(s)",
                     text_of(e.profile, {"A1b", "A2b", "A3b"}), e.violations.size());
}
std::string describe(Decryption reason) {
  return fmt::format("Decryption failed: {}",
                     text_of(reason, {"wrong password", "unsupported encryption algorithm",
                                      "malformed encryption dictionary"}));
}
std::string describe(const InvalidSignature& e) {
  return fmt::format("Signature '{}' is invalid: {}", e.name, e.reason);
}
std::string describe(const WasmUnsupported& e) {
  return fmt::format("Operation `{}` is not supported on wasm32 targets.{}", e.operation,
                     docs("E-ENV-UNSUPPORTED-ON-WASM"));
}
std::string describe(const TextEdit& e) { return "Text edit failed: " + e.message; }
std::string describe(const MissingDependency& e) {
  return fmt::format("Missing dependency: {}.\n  Install: {}{}", e.what, e.install_hint,
                     docs("E-ENV-MISSING-DEPENDENCY"));
}
std::string describe(const MemoryBudgetExceeded& e) {
  return fmt::format("Memory budget exceeded: requested {} bytes, limit is {}", e.requested,
                     e.limit);
}
std::string describe(const ResourceLimitExceeded& e) {
  const std::string_view kind = text_of(
      e.kind, {"file too large", "decompressed stream too large", "image too large (pixel count)",
               "object reference depth exceeded", "content stream operator count exceeded",
               "XFA template nesting too deep", "FormCalc recursion too deep"});
  return fmt::format("Resource limit exceeded: {} (observed {}, limit {}).{}", kind, e.observed,
                     e.limit, docs("E-BUDGET-RESOURCE-LIMIT"));
}
std::string describe(const Unsupported& e) { return "Unsupported operation: " + e.message; }
std::string describe(const Internal& e) {
  return fmt::format("Internal error (please report): {} [tavorine {}]", e.message,
                     TAVORINE_VERSION);
}

Error from_limit(const pdf_engine::limits::LimitError& error) {
  const auto kind = static_cast<ResourceLimitKind>(error.index());
  return std::visit(
      support::Overloaded{[&](const pdf_engine::limits::ImageTooLarge& e) {
                            return ResourceLimitExceeded{kind, e.pixels, e.limit_pixels};
                          },
                          [&](const auto& e) {
                            const auto& [observed, limit] = e;
                            return ResourceLimitExceeded{kind, observed, limit};
                          }},
      error);
}

}  // namespace

std::string message(const Error& error) {
  return std::visit([](const auto& kind) { return describe(kind); }, error);
}

Error from_engine(const pdf_engine::EngineError& error) {
  if (const auto* e = std::get_if<pdf_engine::InvalidPdf>(&error)) return InvalidPdf{e->text};
  if (const auto* e = std::get_if<pdf_engine::LimitExceeded>(&error)) return from_limit(e->limit);
  if (std::holds_alternative<pdf_engine::Encrypted>(error)) return Decryption::WrongPassword;
  return InvalidPdf{pdf_engine::debug_text(error)};
}

}  // namespace tavorine::error
