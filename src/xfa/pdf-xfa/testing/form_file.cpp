/*
 * Builds sample input for tests: a small invoice form as XDP text, and a PDF file that carries
 * such text as its XFA form.
 */
#include "xfa/pdf-xfa/testing/form_file.h"

#include <fmt/core.h>

#include "base/fixtures/pdf_builder.h"

namespace pdf_xfa {

std::string form_file(std::string_view xdp) {
  fixtures::PdfBuilder pdf;
  // The page itself has only this placeholder. The form is found through the catalog, whose XFA
  // entry refers to the stream with the XDP.
  pdf.add_page("BT /F 12 Tf 20 100 Td (Please wait) Tj ET",
               "/Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> >>");
  pdf.catalog_entries = fmt::format("/NeedsRendering true /AcroForm << /Fields [] /XFA {} >>",
                                    fixtures::ref(pdf.add_stream("", xdp)));
  return pdf.build();
}

std::string invoice_xdp(int rows, std::string_view master_page, std::string_view closing) {
  std::string data;
  // Row n has the price n, so three rows have a total of 6. With no rows the data is an empty
  // invoice, which the template's minimum of zero allows.
  for (int row = 1; row <= rows; ++row) {
    data += fmt::format("<row><what>item {0}</what><price>{0}</price></row>", row);
  }
  // The two extra pieces go in unescaped, so they must be template markup: the first ends the page
  // area, the second follows the total field. The content area is 230 points high and thus holds
  // at most fourteen rows of 16, so more rows test the page break.
  return fmt::format(R"(<xdp:xdp xmlns:xdp="http://ns.adobe.com/xdp/">
<template xmlns="http://www.xfa.org/schema/xfa-template/3.3/">
<subform name="invoice" layout="tb">
  <pageSet><pageArea name="sheet">
    <medium short="300pt" long="400pt" orientation="landscape"/>
    <contentArea x="20pt" y="50pt" w="360pt" h="230pt"/>{}
  </pageArea></pageSet>
  <subform layout="table" columnWidths="240pt 120pt">
    <subform name="row" layout="row"><occur min="0" max="-1"/>
      <field name="what" minH="16pt"><border><edge thickness="0.5pt"/></border>
        <margin leftInset="3pt"/><para vAlign="middle"/></field>
      <field name="price" minH="16pt"><ui><numericEdit/></ui><margin rightInset="3pt"/>
        <border><edge thickness="0.5pt"/><fill><color value="230,240,255"/></fill></border>
        <para hAlign="right" vAlign="middle"/></field>
    </subform>
  </subform>
  <field name="total" w="200pt" h="16pt"><font typeface="Times" weight="bold"/>
    <caption reserve="60pt"><value><text>Total</text></value></caption>
    <calculate><script>Sum(row[*].price)</script></calculate></field>{}
</subform></template>
<xfa:datasets xmlns:xfa="http://www.xfa.org/schema/xfa-data/1.0/"><xfa:data>
  <invoice>{}</invoice>
</xfa:data></xfa:datasets></xdp:xdp>)",
                     master_page, closing, data);
}

}  // namespace pdf_xfa
