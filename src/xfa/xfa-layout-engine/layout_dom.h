// A form laid out as pages of boxes. Lengths are in points; y grows downward.
//
// All of it borrows from the form tree, which must outlive it unchanged. Whatever else is known of
// a box (name, style, margins, caption, items) is read from the tree through `form_node`.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "xfa/xfa-layout-engine/form.h"

namespace xfa_layout_engine::layout {

// A text draw that is empty or has children.
struct TextContent {
  std::string_view text;
};

// A field that is empty, has children or holds an image.
struct FieldContent {
  std::string_view value;  // as displayed
  double font_size = 0;
  text::FontFamily font_family = text::FontFamily::SansSerif;
  text::TextAlign h_align = text::TextAlign::Left;
  form::FieldKind field_kind = form::FieldKind::TextEdit;
};

// The text of a draw, or the display value of a field, wrapped to the box less its margins, border,
// paragraph margins and the reserve of a caption at its side. Of a text that runs over several
// pages, each box has its own lines. Passwords and the values of check buttons arrive here too:
// look at the node's `field_kind` before printing them.
struct WrappedText {
  std::span<const text::TextLine> lines;
  text::TextRuns runs;  // of the whole text
  double space_above = 0;
  double space_below = 0;
  bool is_field = false;
};

struct ImageContent {
  support::Bytes data;  // the same address in every box that shows this image
  std::string_view mime_type;
};

// A container has no content.
using LayoutContent = std::variant<std::monostate, TextContent, FieldContent, WrappedText,
                                   ImageContent, form::Line, form::Rectangle, form::Arc>;

struct LayoutNode {
  // Several boxes have the same one when a node is repeated, or cut between pages.
  form::FormNodeId form_node = 0;
  // The top-left corner, from that of the parent box or of the page. The parent's margins are
  // already included, whatever its layout.
  double x = 0;
  double y = 0;
  // The outer size, margins included. A hostile form can make any of these four not finite.
  double width = 0;
  double height = 0;
  LayoutContent content;
  std::vector<LayoutNode> children;
};

// Whether the box or any box inside it has content.
bool has_visible_content(const LayoutNode& node);

struct LayoutPage {
  // In painting order: the page area's fixed content, the overflow leader and trailer, the body.
  std::vector<LayoutNode> nodes;
  double width = 0;
  double height = 0;
  bool runtime_instantiated = false;  // as its page area
};

struct LayoutDom {
  std::vector<LayoutPage> pages;
  std::shared_ptr<const void> text_storage;  // keeps the boxes' lines and values alive
};

// How full a page is.
struct PageProfile {
  std::optional<std::string> first_remaining;  // describes the first node left for a later page
  double content_area_height = 0;              // available to the body
  double used_height = 0;
  uint32_t page_number = 0;  // left to the caller
  bool overflowed = false;
};

struct LayoutProfile {
  std::vector<PageProfile> pages;  // parallel to those of the LayoutDom
};

}  // namespace xfa_layout_engine::layout
