// The rows of a table that ruled lines part. Where its cells are centred, or stand at the bottom,
// nothing else tells which lines belong to one row.
#pragma once

#include <span>
#include <utility>
#include <vector>

#include "api/pdf-engine/text/fragment.h"
#include "base/geometry/rect.h"

namespace pdf_engine::text {

// A level line on the page, or an edge of a painted area.
struct Rule {
  Extent extent;
  double y;
};

// The level lines of a page, as they are painted.
class RuleCollector {
 public:
  // Takes the bounds of a rectangle or a line.
  void add(const geometry::Rect& painted);
  std::vector<Rule> finish() && { return std::move(rules_); }

 private:
  void add_rule(const Rule& rule);

  std::vector<Rule> rules_;
};

// What two rules of the same length enclose.
struct RuledRow {
  Extent extent;
  double top;
  double bottom;
  bool is_parted;  // at one side, by a rule that does not reach the other
};

// From top to bottom.
std::vector<RuledRow> find_ruled_rows(std::span<const Rule> rules);

// Appends the region's lines to `out`: cell by cell in ruled rows, and elsewhere as
// `band_based_blocks` has them.
void read_ruled_region(Fragments region, std::span<const RuledRow> rows, double median_font_size,
                       std::vector<Line>& out);

// The same for a table whose tall cells can pass for columns on both sides of a gutter. Unless the
// region is just that, and most of its rows are read cell by cell, it returns false and does
// nothing.
bool read_ruled_table(Fragments region, double gutter, std::span<const RuledRow> rows,
                      double median_font_size, std::vector<Line>& out);

}  // namespace pdf_engine::text
