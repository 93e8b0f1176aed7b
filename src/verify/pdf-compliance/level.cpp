/*
 * Puts a level into words: a table supplies the letter, and `level_name` joins it to the number
 * from `part_of`.
 */
#include "verify/pdf-compliance/level.h"

#include <fmt/core.h>

#include "base/support/enum_table.h"

namespace pdf_compliance {

// A new level needs a row here and the right place in the enumeration, because `part_of` compares
// by order. The views point to literals and stay valid.
std::string_view conformance_of(PdfALevel level) {
  using enum PdfALevel;
  static constexpr support::EnumTable<PdfALevel, std::string_view> kLetters = {{{A1a, "A"},
                                                                                {A1b, "B"},
                                                                                {A2a, "A"},
                                                                                {A2b, "B"},
                                                                                {A2u, "U"},
                                                                                {A3a, "A"},
                                                                                {A3b, "B"},
                                                                                {A3u, "U"},
                                                                                {A4, ""},
                                                                                {A4f, "F"},
                                                                                {A4e, "E"}}};
  return kLetters[level];
}

// A2u gives "PDF/A-2U"; A4 has an empty letter and gives "PDF/A-4".
std::string level_name(PdfALevel level) {
  return fmt::format("PDF/A-{}{}", part_of(level), conformance_of(level));
}

}  // namespace pdf_compliance
