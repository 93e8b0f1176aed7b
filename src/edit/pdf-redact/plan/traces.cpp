#include "edit/pdf-redact/plan/traces.h"

#include <algorithm>
#include <map>

namespace pdf_redact {
namespace {

using geometry::Affine;
using pdf_manip::text_run::Show;

bool ends_in_numbers(const Operation& operation, size_t count) {
  const Array& operands = operation.operands;
  return operands.size() >= count &&
         std::all_of(operands.end() - static_cast<ptrdiff_t>(count), operands.end(),
                     [](const Object& operand) { return operand.number().has_value(); });
}

bool starts_line(const Operation& operation) {
  const std::string_view op = operation.op;
  return op == "T*" || ((op == "Td" || op == "TD") && ends_in_numbers(operation, 2)) ||
         (op == "Tm" && ends_in_numbers(operation, 6));
}

bool starts_line_and_shows(const Operation& operation) {
  return operation.op == "'" || operation.op == "\"";
}

bool is_marked_content(std::string_view op) { return op == "BMC" || op == "BDC" || op == "EMC"; }

// An operation of a container and, if it shows text, how.
struct Step {
  bool shows_kept_text() const { return show && !is_emptied && show->glyph_count > 0; }

  size_t index;
  const Operation& operation;
  const Show* show = nullptr;
  bool is_emptied = false;
};

// Turns the moves around emptied shows into a single one to the next kept text.
class MoveMerger {
 public:
  explicit MoveMerger(ContentEditor& editor) : editor_(editor) {}

  void see(const Step& step) {
    const bool is_line_start = starts_line_and_shows(step.operation);
    // Which forgets all moves before it.
    if (step.operation.op == "BT") live_from_ = moves_.size();
    if (starts_line(step.operation)) add({step.index});
    if (!step.show) return;
    if (step.is_emptied) {
      if (is_line_start) add({step.index, step.show});
      follows_emptied_ = true;
    } else if (step.show->glyph_count > 0 || is_line_start) {
      const double own_move = is_line_start ? step.show->state.leading : 0;
      merge(step.show->line_matrix * Affine::translate(0, own_move));
    }
  }

  void finish() {
    live_from_ = moves_.size();
    merge({});
  }

 private:
  struct Move {
    size_t op_index;
    const Show* show = nullptr;  // of ' and "
  };

  void add(Move move) {
    moves_.push_back(move);
    is_telling_ |= follows_emptied_;
  }

  void merge(const Affine& line_matrix) {
    if (is_telling_) {
      for (size_t i = 0; i < moves_.size(); ++i) {
        std::vector<Operation> rest = settings_of(moves_[i]);
        if (i >= live_from_ && i + 1 == moves_.size()) {
          const auto& [a, b, c, d, e, f] = line_matrix;
          rest.push_back({"Tm", {a, b, c, d, e, f}});
        }
        editor_.replace(moves_[i].op_index, std::move(rest));
      }
    }
    moves_.clear();
    live_from_ = 0;
    follows_emptied_ = is_telling_ = false;
  }

  // What a move does besides.
  std::vector<Operation> settings_of(const Move& move) const {
    const Operation& operation = editor_.operations()[move.op_index];
    if (operation.op == "TD") return {{"TL", {-*operation.operands.back().number()}}};
    if (operation.op != "\"") return {};
    return {{"Tw", {move.show->state.word_spacing}}, {"Tc", {move.show->state.char_spacing}}};
  }

  ContentEditor& editor_;
  std::vector<Move> moves_;  // since the last kept text
  size_t live_from_ = 0;
  bool follows_emptied_ = false;
  bool is_telling_ = false;  // whether an emptied show lies between two of them
};

// Drops the q ... Q blocks that painted removed text alone.
class IdleBlocks {
 public:
  explicit IdleBlocks(ContentEditor& editor) : editor_(editor) {}

