#include "edit/pdf-redact/plan/shapes.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/support/work.h"
#include "edit/pdf-manip/scan/path.h"
#include "model/pdf-syntax/content/operator_key.h"

namespace pdf_redact {
namespace {

using geometry::Affine;
using pdf_manip::text_run::Container;
using pdf_syntax::content::operator_key;

// Follows the paths of a container, and tells which operations draw nothing but hidden shapes. What
// depends on an unreadable number counts as seen.
class HiddenShapes {
 public:
  HiddenShapes(const Container& container, const AreaIndex& places, const AreaIndex& boxes)
      : container_(container),
        places_(places),
        boxes_(boxes),
        state_{container.matrix, container.line_width} {}

  std::vector<size_t> find() && {
    constexpr uint64_t kWorkPerOperation = 20;
    const auto operations = container_.content.operations();
    support::spend_work(kWorkPerOperation * operations.size());
    for (size_t i = 0; i < operations.size(); ++i) see(operations[i], i);
    return std::move(hidden_);
  }

 private:
  struct State {
    Affine matrix;
    double line_width;
  };
  struct Subpath {
    size_t first_step;
    Rect bounds = pdf_manip::text_run::kNowhere;
  };

  void see(const Operation& operation, size_t index) {
    const auto operand = [&](size_t back) {
      return operation.operand(back).number().value_or(std::numeric_limits<double>::quiet_NaN());
    };
    switch (operator_key(operation.op)) {
      case operator_key("q"): return saved_.push_back(state_);
      case operator_key("Q"):
        if (saved_.empty()) return;
        state_ = saved_.back();
        return saved_.pop_back();
      case operator_key("cm"):
        state_.matrix = state_.matrix * Affine{operand(5), operand(4), operand(3),
                                               operand(2), operand(1), operand(0)};
        return;
      case operator_key("w"): state_.line_width = operand(0); return;
      case operator_key("gs"): return apply_graphics_state(operation);

      case operator_key("W"):
      case operator_key("W*"): clips_ = true; return;
      case operator_key("f"):
      case operator_key("F"):
      case operator_key("f*"):
      case operator_key("n"): return end_path(index, 0);
      case operator_key("S"):
      case operator_key("s"):
      case operator_key("B"):
      case operator_key("B*"):
      case operator_key("b"):
      case operator_key("b*"): return end_path(index, state_.line_width);
      default: return build_path(operation, index);
    }
  }

  void apply_graphics_state(const Operation& operation) {
    const auto* name = operation.operand().get_if<Name>();
    if (!name) return;
    const Lookup width = container_.fonts.resource("ExtGState", name->view())["LW"];
    state_.line_width = width.number().value_or(state_.line_width);
  }

  void build_path(const Operation& operation, size_t index) {
    const auto added = pdf_manip::text_run::path_bounds(operation, state_.matrix);
    if (!added) return;
    if (subpaths_.empty() || operation.op == "m" || operation.op == "re") {
      subpaths_.push_back({steps_.size()});
    }
    subpaths_.back().bounds = subpaths_.back().bounds.unite(*added);
    steps_.push_back(index);
  }

  void end_path(size_t index, double line_width) {
    const size_t hidden_before = hidden_.size();
    for (size_t i = 0; i < subpaths_.size() && !clips_; ++i) {
      if (!is_hidden(subpaths_[i].bounds, line_width)) continue;
      const size_t end = i + 1 < subpaths_.size() ? subpaths_[i + 1].first_step : steps_.size();
      hidden_.insert(hidden_.end(), steps_.begin() + subpaths_[i].first_step, steps_.begin() + end);
    }
    const size_t hidden_steps = hidden_.size() - hidden_before;
    if (hidden_steps > 0 && hidden_steps == steps_.size()) hidden_.push_back(index);
    clips_ = false;
    steps_.clear();
    subpaths_.clear();
  }

  bool is_hidden(const Rect& bounds, double line_width) const {
    // In points. The edge of a letter's thin line may show beside the box.
    constexpr double kMaxEdge = 0.5;
    const auto& [a, b, c, d, e, f] = state_.matrix;
    const double dx = std::hypot(a, c) * line_width / 2 - kMaxEdge;
    const double dy = std::hypot(b, d) * line_width / 2 - kMaxEdge;
    return places_.contains(bounds.center()) &&
           boxes_.covers(bounds.inflated(std::max(dx, 0.0), std::max(dy, 0.0)));
  }

  const Container& container_;
  const AreaIndex& places_;
  const AreaIndex& boxes_;

  State state_;
  std::vector<State> saved_;
  // The operations that build the current path.
  std::vector<size_t> steps_;
  std::vector<Subpath> subpaths_;
  bool clips_ = false;
  std::vector<size_t> hidden_;
};

}  // namespace

void remove_shapes(const Scan& scan, const AreaIndex& places, const AreaIndex& boxes,
                   EditorOf editor_of, Losses& losses) {
  if (boxes.is_empty()) return;
  for (uint32_t i = 0; i < scan.containers.size(); ++i) {
    const auto hidden = HiddenShapes(scan.containers[i], places, boxes).find();
    constexpr size_t kBytesPerChange = 150;
    support::spend_memory(kBytesPerChange * hidden.size());
    for (const size_t op_index : hidden) {
      editor_of(i).replace(op_index, {});
      losses.emplace(i, op_index);
    }
  }
}

}  // namespace pdf_redact
