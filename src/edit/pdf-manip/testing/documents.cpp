/*
 * Builds small PDFs in memory for tests to edit, and cuts down a font by running Python. A page is
 * made by adding the fonts and the content to one builder and loading what it builds. The content
 * can then be read back as text, or a session begun on the document.
 */
#include "edit/pdf-manip/testing/documents.h"

#include <stdexcept>

#include "base/fixtures/workspace.h"

namespace pdf_manip {

std::string add_fonts(fixtures::PdfBuilder& pdf) {
  // Each range maps its codes to the same numbers in Unicode, so <05D0> reads as U+05D0. Font H
  // needs this, as Identity-H and its Identity ordering tell no characters.
  const int map = pdf.add_stream("",
                                 "begincmap 1 begincodespacerange <0000> <FFFF> endcodespacerange "
                                 "3 beginbfrange <05D0> <05EA> <05D0> <0621> <064A> <0621>"
                                 " <0020> <005A> <0020>"
                                 " endbfrange endcmap");
  const int fonts = pdf.add(R"(<<
    /F1 << /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>
    /C << /Type /Font /Subtype /Type1 /BaseFont /Courier
          /Encoding << /Differences [1 /fi /acutecomb] >> >>
    /V << /Type /Font /Subtype /Type0 /BaseFont /Mincho /Encoding /UniJIS-UTF16-V
          /DescendantFonts [<< /Type /Font /Subtype /CIDFontType0 /BaseFont /Mincho
            /CIDSystemInfo << /Registry (Adobe) /Ordering (Japan1) /Supplement 4 >> >>] >>
    /H << /Type /Font /Subtype /Type0 /BaseFont /David /Encoding /Identity-H
          /DescendantFonts [<< /Type /Font /Subtype /CIDFontType2 /BaseFont /David
            /CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >> >>]
          /ToUnicode )" + fixtures::ref(map) +
                            " >> >>");
  // This is one entry of a resource dictionary, without the brackets around it. The reference
  // holds only in the builder that the fonts were added to.
  return "/Font " + fixtures::ref(fonts);
}

Document page_showing(std::string_view content) {
  fixtures::PdfBuilder pdf;
  pdf.add_page(content, add_fonts(pdf));
  return tavorine_morsane::load(pdf.build());
}

std::string first_page_content(const Document& document) {
  return std::string(
      support::as_text(document.get_page_content(document.page_ids().at(0)).value()));
}

// The script reads and writes in the workspace, so the text is written first and the font read
// before the workspace goes. With --retain-gids the numbers of dropped glyphs stay empty, and
// later glyphs do not move down.
std::string true_type_subset(std::string_view characters) {
  const fixtures::Workspace workspace;
  workspace.write("text", characters);
  workspace.run_python(R"(
from fontTools import subset
subset.main(["/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", "--text-file=text", "--retain-gids",
             "--drop-tables+=FFTM,GSUB,GPOS,MATH", "--output-file=font.ttf"])
)");
  return workspace.read("font.ttf");
}

text_edit::Result<text_edit::TextEditSession> text_edit::begin_text_edit(Document& document) {
  return begin_text_edit(document, {}, std::make_shared<const Overview>(document));
}

}  // namespace pdf_manip