  void see(const Step& step) {
    const std::string_view op = step.operation.op;
    if (op == "q") open_.push_back({step.index, idle_.size(), is_in_text_});
    if (op == "Q" && open_.size() > 1) close(step.index);
    if (op == "BT" || op == "ET") is_in_text_ = op == "BT";
    if (pdf_manip::content_editor::is_painter(op) || step.shows_kept_text())
      open_.back().is_idle = false;
    if (step.is_emptied) open_.back().has_emptied = true;
  }

  void finish() {
    for (const auto& [start, end] : idle_) {
      for (size_t i = start; i <= end; ++i) {
        if (!is_marked_content(editor_.operations()[i].op)) editor_.replace(i, {});
      }
    }
  }

 private:
  struct Block {
    size_t start = 0;
    size_t idle_before = 0;
    bool starts_in_text = false;
    bool is_idle = true;
    bool has_emptied = false;
  };

  void close(size_t end) {
    const Block block = open_.back();
    open_.pop_back();
    open_.back().is_idle &= block.is_idle;
    open_.back().has_emptied |= block.has_emptied;
    // The text matrix outlives a block within a text object.
    if (!block.is_idle || !block.has_emptied || block.starts_in_text || is_in_text_) return;
    idle_.resize(block.idle_before);
    idle_.emplace_back(block.start, end);
  }

  ContentEditor& editor_;
  std::vector<Block> open_ = std::vector<Block>(1);
  std::vector<std::pair<size_t, size_t>> idle_;  // by their first and last operation
  bool is_in_text_ = false;
};

// Text without glyphs does not clip, and what was to fill the removed ones would fill the page. So
// this clips all away after a text object that has lost every glyph it clipped by.
class ClipKeeper {
 public:
  explicit ClipKeeper(ContentEditor& editor) : editor_(editor) {}

  void see(const Step& step) {
    if (step.show && step.show->state.adds_to_clip()) {
      loses_clip_ |= step.is_emptied;
      keeps_clip_ |= step.shows_kept_text();
    }
    if (step.operation.op != "ET") return;
    const bool is_lost = std::exchange(loses_clip_, false);
    if (std::exchange(keeps_clip_, false) || !is_lost) return;
    editor_.replace(step.index, {{"ET", {}}, {"re", {0, 0, 0, 0}}, {"W", {}}, {"n", {}}});
  }

 private:
  ContentEditor& editor_;
  bool loses_clip_ = false;
  bool keeps_clip_ = false;
};

// `shows` are those of the editor's container, and `emptied` some of them, both in order.
void remove_traces_from(ContentEditor& editor, std::span<const Show* const> shows,
                        std::span<const Show* const> emptied) {
  MoveMerger moves(editor);
  IdleBlocks blocks(editor);
  ClipKeeper clips(editor);
  const auto operations = editor.operations();
  for (size_t i = 0; i < operations.size(); ++i) {
    Step step{i, operations[i]};
    if (!shows.empty() && shows.front()->op_index == i) {
      step.show = shows.front();
      step.is_emptied = !emptied.empty() && emptied.front() == step.show;
      shows = shows.subspan(1);
      if (step.is_emptied) emptied = emptied.subspan(1);
    }
    moves.see(step);
    clips.see(step);
    blocks.see(step);
  }
  moves.finish();
  blocks.finish();
}

}  // namespace

void remove_traces(const Scan& scan, const std::vector<bool>& emptied, EditorOf editor_of) {
  std::map<uint32_t, std::vector<const Show*>> emptied_in;
  for (size_t i = 0; i < emptied.size(); ++i) {
    if (emptied[i]) emptied_in[scan.shows[i].container].push_back(&scan.shows[i]);
  }
  std::map<uint32_t, std::vector<const Show*>> shows_in;
  if (emptied_in.empty()) return;
  for (const Show& show : scan.shows) {
    if (emptied_in.contains(show.container)) shows_in[show.container].push_back(&show);
  }
  for (const auto& [container, shows] : shows_in) {
    remove_traces_from(editor_of(container), shows, emptied_in[container]);
  }
}

}  // namespace pdf_redact
