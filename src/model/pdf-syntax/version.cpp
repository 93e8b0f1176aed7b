#include "model/pdf-syntax/version.h"

namespace pdf_syntax {

std::optional<PdfVersion> find_version(support::Bytes file) {
  constexpr size_t kWindow = 2000;
  constexpr std::string_view kMarker = "%PDF-";

  const std::string_view head = support::as_text(file).substr(0, kWindow);
  const size_t marker = head.find(kMarker);
  if (marker == std::string_view::npos) return std::nullopt;

  const std::string_view number = head.substr(marker + kMarker.size(), 3);
  if (number == "2.0") return PdfVersion::Pdf20;
  if (number >= "1.0" && number <= "1.7") return static_cast<PdfVersion>(10 + number[2] - '0');
  return std::nullopt;
}

}  // namespace pdf_syntax
