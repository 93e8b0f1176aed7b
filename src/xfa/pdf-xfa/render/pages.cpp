/*
 * Turns each laid-out page into a page object and joins them under one page tree and catalog. Each
 * page gets a canvas of its own, while fonts, images and the byte budget are shared, so a later
 * page has only what the earlier ones left. A failure on one page gives up the whole document.
 */
#include "xfa/pdf-xfa/render/pages.h"

#include "xfa/pdf-xfa/render/painter.h"

namespace pdf_xfa::render {
namespace {

using namespace tavorine_morsane;

constexpr size_t kMaxOutput = 256 << 20;

// NaN fails both comparisons, so it is turned down as well.
bool is_page_side(double points) { return points >= 1 && points <= 14'400; }

}  // namespace

pdf_xfa::Result<Document> draw_pages(const xfa_layout_engine::layout::LayoutDom& layout,
                                     const xfa_layout_engine::form::FormTree& tree) {
  Document document;
  // Each page refers to these two objects before their contents are known, so they are added as
  // nulls to get their ids and are filled in after the loop.
  const ObjectId page_tree = document.add_object(Null());
  const ObjectId resources = document.add_object(Null());
  FontResources fonts;
  ImageResources images(document);

  Array kids;
  size_t room = kMaxOutput;
  for (const auto& page : layout.pages) {
    if (!is_page_side(page.width) || !is_page_side(page.height)) {
      return pdf_xfa::fail(XfaError::Kind::RenderFailed, "page size out of range");
    }
    Canvas canvas(page.height);
    if (!Painter(tree, canvas, fonts, images, room).paint(page.nodes, {})) {
      return pdf_xfa::fail(XfaError::Kind::RenderFailed, "the drawn form is too large");
    }
    // Counted before compression. Images are not taken off here, since paint adds their running
    // total to the content at each check.
    room -= canvas.content().size();
    Stream content({}, canvas.content());
    content.compress_with_level(1);
    kids.emplace_back(
        document.add_object(Dictionary{{"Type", "Page"},
                                       {"Parent", page_tree},
                                       {"MediaBox", geometry::Rect{0, 0, page.width, page.height}},
                                       {"Resources", resources},
                                       {"Contents", document.add_object(std::move(content))}}));
  }

  // Has to come after the loop, as the fonts are collected while the pages are painted.
  Dictionary font_resources = fonts.write(document);
  document.set_object(resources, Dictionary{{"Font", std::move(font_resources)},
                                            {"XObject", std::move(images).take()}});
  document.set_object(page_tree,
                      Dictionary{{"Type", "Pages"}, {"Count", kids.size()}, {"Kids", kids}});
  document.trailer.set("Root",
                       document.add_object(Dictionary{{"Type", "Catalog"}, {"Pages", page_tree}}));
  return document;
}

}  // namespace pdf_xfa::render
