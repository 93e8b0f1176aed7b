#include "model/morsane/writer/output.h"

namespace tavorine_morsane::writer {

void Output::reserve(size_t count) {
  const size_t size = used();
  buffer_.reserve(size + count);
  move_cursor(size);
}

void Output::put_data(support::Bytes data) {
  constexpr size_t kWorthBorrowing = 512;
  if (large_data_ == LargeData::Copy || data.size() < kWorthBorrowing) {
    put(support::as_text(data));
  } else {
    borrowed_.push_back({used(), data});
    borrowed_size_ += data.size();
  }
}

std::vector<support::Bytes> Output::pieces() const {
  const support::Bytes text = buffer_;
  std::vector<support::Bytes> pieces;
  pieces.reserve(2 * borrowed_.size() + 1);
  size_t from = start_;
  for (const auto& [place, data] : borrowed_) {
    pieces.push_back(text.subspan(from, place - from));
    pieces.push_back(data);
    from = place;
  }
  pieces.push_back(text.subspan(from, used() - from));
  return pieces;
}

// Spare bytes have to be cleared, so their number follows what has been written: a single operand
// of a content stream pays for next to none.
void Output::grow(size_t needed) {
  constexpr size_t kMaxSpare = 16384;
  const size_t size = used();
  buffer_.resize(size + needed + std::min(size - start_, kMaxSpare));
  move_cursor(size);
}

void Output::move_cursor(size_t place) {
  cursor_ = base() + place;
  end_ = base() + buffer_.size();
}

}  // namespace tavorine_morsane::writer
