#pragma once

#include <algorithm>
#include <cstdint>
#include <numeric>
#include <optional>
#include <queue>
#include <vector>

namespace pdf_font::cmap {

// Which of the ranges that hold a code answers for it.
enum class Precedence : uint8_t {
  LastStart,  // and of those with equal starts the one added last
  LastAdded,
};

// Values for ranges of codes, which may overlap.
template <typename Value>
class RangeMap {
 public:
  struct Match {
    Value value;
    uint32_t offset;  // of the code from the start of its range
  };

  // `end` is part of the range.
  void add(uint32_t start, uint32_t end, Value value) {
    if (start <= end) pieces_.push_back({start, end, start, value});
  }

  // To be called once, between the last `add` and the first `find`.
  void finish(Precedence precedence = Precedence::LastStart) {
    if (precedence == Precedence::LastStart && !is_disjoint()) {
      std::ranges::stable_sort(pieces_, {}, &Piece::first);
    }
    if (!is_disjoint()) flatten();
    pieces_.shrink_to_fit();
  }

  std::optional<Match> find(uint32_t code) const {
    const auto piece = std::ranges::lower_bound(pieces_, code, {}, &Piece::last);
    if (piece == pieces_.end() || code < piece->first) return std::nullopt;
    return Match{piece->value, code - piece->range_start};
  }

  // In ascending order. `visit` gets the first and last code of a run, and the match of the first.
  template <typename Visit>
  void for_each_run(Visit visit) const {
    for (const Piece& piece : pieces_) {
      visit(piece.first, piece.last, Match{piece.value, piece.first - piece.range_start});
    }
  }

  size_t number_of_runs() const { return pieces_.size(); }
  size_t memory_size() const { return pieces_.size() * sizeof(Piece); }

 private:
  // The codes for which one range answers.
  struct Piece {
    uint32_t first;
    uint32_t last;
    uint32_t range_start;
    Value value;
  };

  bool is_disjoint() const {
    const auto collide = [](const Piece& a, const Piece& b) { return a.last >= b.first; };
    return std::ranges::adjacent_find(pieces_, collide) == pieces_.end();
  }

  // Sweeps over the codes with a heap of the ranges begun, of which the last in the list hides the
  // rest.
  void flatten() {
    std::vector<size_t> by_start(pieces_.size());
    std::iota(by_start.begin(), by_start.end(), 0);
    std::ranges::sort(by_start, {}, [&](size_t i) { return pieces_[i].first; });

    std::vector<Piece> flat;
    std::priority_queue<size_t> begun;
    uint64_t next_code = 0;
    const auto sweep_to = [&](uint64_t limit) {
      while (!begun.empty() && next_code < limit) {
        Piece piece = pieces_[begun.top()];
        if (piece.last < next_code) {
          begun.pop();
          continue;
        }
        piece.first = static_cast<uint32_t>(next_code);
        piece.last = static_cast<uint32_t>(std::min<uint64_t>(piece.last, limit - 1));
        flat.push_back(piece);
        next_code = uint64_t{piece.last} + 1;
      }
      next_code = limit;
    };
    for (const size_t i : by_start) {
      sweep_to(pieces_[i].first);
      begun.push(i);
    }
    sweep_to(uint64_t{1} << 32);
    pieces_ = std::move(flat);
  }

  std::vector<Piece> pieces_;
};

}  // namespace pdf_font::cmap
