/*
 * Writes font dictionaries around embedded sample programs and returns references to them, ready
 * for a page's /Font resources. Each font is built from the inside out: the descriptor with its
 * program, then the font that refers to it, and for a composite font the Type 0 dictionary on top.
 * The caller's entries come last in each dictionary, so they override the defaults, as "/Flags 4"
 * does "/Flags 32".
 */
#include "verify/pdf-compliance/testing/font_file.h"

#include <fmt/core.h>

#include "draw/pdf-interpret/font/testing/sample_fonts.h"

namespace pdf_compliance {
namespace {

using pdf_interpret::font::sample_font;

std::string add(ConformingFile& file, const std::string& entries) {
  return fixtures::ref(pdf_interpret::font::add_with_streams(file, "<< " + entries + " >>"));
}

// An empty `program` leaves the font without an embedded file. CFF programs are added here because
// their stream needs a /Subtype; the others stay in the text as "@" and their name, which `add`
// passes on.
std::string descriptor(ConformingFile& file, std::string_view program, std::string_view entries) {
  std::string embedding;
  if (program.ends_with("Cff")) {
    // Only the exact name "Cff" is a simple font program; a longer name such as "CidCff" counts as
    // CID-keyed.
    const char* subtype = program == "Cff" ? "/Subtype /Type1C" : "/Subtype /CIDFontType0C";
    embedding = "/FontFile3 " + fixtures::ref(file.add_stream(subtype, sample_font(program)));
  } else if (!program.empty()) {
    embedding = fmt::format("/FontFile{} @{}", program == "Type1" ? "" : "2", program);
  }
  return add(file, fmt::format("/Type /FontDescriptor /Flags 32 {} {}", embedding, entries));
}

}  // namespace

std::string simple_font(ConformingFile& file, std::string_view program, std::string_view entries,
                        std::string_view descriptor_entries) {
  // /Widths needs one number for each code from 32 to 65: 520 for the space, 32 times 510 for 33
  // to 64, and the 600 appended below for "A", 34 in all. Change the range and /FirstChar and
  // /LastChar together.
  std::string widths = "520";
  for (int code = 33; code < 65; ++code) widths += " 510";
  return add(file, fmt::format("/Type /Font /Subtype /{} /BaseFont /Sample /FontDescriptor {} "
                               "/Encoding /WinAnsiEncoding /FirstChar 32 /LastChar 65 "
                               "/Widths [{} 600] {}",
                               program.ends_with("TrueType") ? "TrueType" : "Type1",
                               descriptor(file, program, descriptor_entries), widths, entries));
}

// Identity-H reads two-byte codes as CIDs, so <0022> shows CID 34. /W uses both of its notations,
// a list for CID 3 and a range for CID 34, each with a width of 600.
std::string composite_font(ConformingFile& file, std::string_view program, std::string_view entries,
                           std::string_view cid_font_entries, std::string_view descriptor_entries) {
  const std::string cid_font = add(
      file, fmt::format("/Type /Font /Subtype /CIDFontType{} /BaseFont /Sample /FontDescriptor {} "
                        "/CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >> "
                        "/CIDToGIDMap /Identity /W [3 [600] 34 34 600] {}",
                        program == "CidCff" ? 0 : 2, descriptor(file, program, descriptor_entries),
                        cid_font_entries));
  return add(file, fmt::format("/Type /Font /Subtype /Type0 /Encoding /Identity-H "
                               "/DescendantFonts [{}] {}",
                               cid_font, entries));
}

// `content` needs only operators that show text, as BT, Tf and ET are put around it. A second
// /Font in `resources` would replace the one with /F.
int add_text_page(ConformingFile& file, std::string_view font, std::string_view content,
                  std::string_view resources) {
  return file.add_page(fmt::format("BT /F 12 Tf {} ET", content),
                       fmt::format("/Font << /F {} >> {}", font, resources));
}

}  // namespace pdf_compliance
