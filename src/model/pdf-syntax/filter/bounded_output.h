#pragma once

#include <algorithm>
#include <cstring>

#include "base/support/work.h"
#include "model/pdf-syntax/filter/decoded.h"

namespace pdf_syntax::filter {

// The output of a byte codec, which never grows past its limit. Each way of adding bytes returns
// false, and adds none, if they would pass it.
class BoundedOutput {
 public:
  BoundedOutput(size_t limit, size_t expected_size)
      : limit_(std::min(limit, kMaxDecodedSize)), buffer_(std::min(expected_size, limit_)) {}

  size_t size() const { return size_; }

  [[nodiscard]] bool push(uint8_t byte) {
    if (!make_room(1)) return false;
    buffer_[size_++] = byte;
    return true;
  }

  [[nodiscard]] bool append(support::Bytes bytes) {
    if (!make_room(bytes.size())) return false;
    std::ranges::copy(bytes, buffer_.data() + size_);
    size_ += bytes.size();
    return true;
  }

  // Adds `length` bytes that repeat the output from `start` on, which lies below size(). The source
  // may run into the bytes being added.
  [[nodiscard]] bool repeat(size_t start, size_t length) {
    if (!make_room(length)) return false;
    const uint8_t* source = buffer_.data() + start;
    while (length > 0) {
      const size_t count = std::min(length, size_ - start);
      std::memcpy(buffer_.data() + size_, source, count);
      size_ += count;
      length -= count;
    }
    return true;
  }

  Decoded finish(DecodeStatus status) {
    constexpr uint64_t kWorkPerByte = 10;
    support::spend_work(kWorkPerByte * size_);
    if (status == DecodeStatus::TooLarge) return {{}, status};
    buffer_.resize(size_);
    return {std::move(buffer_), status};
  }

 private:
  bool make_room(size_t count) { return count <= buffer_.size() - size_ || grow(count); }

  [[gnu::noinline]] bool grow(size_t count) {
    if (count > limit_ - size_) return false;
    const size_t capacity = std::clamp(buffer_.size() * 2, size_ + count, limit_);
    buffer_.reserve(capacity);
    buffer_.resize(capacity);
    return true;
  }

  size_t limit_;
  support::ByteVector buffer_;
  size_t size_ = 0;
};

}  // namespace pdf_syntax::filter
