#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace pdf_compliance {

// A part of ISO 19005 together with a conformance level.
enum class PdfALevel : uint8_t { A1a, A1b, A2a, A2b, A2u, A3a, A3b, A3u, A4, A4f, A4e };

inline constexpr PdfALevel kPdfALevels[] = {
    PdfALevel::A1a, PdfALevel::A1b, PdfALevel::A2a, PdfALevel::A2b, PdfALevel::A2u, PdfALevel::A3a,
    PdfALevel::A3b, PdfALevel::A3u, PdfALevel::A4,  PdfALevel::A4f, PdfALevel::A4e};

// From 1 to 4.
constexpr int part_of(PdfALevel level) {
  if (level >= PdfALevel::A4) return 4;
  if (level >= PdfALevel::A3a) return 3;
  return level >= PdfALevel::A2a ? 2 : 1;
}

// A capital letter, or nothing for plain PDF/A-4.
std::string_view conformance_of(PdfALevel level);

// "PDF/A-2B"
std::string level_name(PdfALevel level);

}  // namespace pdf_compliance
