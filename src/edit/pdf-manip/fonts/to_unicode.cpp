/*
 * Puts together the text of a CMap that leads from codes to Unicode: a fixed head, the code
 * spaces, the mappings in blocks, and a fixed end.
 */
#include "edit/pdf-manip/fonts/to_unicode.h"

#include <fmt/core.h>

#include <algorithm>

namespace pdf_manip {

std::string to_unicode_cmap(std::span<const std::string> codespaces, size_t count,
                            support::FunctionRef<std::string(size_t index)> mapping) {
  // The format allows at most 100 entries between beginbfchar and endbfchar, and each block states
  // its count first. So 250 mappings make blocks of 100, 100 and 50, and a count of 0 makes none.
  constexpr size_t kMaxMappingsPerBlock = 100;
  std::string cmap =
      "/CIDInit /ProcSet findresource begin\n"
      "12 dict begin\n"
      "begincmap\n"
      "/CIDSystemInfo\n"
      "<< /Registry (Adobe) /Ordering (UCS) /Supplement 0 >> def\n"
      "/CMapName /Adobe-Identity-UCS def\n"
      "/CMapType 2 def\n";
  cmap += fmt::format("{} begincodespacerange\n", codespaces.size());
  for (const std::string& codespace : codespaces) cmap.append(codespace) += '\n';
  cmap += "endcodespacerange\n";
  for (size_t start = 0; start < count; start += kMaxMappingsPerBlock) {
    const size_t end = std::min(start + kMaxMappingsPerBlock, count);
    cmap += fmt::format("{} beginbfchar\n", end - start);
    // Asked for once for each index, in ascending order.
    for (size_t i = start; i < end; ++i) cmap.append(mapping(i)) += '\n';
    cmap += "endbfchar\n";
  }
  cmap += "endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend\n";
  return cmap;
}

}  // namespace pdf_manip
