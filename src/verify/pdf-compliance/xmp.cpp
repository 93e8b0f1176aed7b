#include "verify/pdf-compliance/xmp.h"

#include <algorithm>
#include <pugixml.hpp>

#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "model/pdf-syntax/pdf.h"
#include "verify/pdf-compliance/check/context.h"
#include "verify/pdf-compliance/validate.h"

namespace pdf_compliance {
namespace {

// Tags and attributes. Each takes about a hundred bytes in the parsed tree.
constexpr ptrdiff_t kMaxMarkup = 4'000'000;

// A packet starts with "<" or a byte-order mark, so a wide encoding shows in its first two bytes.
bool is_wide(std::string_view packet) {
  if (packet.starts_with("\xFE\xFF") || packet.starts_with("\xFF\xFE")) return true;
  const size_t start = packet.find_first_not_of('\0');
  if (start > 3) return false;
  return packet.substr(start).starts_with("\xFE\xFF") ||
         (packet[start] == '<' && packet.substr(0, 2).find('\0') != std::string_view::npos);
}

// The first value in document order, whether it is written as an attribute or as an element.
std::string_view find_property(const pugi::xml_document& document, const char* name) {
  const pugi::xml_node node = document.find_node([&](pugi::xml_node candidate) {
    return std::string_view(candidate.name()) == name || candidate.attribute(name);
  });
  const bool is_element = std::string_view(node.name()) == name;
  return support::trim(is_element ? node.text().get() : node.attribute(name).value());
}

std::optional<PdfALevel> level_from(std::string_view part, std::string_view conformance) {
  constexpr PdfALevel kPlainest[] = {PdfALevel::A1b, PdfALevel::A2b, PdfALevel::A3b, PdfALevel::A4};
  if (part.size() != 1 || part[0] < '1' || part[0] > '4') return std::nullopt;
  const int number = part[0] - '0';
  for (const PdfALevel level : kPdfALevels) {
    if (part_of(level) == number && conformance_of(level) == conformance) return level;
  }
  return kPlainest[number - 1];
}

}  // namespace

Identification read_identification(support::Bytes packet) {
  const std::string_view text = support::as_text(packet);
  if (is_wide(text)) return {.is_wide = true};

  if (std::ranges::count_if(text, [](char c) { return c == '<' || c == '='; }) > kMaxMarkup) {
    return {};
  }

  pugi::xml_document document;
  if (!support::is_valid_utf8(text) ||
      !document.load_buffer(text.data(), text.size(), pugi::parse_default, pugi::encoding_utf8)) {
    return {};
  }
  return {level_from(find_property(document, "pdfaid:part"),
                     find_property(document, "pdfaid:conformance"))};
}

std::optional<PdfALevel> detect_pdfa_level(const pdf_syntax::Pdf& pdf) {
  const auto metadata = pdf.xref().catalog().get<pdf_syntax::Stream>("Metadata");
  const auto packet = metadata ? check::decode(*metadata) : std::nullopt;
  return packet ? read_identification(*packet).level : std::nullopt;
}

}  // namespace pdf_compliance
