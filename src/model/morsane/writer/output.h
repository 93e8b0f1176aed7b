#pragma once

#include <algorithm>
#include <charconv>
#include <concepts>
#include <string_view>
#include <vector>

#include "base/support/bytes.h"

namespace tavorine_morsane::writer {

// Appends tokens to a buffer at the cost of one comparison each. The buffer has spare bytes at its
// end, and must be left alone, until this is destroyed.
class Output {
 public:
  // Whether the data of large streams go into the buffer, or stay where they are as `pieces`.
  enum class LargeData { Copy, Borrow };

  explicit Output(support::ByteVector& buffer, LargeData large_data = LargeData::Copy)
      : buffer_(buffer), start_(buffer.size()), large_data_(large_data) {
    cursor_ = end_ = base() + start_;
  }
  Output(const Output&) = delete;
  Output& operator=(const Output&) = delete;
  ~Output() { buffer_.resize(used()); }

  // A hint of how many more bytes the buffer will take.
  void reserve(size_t count);

  // `write` fills at most `capacity` bytes from the pointer it is given, and returns their end.
  template <typename Write>
  void fill(size_t capacity, Write write) {
    if (static_cast<size_t>(end_ - cursor_) < capacity) grow(capacity);
    cursor_ = write(cursor_);
  }

  void put(std::string_view text) {
    fill(text.size(), [&](char* to) { return std::ranges::copy(text, to).out; });
  }
  void put_integer(std::integral auto value) {
    constexpr size_t kMaxDigits = 20;
    fill(kMaxDigits, [&](char* to) { return std::to_chars(to, to + kMaxDigits, value).ptr; });
  }
  // Borrowed data must outlive the pieces.
  void put_data(support::Bytes data);

  // The number of bytes written, borrowed ones included.
  uint64_t size() const { return used() - start_ + borrowed_size_; }
  // Those bytes in order. Valid until more are written.
  std::vector<support::Bytes> pieces() const;

 private:
  struct Borrowed {
    size_t place;  // in the buffer
    support::Bytes data;
  };

  char* base() const { return reinterpret_cast<char*>(buffer_.data()); }
  size_t used() const { return cursor_ - base(); }
  void grow(size_t needed);
  void move_cursor(size_t place);

  support::ByteVector& buffer_;
  size_t start_;
  LargeData large_data_;
  char* cursor_;
  char* end_;
  std::vector<Borrowed> borrowed_;
  uint64_t borrowed_size_ = 0;
};

}  // namespace tavorine_morsane::writer
