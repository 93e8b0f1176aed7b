/*
 * Decides whether an XFA form is drawn in place of the stored pages, and which of those make way
 * for it. The evidence is taken in steps, each able to end the search: the catalog entry, the
 * configuration, then the pages. The first page is interpreted on a device that paints nothing and
 * only notes what kinds of things arrive, while later pages are left to the caller's callback.
 */
#include "api/pdf-engine/xfa_pages.h"

#include <algorithm>
#include <ranges>

#include "base/support/unicode.h"
#include "draw/pdf-interpret/context.h"
#include "draw/pdf-interpret/device.h"
#include "draw/pdf-interpret/interpret/page.h"
#include "xfa/xfa-dom-resolver/xml.h"

namespace pdf_engine {
namespace {

// One matching element anywhere in the tree is enough. A configuration that does not parse counts
// as a no.
bool is_left_to_the_client(std::string_view config) {
  const auto document = xfa_dom_resolver::xml::Document::parse(config);
  return document && std::ranges::any_of(document->root().subtree(), [](const auto& node) {
           const std::string_view text = support::trim(node.text().value_or(""));
           return (node.name() == "renderPolicy" && text == "client") ||
                  (node.name() == "dynamicRender" && text == "required");
         });
}

// Notes what kinds of things are drawn.
class Inventory final : public pdf_interpret::NullDevice {
 public:
  // A page that draws nothing fails this too, since it takes at least one glyph.
  bool is_only_text() const { return has_text_ && !has_graphics_; }

  void draw_path(const geometry::Path&, const geometry::Affine&, const pdf_interpret::Paint&,
                 const pdf_interpret::PathDrawMode&) override {
    has_graphics_ = true;
  }
  void draw_glyph(const pdf_interpret::font::Glyph&, const geometry::Affine&,
                  const geometry::Affine&, const pdf_interpret::Paint&,
                  const pdf_interpret::GlyphDrawMode&) override {
    has_text_ = true;
  }
  void draw_image(const pdf_interpret::Image&, const geometry::Affine&) override {
    has_graphics_ = true;
  }

 private:
  bool has_text_ = false;
  bool has_graphics_ = false;
};

bool has_field_to_fill_in(const pdf_syntax::Page& page) {
  return std::ranges::any_of(page.annots(), [](const pdf_syntax::Dict& annotation) {
    const auto rect = annotation.get<geometry::Rect>("Rect");
    // A widget whose rectangle is missing or empty takes up no room on the page, so it does not
    // count.
    return annotation.get<pdf_syntax::Name>("Subtype") == "Widget" && rect && !rect->is_empty();
  });
}

// Whether the page says no more than that the form is still to come.
bool is_notice(const pdf_syntax::Page& page) {
  // Asked separately because the page is interpreted without its annotations, so the inventory
  // would never see a field.
  if (has_field_to_fill_in(page)) return false;
  const auto [width, height] = page.render_dimensions();
  pdf_interpret::Context context(pdf_interpret::initial_transform(page, false),
                                 {0, 0, width, height}, page.xref(), {.render_annotations = false});
  Inventory inventory;
  pdf_interpret::interpret_page(page, context, inventory);
  return inventory.is_only_text();
}

}  // namespace

bool is_drawn_anew(const pdf_syntax::Pdf& pdf, const pdf_xfa::extract::XfaPackets& packets,
                   support::FunctionRef<bool(size_t)> makes_room) {
  // An entry of false is an answer as well, and ends the search before the configuration is read.
  if (const auto answer = pdf.xref().catalog().get<bool>("NeedsRendering")) return *answer;
  if (!is_left_to_the_client(packets.find("config").value_or(""))) return false;
  // The check for an empty list has to precede `pages[0]`. With one page the range from 1 is empty
  // and the notice alone decides; with three, the callback is asked about 1 and then 2, and a
  // refusal stops it.
  const auto& pages = pdf.pages();
  return pages.empty() ||
         (is_notice(pages[0]) &&
          std::ranges::all_of(std::views::iota(size_t{1}, pages.size()), makes_room));
}

// A white page passes whatever its size. Any other has to match the first in every pixel.
bool makes_room_for_form(const raster::Pixmap& page, const raster::Pixmap& first_page) {
  const auto is_white = [](raster::Pixel pixel) { return pixel == raster::kWhite; };
  return std::ranges::all_of(page.values(), is_white) ||
         (page.area() == first_page.area() &&
          std::ranges::equal(page.values(), first_page.values()));
}

}  // namespace pdf_engine
