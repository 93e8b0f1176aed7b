#include "api/pdf-engine/xfa_pages.h"

#include <algorithm>

#include "base/support/unicode.h"
#include "xfa/xfa-dom-resolver/xml.h"

namespace pdf_engine {
namespace {

bool is_left_to_the_client(std::string_view config) {
  const auto document = xfa_dom_resolver::xml::Document::parse(config);
  return document && std::ranges::any_of(document->root().subtree(), [](const auto& node) {
           const std::string text(support::trim(node.all_text()));
           return (node.name() == "renderPolicy" && text == "client") ||
                  (node.name() == "dynamicRender" && text == "required");
         });
}

bool has_field_to_fill_in(const pdf_syntax::Page& page) {
  return std::ranges::any_of(page.annots(), [](const pdf_syntax::Dict& annotation) {
    const auto rect = annotation.get<geometry::Rect>("Rect");
    return annotation.get<pdf_syntax::Name>("Subtype") == "Widget" && rect && !rect->is_empty();
  });
}

}  // namespace

bool is_drawn_anew(const pdf_syntax::Pdf& pdf, const pdf_xfa::extract::XfaPackets& packets) {
  if (const auto answer = pdf.xref().catalog().get<bool>("NeedsRendering")) return *answer;
  return is_left_to_the_client(packets.find("config").value_or("")) &&
         (pdf.pages().empty() || !has_field_to_fill_in(pdf.pages()[0]));
}

bool makes_room_for_form(const raster::Pixmap& page, const raster::Pixmap& first_page) {
  const auto is_white = [](raster::Pixel pixel) { return pixel == raster::kWhite; };
  return std::ranges::all_of(page.values(), is_white) ||
         (page.area() == first_page.area() &&
          std::ranges::equal(page.values(), first_page.values()));
}

}  // namespace pdf_engine
