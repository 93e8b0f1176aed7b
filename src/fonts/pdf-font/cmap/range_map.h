#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <vector>

namespace pdf_font::cmap {

// Values for ranges of codes, which may overlap. Of the ranges that hold a code, the one that
// starts last answers, and of those the one added last.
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
  void finish() {
    if (!is_disjoint()) std::ranges::stable_sort(pieces_, {}, &Piece::first);
    if (!is_disjoint()) flatten();
    pieces_.shrink_to_fit();
  }

  std::optional<Match> find(uint32_t code) const {
    const auto piece = std::ranges::lower_bound(pieces_, code, {}, &Piece::last);
    if (piece == pieces_.end() || code < piece->first) return std::nullopt;
    return Match{piece->value, code - piece->range_start};
  }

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

  // Sweeps over the sorted ranges with a stack of those begun, whose top hides the rest.
  void flatten() {
    std::vector<Piece> flat;
    std::vector<Piece> begun;
    uint64_t next_code = 0;
    const auto sweep_to = [&](uint64_t limit) {
      while (!begun.empty() && next_code < limit) {
        Piece piece = begun.back();
        if (piece.last < next_code) {
          begun.pop_back();
          continue;
        }
        piece.first = static_cast<uint32_t>(next_code);
        piece.last = static_cast<uint32_t>(std::min<uint64_t>(piece.last, limit - 1));
        flat.push_back(piece);
        next_code = uint64_t{piece.last} + 1;
      }
      next_code = limit;
    };
    for (const Piece& range : pieces_) {
      sweep_to(range.first);
      begun.push_back(range);
    }
    sweep_to(uint64_t{1} << 32);
    pieces_ = std::move(flat);
  }

  std::vector<Piece> pieces_;
};

}  // namespace pdf_font::cmap
