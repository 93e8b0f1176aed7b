#include "api/pdf-engine/xfa_pages.h"

#include <algorithm>

#include "base/support/unicode.h"
#include "xfa/xfa-dom-resolver/xml.h"

namespace pdf_engine {
namespace {

bool is_left_to_the_client(std::string_view config) {
  const auto document = xfa_dom_resolver::xml::Document::parse(config);
  return document && std::ranges::any_of(document->root().subtree(), [](const auto& node) {
           return node.name() == "renderPolicy" && support::trim(node.all_text()) == "client";
         });
}

}  // namespace

bool is_drawn_anew(const pdf_syntax::Pdf& pdf, const pdf_xfa::extract::XfaPackets& packets) {
  const auto is_asked_for = pdf.xref().catalog().get<bool>("NeedsRendering");
  return is_asked_for ? *is_asked_for : is_left_to_the_client(packets.find("config").value_or(""));
}

bool makes_room_for_form(const raster::Pixmap& page, const raster::Pixmap& first_page) {
  const auto is_white = [](raster::Pixel pixel) { return pixel == raster::kWhite; };
  return std::ranges::all_of(page.values(), is_white) ||
         (page.area() == first_page.area() &&
          std::ranges::equal(page.values(), first_page.values()));
}

}  // namespace pdf_engine
