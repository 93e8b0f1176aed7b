// On which side the text of a page starts, and the order in which the letters of its lines are
// read.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "api/pdf-engine/text/fragment.h"

namespace pdf_engine::text {

struct Direction {
  bool is_page_from_right = false;
  bool is_line_from_right = false;

  friend bool operator==(const Direction&, const Direction&) = default;
};

// By line. Nothing for a page without letters that are written from right to left.
using Directions = std::vector<std::optional<Direction>>;

// Whether most text is written from right to left, or nothing if none is.
std::optional<bool> starts_on_right(std::span<const TextSpan> spans);

// `lines` are in reading order.
Directions directions_of(std::span<const Line> lines, std::optional<bool> is_page_from_right);

// For the text of a line as it stands, from left to right, and the fragments that it joins, if any.
std::string in_logical_order(std::string text, std::optional<Direction> direction,
                             Fragments fragments = {});

}  // namespace pdf_engine::text
