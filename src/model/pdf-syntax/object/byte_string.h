#pragma once

#include <compare>
#include <string>
#include <string_view>
#include <utility>

#include "base/support/bytes.h"

namespace pdf_syntax {

// The immutable bytes of a Name or a String. They may hold NUL and are not terminated. All but long
// ones lie in the value itself, so a view of them ends when the value is moved or destroyed.
class ByteString {
 public:
  ByteString() = default;
  explicit ByteString(std::string_view text) { text.copy(allocate(text.size()), text.size()); }
  explicit ByteString(support::Bytes bytes) : ByteString(support::as_text(bytes)) {}

  ByteString(const ByteString& other) : storage_(other.storage_) {
    if (storage_.tag == kOnHeap) other.view().copy(allocate(other.size()), other.size());
  }
  ByteString(ByteString&& other) noexcept : storage_(other.storage_) { other.storage_.tag = 0; }
  ByteString& operator=(ByteString other) noexcept {
    std::swap(storage_, other.storage_);
    return *this;
  }
  ~ByteString() {
    if (storage_.tag == kOnHeap) delete[] block().data();
  }

  std::string_view view() const {
    return storage_.tag <= kInlineSize ? std::string_view(storage_.bytes, storage_.tag) : block();
  }
  support::Bytes bytes() const { return support::as_bytes(view()); }
  std::string to_string() const { return std::string(view()); }
  size_t size() const { return view().size(); }
  bool empty() const { return size() == 0; }

 protected:
  // For an empty value. `write` fills at most `capacity` bytes and returns their end.
  template <typename Write>
  void fill(size_t capacity, Write write) {
    char* const start = allocate(capacity);
    const size_t size = write(start) - start;
    if (storage_.tag == kOnHeap) {
      set_block({start, size});
    } else {
      storage_.tag = static_cast<uint8_t>(size);
    }
  }

 private:
  // As much as fits without making an Object larger than an Array makes it.
  static constexpr uint8_t kInlineSize = 39;
  static constexpr uint8_t kOnHeap = 0xFF;

  // The tag is the size of inline bytes, or says that `bytes` holds a view of a heap block.
  struct alignas(std::string_view) Storage {
    char bytes[kInlineSize] = {};
    uint8_t tag = 0;
  };

  char* allocate(size_t size) {
    if (size <= kInlineSize) {
      storage_.tag = static_cast<uint8_t>(size);
      return storage_.bytes;
    }
    char* const start = new char[size];
    set_block({start, size});
    return start;
  }
  std::string_view block() const {
    std::string_view text;
    std::memcpy(static_cast<void*>(&text), storage_.bytes, sizeof text);
    return text;
  }
  void set_block(std::string_view text) {
    std::memcpy(storage_.bytes, &text, sizeof text);
    storage_.tag = kOnHeap;
  }

  Storage storage_;
};

}  // namespace pdf_syntax
