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

bool is_painter(std::string_view op) {
  constexpr std::string_view kPainters[] = {"f",  "F", "f*", "S",  "s",  "B",
                                            "B*", "b", "b*", "sh", "Do", "BI"};
  return std::ranges::count(kPainters, op) != 0;
}

bool is_marked_content(std::string_view op) { return op == "BMC" || op == "BDC" || op == "EMC"; }

// Goes through the operations of one container.
class TraceRemover {
 public:
  explicit TraceRemover(ContentEditor& editor) : editor_(editor) {}

  void run(std::span<const Show* const> shows, std::span<const Show* const> emptied) {
    const auto operations = editor_.operations();
    for (size_t i = 0; i < operations.size(); ++i) {
      const Operation& operation = operations[i];
      if (operation.op == "q") blocks_.push_back({i, idle_.size(), is_in_text_});
      if (operation.op == "Q" && blocks_.size() > 1) end_block(i);
      if (is_painter(operation.op)) blocks_.back().is_idle = false;
      if (operation.op == "BT" || operation.op == "ET") is_in_text_ = operation.op == "BT";
      // Which forgets all moves before it.
      if (operation.op == "BT") live_from_ = moves_.size();
      if (operation.op == "ET") end_clip(i);
      if (starts_line(operation)) add({i});
      if (shows.empty() || shows.front()->op_index != i) continue;

      const Show& show = *shows.front();
      shows = shows.subspan(1);
      if (!emptied.empty() && emptied.front() == &show) {
        emptied = emptied.subspan(1);
        if (starts_line_and_shows(operation)) add({i, &show});
        follows_emptied_ = blocks_.back().has_emptied = true;
        loses_clip_ |= show.state.adds_to_clip();
      } else if (show.glyph_count > 0 || starts_line_and_shows(operation)) {
        const double own_move = starts_line_and_shows(operation) ? show.state.leading : 0;
        merge(show.line_matrix * Affine::translate(0, own_move));
        blocks_.back().is_idle = false;
        keeps_clip_ |= show.glyph_count > 0 && show.state.adds_to_clip();
      }
    }
    live_from_ = moves_.size();
    merge({});
    for (const auto& [start, end] : idle_) {
      for (size_t i = start; i <= end; ++i) {
        if (!is_marked_content(operations[i].op)) editor_.replace(i, {});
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
  struct Move {
    size_t op_index;
    const Show* show = nullptr;  // of ' and "
  };

  void end_block(size_t end) {
    const Block block = blocks_.back();
    blocks_.pop_back();
    blocks_.back().is_idle &= block.is_idle;
    blocks_.back().has_emptied |= block.has_emptied;
    // The text matrix outlives a block within a text object.
    if (!block.is_idle || !block.has_emptied || block.starts_in_text || is_in_text_) return;
    idle_.resize(block.idle_before);
    idle_.emplace_back(block.start, end);
  }

  // Text without glyphs does not clip, and what was to fill the removed ones would fill the page.
  void end_clip(size_t end) {
    const bool is_lost = std::exchange(loses_clip_, false);
    if (std::exchange(keeps_clip_, false) || !is_lost) return;
    editor_.replace(end, {{"ET", {}}, {"re", {0, 0, 0, 0}}, {"W", {}}, {"n", {}}});
  }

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
  std::vector<Block> blocks_ = std::vector<Block>(1);
  std::vector<std::pair<size_t, size_t>>
      idle_;  // blocks to drop, by their first and last operation
  bool is_in_text_ = false;
  std::vector<Move> moves_;  // since the last kept text
  size_t live_from_ = 0;
  bool follows_emptied_ = false;
  // Whether the text object clips by glyphs that go, or that stay.
  bool loses_clip_ = false;
  bool keeps_clip_ = false;
  bool is_telling_ = false;  // whether an emptied show lies between two of them
};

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
    TraceRemover(editor_of(container)).run(shows, emptied_in[container]);
  }
}

}  // namespace pdf_redact
