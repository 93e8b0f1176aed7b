#pragma once

#include <set>
#include <span>
#include <string>

#include "edit/pdf-forms/appearance/default_appearance.h"
#include "edit/pdf-forms/tree.h"
#include "edit/pdf-manip/fonts/text_font.h"

namespace tavorine_forms {

// How a field shows its lines, in whichever of its widgets.
struct TextStyle {
  // Each widget repeats it, so one beyond the usual limit of names (ISO 32000-1, C.2) is not used.
  std::string_view font_name() const {
    constexpr size_t kMaxNameSize = 127;
    const auto& name = appearance.font_name;
    return name && name->size() <= kMaxNameSize ? std::string_view(*name) : "Helv";
  }

  enum class Layout { SingleLine, Paragraphs, List };

  DefaultAppearance appearance;
  Layout layout = Layout::SingleLine;
  Quadding alignment = Quadding::Left;
  // Of a single line only. Above zero, each character has a cell of its own.
  int64_t comb_cells = 0;
  // These two are of a list: the lines that are marked, and the one at the top. If no mark is in
  // sight from there, the first one is.
  std::set<size_t> marked;
  size_t top = 0;
};

// A widget's box, with its corner at the origin.
struct TextBox {
  float width;
  float height;
  float inset;  // of the text
};

// The content stream that shows `lines`, all within `font`. Only a list may have none.
std::string lay_out_text(std::span<const std::string> lines, const TextStyle& style,
                         const pdf_manip::TextFont& font, const TextBox& box);

}  // namespace tavorine_forms
