/*
 * Turns load errors into the engine's own kinds and words an engine error for developers.
 * debug_text visits the variant, and the type it holds selects a describe overload. A new
 * alternative of EngineError therefore needs an overload here, or the build fails.
 */
#include "api/pdf-engine/error.h"

#include <fmt/core.h>

#include "base/support/number_text.h"
#include "base/support/unicode.h"

namespace pdf_engine {
namespace {

std::string with_text(std::string_view name, std::string_view text) {
  return fmt::format("{}({})", name, support::debug_quoted(text));
}

std::string describe(const InvalidPdf& e) { return with_text("InvalidPdf", e.text); }
std::string describe(const RenderError& e) { return with_text("RenderError", e.text); }
std::string describe(const support::IoError& e) { return with_text("Io", e.message()); }
// Whether a password is needed does not show in this text.
std::string describe(const Encrypted& e) { return with_text("Encrypted", e.text); }
std::string describe(const XfaFlattenFailed& e) { return with_text("XfaFlattenFailed", e.text); }
std::string describe(const LimitExceeded& e) {
  // The limit is itself a variant, so limits::message words it first and the result is quoted
  // whole.
  return with_text("LimitExceeded", limits::message(e.limit));
}
std::string describe(const PageOutOfRange& e) {
  return fmt::format("PageOutOfRange {{ index: {}, count: {} }}", e.index, e.count);
}
std::string describe(const InvalidPageGeometry& e) {
  return fmt::format("InvalidPageGeometry {{ width: {}, height: {}, reason: {} }}",
                     support::format_real(e.width), support::format_real(e.height),
                     support::debug_quoted(e.reason));
}

}  // namespace

EngineError from_load_error(const pdf_syntax::LoadPdfError& error) {
  // Each kind but Decryption ends here, so the decryption field is read only when the error is of
  // that kind.
  if (error.kind != pdf_syntax::LoadPdfError::Kind::Decryption) return InvalidPdf{error.message()};
  return Encrypted{std::string(message(error.decryption)), error.needs_password()};
}

std::string debug_text(const EngineError& error) {
  return std::visit([](const auto& kind) { return describe(kind); }, error);
}

}  // namespace pdf_engine
