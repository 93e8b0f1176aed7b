/*
 * Reads the widths of a simple font into a table by character code.
 */
#include "draw/pdf-interpret/font/simple/widths.h"

namespace pdf_interpret::font {

std::optional<WidthTable> read_widths(const pdf_syntax::Dict& font,
                                      const pdf_syntax::Dict& descriptor) {
  WidthTable table;
  if (descriptor.contains_key("MissingWidth")) {
    table.missing_width = descriptor.get<float>("MissingWidth").value_or(0);
  }
  const auto first = font.get<uint64_t>("FirstChar");
  const auto last = font.get<uint64_t>("LastChar");
  const auto widths = font.get<pdf_syntax::Array>("Widths");
  if (!first || !last || !widths) return table;
  if (*last < *first) return std::nullopt;

  table.exists = true;
  auto elements = widths->flex_iter();
  // Codes above 255 are ignored. An array that is too short, or an element that is no number, ends
  // the reading, and the codes left over fall back on /MissingWidth.
  for (uint64_t code = *first; code <= *last && code < table.widths.size(); ++code) {
    table.widths[code] = elements.next<float>();
    if (!table.widths[code]) break;
  }
  return table;
}

}  // namespace pdf_interpret::font
