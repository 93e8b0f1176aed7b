/*
 * Puts errors into words, once as a message and once as a form for diagnostics. Both look up the
 * kind in one table, and which payload names its row has decides the layout of the text. A kind
 * without payload names prints its detail alone, and one with a subject prints that as well.
 */
#include "xfa/pdf-xfa/error.h"

#include <fmt/core.h>

#include <string_view>

#include "base/support/enum_table.h"
#include "base/support/unicode.h"

namespace pdf_xfa {
namespace {

struct Wording {
  std::string_view name;
  std::string_view prefix;
  // The names of the payloads, where they have any.
  std::string_view detail_field = {};
  // Set only together with detail_field: debug_text returns before it looks at the subject if
  // detail_field is empty.
  std::string_view subject_field = {};
};

// Both methods index this by kind, so a new kind needs a row. The payload names stand in the order
// detail, subject, which is the reverse of how they are printed.
constexpr support::EnumTable<XfaError::Kind, Wording> kWordings = {
    {{XfaError::Kind::LoadFailed, {"LoadFailed", "failed to load PDF"}},
     {XfaError::Kind::PacketNotFound, {"PacketNotFound", "XFA packet not found"}},
     {XfaError::Kind::Encrypted, {"Encrypted", "encrypted PDF"}},
     {XfaError::Kind::XmlParse, {"XmlParse", "XML parse error"}},
     {XfaError::Kind::FontError, {"FontError", "font error"}},
     {XfaError::Kind::LayoutError, {"LayoutError", "layout error"}},
     {XfaError::Kind::LayoutFailed, {"LayoutFailed", "layout failed"}},
     {XfaError::Kind::ParseFailed, {"ParseFailed", "XML parse failed"}},
     {XfaError::Kind::FormCalcError, {"FormCalcError", "FormCalc error"}},
     {XfaError::Kind::Io, {"Io", "IO error"}},
     {XfaError::Kind::RenderingPolicyUnsupported,
      {"RenderingPolicyUnsupported", "XFA rendering policy not supported"}},
     {XfaError::Kind::ExtractionFailed, {"ExtractionFailed", "XFA extraction failed"}},
     {XfaError::Kind::TemplateParse, {"TemplateParse", "Template parse error"}},
     {XfaError::Kind::BindingFailed, {"BindingFailed", "Data binding failed"}},
     {XfaError::Kind::LayoutFailedAt, {"LayoutFailedAt", "Layout failed at", "reason", "stage"}},
     {XfaError::Kind::RenderFailed, {"RenderFailed", "Render failed"}},
     {XfaError::Kind::FlattenFailed, {"FlattenFailed", "Flatten failed"}},
     {XfaError::Kind::UnsupportedFeature, {"UnsupportedFeature", "unsupported feature"}},
     {XfaError::Kind::UnsupportedHostCapability,
      {"UnsupportedHostCapability", "unsupported host capability", "capability"}},
     {XfaError::Kind::FieldNotFound, {"FieldNotFound", "XFA field not found"}},
     {XfaError::Kind::FieldReadOnly, {"FieldReadOnly", "XFA field is read-only"}},
     {XfaError::Kind::InvalidFieldValue,
      {"InvalidFieldValue", "invalid value for XFA field", "reason", "name"}},
     {XfaError::Kind::WritebackFailed, {"WritebackFailed", "XFA datasets writeback failed"}}}};

}  // namespace

// UnsupportedFeature with the detail "javascript" gives "unsupported feature: javascript".
// InvalidFieldValue with the subject "zip" and the detail "too long" gives "invalid value for XFA
// field zip: too long".
std::string XfaError::message() const {
  const Wording& wording = kWordings[kind];
  if (wording.subject_field.empty()) return fmt::format("{}: {}", wording.prefix, detail);
  return fmt::format("{} {}: {}", wording.prefix, subject, detail);
}

// The same InvalidFieldValue gives InvalidFieldValue { name: "zip", reason: "too long" }.
// UnsupportedHostCapability names its detail but has no subject, so only one field stands between
// the braces.
std::string XfaError::debug_text() const {
  const Wording& wording = kWordings[kind];
  const std::string quoted = support::debug_quoted(detail);
  if (wording.detail_field.empty()) return fmt::format("{}({})", wording.name, quoted);

  std::string fields = fmt::format("{}: {}", wording.detail_field, quoted);
  if (!wording.subject_field.empty()) {
    fields =
        fmt::format("{}: {}, {}", wording.subject_field, support::debug_quoted(subject), fields);
  }
  // Doubled braces print as single ones.
  return fmt::format("{} {{ {} }}", wording.name, fields);
}

}  // namespace pdf_xfa
