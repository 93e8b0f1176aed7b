#pragma once

#include <span>
#include <string>

#include "edit/pdf-forms/appearance/default_appearance.h"
#include "edit/pdf-forms/appearance/metrics.h"
#include "edit/pdf-forms/tree.h"

namespace tavorine_forms {

// How a field shows its text, in whichever of its widgets.
struct TextStyle {
  // Each widget repeats it, so one beyond the usual limit of names (ISO 32000-1, C.2) is not used.
  std::string_view font_name() const {
    constexpr size_t kMaxNameSize = 127;
    const auto& name = appearance.font_name;
    return name && name->size() <= kMaxNameSize ? std::string_view(*name) : "Helv";
  }

  DefaultAppearance appearance;
  // Of a single line only.
  Quadding alignment = Quadding::Left;
  bool multiline = false;
  // Above zero, a single line has each character in a cell of its own.
  int64_t comb_cells = 0;
};

// The content stream that shows `lines`, at least one and in WinAnsi codes, in a box at the origin.
std::string lay_out_text(std::span<const std::string> lines, const TextStyle& style, float width,
                         float height);

}  // namespace tavorine_forms
