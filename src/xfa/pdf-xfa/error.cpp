#include "xfa/pdf-xfa/error.h"

#include <fmt/core.h>

#include <string_view>

#include "base/support/unicode.h"

namespace pdf_xfa {
namespace {

struct Wording {
  std::string_view name;
  std::string_view prefix;
  // The names of the payloads, where they have any.
  std::string_view detail_field = {};
  std::string_view subject_field = {};
};

// In the order of XfaError::Kind.
constexpr Wording kWordings[] = {
    {"LoadFailed", "failed to load PDF"},
    {"PacketNotFound", "XFA packet not found"},
    {"Encrypted", "encrypted PDF"},
    {"XmlParse", "XML parse error"},
    {"FontError", "font error"},
    {"LayoutError", "layout error"},
    {"LayoutFailed", "layout failed"},
    {"ParseFailed", "XML parse failed"},
    {"FormCalcError", "FormCalc error"},
    {"Io", "IO error"},
    {"RenderingPolicyUnsupported", "XFA rendering policy not supported"},
    {"ExtractionFailed", "XFA extraction failed"},
    {"TemplateParse", "Template parse error"},
    {"BindingFailed", "Data binding failed"},
    {"LayoutFailedAt", "Layout failed at", "reason", "stage"},
    {"RenderFailed", "Render failed"},
    {"FlattenFailed", "Flatten failed"},
    {"UnsupportedFeature", "unsupported feature"},
    {"UnsupportedHostCapability", "unsupported host capability", "capability"},
    {"FieldNotFound", "XFA field not found"},
    {"FieldReadOnly", "XFA field is read-only"},
    {"InvalidFieldValue", "invalid value for XFA field", "reason", "name"},
    {"WritebackFailed", "XFA datasets writeback failed"},
};
static_assert(std::size(kWordings) == static_cast<size_t>(XfaError::Kind::WritebackFailed) + 1);

}  // namespace

std::string XfaError::message() const {
  const Wording& wording = kWordings[static_cast<size_t>(kind)];
  if (wording.subject_field.empty()) return fmt::format("{}: {}", wording.prefix, detail);
  return fmt::format("{} {}: {}", wording.prefix, subject, detail);
}

std::string XfaError::debug_text() const {
  const Wording& wording = kWordings[static_cast<size_t>(kind)];
  const std::string quoted = support::debug_quoted(detail);
  if (wording.detail_field.empty()) return fmt::format("{}({})", wording.name, quoted);

  std::string fields = fmt::format("{}: {}", wording.detail_field, quoted);
  if (!wording.subject_field.empty()) {
    fields =
        fmt::format("{}: {}, {}", wording.subject_field, support::debug_quoted(subject), fields);
  }
  return fmt::format("{} {{ {} }}", wording.name, fields);
}

}  // namespace pdf_xfa
