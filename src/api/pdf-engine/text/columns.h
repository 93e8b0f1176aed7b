// Finding text that is set in columns, as in a journal or a newspaper.
#pragma once

#include <optional>

#include "api/pdf-engine/text/fragment.h"

namespace pdf_engine::text {

// A stretch of the page where two blocks of running text stand side by side.
struct Gutter {
  bool is_above(const Fragment& fragment) const { return fragment.y > top; }
  bool is_below(const Fragment& fragment) const { return fragment.y <= bottom; }

  double x;
  double top;
  double bottom;
};

// The gutter with the most text beside it. Blank stretches of `least_blank` part blocks.
std::optional<Gutter> find_gutter(Fragments region, double median_font_size, double least_blank);

}  // namespace pdf_engine::text
