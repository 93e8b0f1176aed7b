#pragma once

#include <span>

#include "xfa/pdf-xfa/render/canvas.h"
#include "xfa/pdf-xfa/render/fonts.h"
#include "xfa/pdf-xfa/render/images.h"
#include "xfa/xfa-layout-engine/layout_dom.h"

namespace pdf_xfa::render {

// Draws the boxes of one page: of each its fill, its content, its children and then its border.
class Painter {
 public:
  // `room` is what the page's content and all images together may take, in bytes. Text that
  // costs time but need not leave any output is taken off it.
  Painter(const xfa_layout_engine::form::FormTree& tree, Canvas& canvas, FontResources& fonts,
          ImageResources& images, size_t& room)
      : tree_(tree), canvas_(canvas), fonts_(fonts), images_(images), room_(room) {}

  // False once the room is used up. `origin` is the top left corner of the boxes' parent.
  [[nodiscard]] bool paint(std::span<const xfa_layout_engine::layout::LayoutNode> boxes,
                           geometry::Point origin);

 private:
  struct Box;

  void paint_caption(const Box& box);
  void paint_content(const Box& box);
  void paint_field(const Box& box, std::string_view value);
  void paint_value(const Box& box, const xfa_layout_engine::layout::WrappedText& text);
  void paint_paragraphs(const Box& box, const xfa_layout_engine::layout::WrappedText& text);
  void paint_image(const std::optional<ImageResources::Image>& image, const geometry::Rect& area);

  const xfa_layout_engine::form::FormTree& tree_;
  Canvas& canvas_;
  FontResources& fonts_;
  ImageResources& images_;
  size_t& room_;
};

}  // namespace pdf_xfa::render
