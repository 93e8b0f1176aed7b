#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "edit/pdf-forms/locate.h"

namespace tavorine_forms {

// What a /DA string says. Every number is finite.
struct DefaultAppearance {
  // Without its slash, and with its escapes decoded.
  std::optional<std::string> font_name;
  // Zero or less asks for a size that fits the widget.
  float font_size = 0;
  std::vector<float> colour_components;
  // "g", "rg" or "k".
  std::optional<std::string> colour_operator;
};

// The operation that sets the colour: black if none is given.
void append_colour(std::string& out, const DefaultAppearance& appearance);

// Of several fonts or colours the last counts, and all else is ignored.
DefaultAppearance parse_da(std::string_view text);
// The one of a widget, of its field or of the form.
DefaultAppearance default_appearance(const Document& document, const Located& field,
                                     ObjectId widget);

}  // namespace tavorine_forms
