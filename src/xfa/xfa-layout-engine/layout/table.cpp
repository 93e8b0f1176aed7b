// The columns and rows of a table.
#include <algorithm>
#include <cmath>
#include <numeric>

#include "base/support/work.h"
#include "xfa/xfa-layout-engine/layout.h"
#include "xfa/xfa-layout-engine/layout/measure.h"

namespace xfa_layout_engine::layout {
namespace {

constexpr int32_t kAllRemainingColumns = -1;

// Spans of zero or less count as one column, including the value for all remaining columns.
size_t least_span(const form::FormNode& cell) { return std::max(cell.column_span, 1); }

double sum(std::span<const double> widths) {
  return std::accumulate(widths.begin(), widths.end(), 0.0);
}

}  // namespace

bool Measurer::is_row(FormNodeId id) const { return types::is_row(outline_.node(id).layout); }

// Columns declared with a width of zero or more start from it; the others grow to their widest
// single-column cell. Declared as 50 and -1, with a cell 80 wide in the second column, they become
// 50 and 80. Cells that span several columns add columns but no width.
std::vector<double> Measurer::resolve_column_widths(FormNodeId table, NodeIds rows,
                                                    double available) {
  std::span<const double> declared = outline_.node(table).column_widths;
  declared = declared.first(std::min(declared.size(), kMaxColumns));
  std::vector<double> widths;
  for (const double width : declared) widths.push_back(std::fmax(width, 0));

  for (const FormNodeId row : rows) {
    if (!is_row(row)) continue;
    size_t column = 0;
    for (const FormNodeId id : flowing_children(row)) {
      if (column == kMaxColumns) break;
      const form::FormNode& cell = outline_.node(id);
      const size_t end = std::min(column + least_span(cell), kMaxColumns);
      if (widths.size() < end) widths.resize(end);
      const bool is_declared = column < declared.size() && declared[column] >= 0;
      if (!is_declared && least_span(cell) == 1 && cell.column_span != kAllRemainingColumns) {
        widths[column] = std::fmax(widths[column], measure(id).size.width);
      }
      column = end;
    }
  }

  support::spend_memory(widths.size() * sizeof(double));
  // Too wide a table is shrunk in proportion, declared columns included: 50 and 80 in a space of
  // 100 become about 38.5 and 61.5. A narrower one is not stretched.
  if (const double total = sum(widths); total > available + kSlack) {
    for (double& width : widths) width *= available / total;
  }
  return widths;
}

const Shape& Measurer::measure_row(FormNodeId id, std::span<const double> columns, double width) {
  Shape& row = new_shape(id);
  row.size.width = width;
  row.units = Shape::Units::Cells;
  row.intact = true;

  // Taken before the loop, which uses `columns` up; mirroring needs the full width.
  const double end = sum(columns);
  double x = 0;
  for (const FormNodeId cell_id : flowing_children(id)) {
    if (columns.empty()) break;
    const form::FormNode& node = outline_.node(cell_id);
    // With columns of 40, 30 and 30, a first cell that spans two is offered 70, and the next has
    // the last 30 to take. Cells left over once the columns are used up get no slot.
    const size_t span = node.column_span == kAllRemainingColumns
                            ? columns.size()
                            : std::min(least_span(node), columns.size());
    const Shape& cell = measure(cell_id, {Offer::Kind::Exact, sum(columns.first(span))});
    row.slots.push_back({&cell, x, 0, 0});
    row.size.height = std::fmax(row.size.height, cell.size.height);
    x += cell.size.width;
    columns = columns.subspan(span);
  }
  for (Slot& slot : row.slots) slot.height = row.size.height;
  if (outline_.node(id).layout == types::LayoutStrategy::RightToLeftRow) mirror(row.slots, end);
  empty_if_invisible(row);
  return row;
}

}  // namespace xfa_layout_engine::layout
