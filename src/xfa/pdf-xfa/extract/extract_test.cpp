/*
 * Checks packet extraction from two sides: parse_xfa_xml on bare text, and whole PDF files that
 * PdfBuilder assembles in memory. The extract helper puts an XFA entry under the catalog's
 * AcroForm and goes through extract_xfa_from_bytes, so those tests cover opening, reading and the
 * fallback search together. Streams are added first, because the entry refers to them by the
 * numbers that add_stream returns.
 */
#include "xfa/pdf-xfa/extract/extract.h"

#include <gmock/gmock.h>

#include "base/fixtures/pdf_builder.h"
#include "base/support/deflate.h"

namespace pdf_xfa::extract {
namespace {

using fixtures::PdfBuilder;
using fixtures::ref;
using testing::ElementsAre;

// Takes the builder by value, so a test can go on adding streams to its own and build again.
Result<XfaPackets> extract(PdfBuilder pdf, const std::string& entry) {
  pdf.add_page("");
  pdf.catalog_entries = "/AcroForm << " + entry + " >>";
  return extract_xfa_from_bytes(pdf_syntax::PdfData(support::to_vector(pdf.build())));
}

TEST(Packets, AreTheChildrenOfTheRoot) {
  const std::string config = "<config\n><template\n><base/></template\n></config\n>";
  // Quoted values, an instruction, a comment and a CDATA section hold decoys that would end the
  // element early if they counted as tags. The inner template closes first, so depth matters too.
  const std::string form =
      "<template a='/>' b=\">\"\n><?pi </template> ?><!-- </template> -->"
      "<template><![CDATA[</template>]]></template></template\n>";
  const std::string text =
      "<!-- <x> --><xdp:xdp\n>" + config + form + "<xfa:datasets\n/></xdp:xdp\n><late/>";

  const XfaPackets packets = parse_xfa_xml(text);
  EXPECT_THAT(packets.packets, ElementsAre(Packet{"config", config}, Packet{"template", form},
                                           Packet{"datasets", "<xfa:datasets\n/>"}));
  EXPECT_EQ(packets.full_xml, text);

  // A packet that is cut off is dropped, and those before it stay.
  for (size_t size = 0; size < text.size(); ++size) {
    // The template appears from the length at which its end tag is whole.
    EXPECT_EQ(parse_xfa_xml(text.substr(0, size)).template_xml().has_value(),
              size >= text.find(form) + form.size());
  }
}

TEST(Extract, ReadsPairsAndPassesOverDamagedOnes) {
  PdfBuilder pdf;
  const int form = pdf.add_stream("", "<template/>");
  const int binary = pdf.add_stream("", "\xFF");
  // The 7 is no name, (odd) has no partner, and the byte FF is not valid UTF-8. A packet may be a
  // string instead of a stream.
  const auto packets = extract(
      pdf, "/XFA [7 (template) " + ref(form) + " (bad) " + ref(binary) + " /config (<c/>) (odd)]");
  EXPECT_THAT(packets->packets,
              ElementsAre(Packet{"template", "<template/>"}, Packet{"config", "<c/>"}));
}

TEST(Extract, ReplacesStubDataByTheDatasetsElementOfAnotherStream) {
  const std::string stub = "<xfa:datasets/>";
  const std::string data = "<xfa:datasets><a>1</a></xfa:datasets>";
  PdfBuilder pdf;
  const std::string entry =
      "/XFA " + ref(pdf.add_stream("", "<xdp:xdp><template/>" + stub + "</xdp:xdp>"));
  EXPECT_EQ(extract(pdf, entry)->datasets(), stub);
  pdf.add_stream("", "<wrapper>" + data + "</wrapper>");
  EXPECT_EQ(extract(pdf, entry)->datasets(), data);
}

TEST(Extract, SearchesTheFileWhenTheEntryIsADecompressionBomb) {
  // Inflates to 257 MiB, one more than StreamReader's limit.
  const auto once = support::deflate(support::as_bytes(std::string(257 << 20, ' ')), 1);
  PdfBuilder pdf;
  pdf.add_stream("", "<xdp:xdp><template/></xdp:xdp>");
  const int bomb = pdf.add_stream("/Filter /FlateDecode", support::as_text(once));
  EXPECT_EQ(extract(pdf, "/XFA " + ref(bomb))->template_xml(), "<template/>");
}

TEST(Extract, SaysWhyItFails) {
  const XfaError missing = extract({}, "").error();
  EXPECT_EQ(missing.message(), "XFA packet not found: no XFA content found");
  EXPECT_EQ(missing.debug_text(), R"(PacketNotFound("no XFA content found"))");
  EXPECT_EQ(
      extract_xfa_from_bytes(pdf_syntax::PdfData(support::to_vector("junk"))).error().message(),
      "failed to load PDF: Invalid");

  const XfaError staged{XfaError::Kind::LayoutFailedAt, "no room", "flow"};
  EXPECT_EQ(staged.message(), "Layout failed at flow: no room");
  EXPECT_EQ(staged.debug_text(), R"(LayoutFailedAt { stage: "flow", reason: "no room" })");
}

}  // namespace
}  // namespace pdf_xfa::extract
