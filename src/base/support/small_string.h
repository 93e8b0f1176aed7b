#pragma once

#include <string>
#include <string_view>
#include <utility>

#include "base/support/bytes.h"

namespace support {

// Immutable bytes that may hold NUL and are not terminated. Up to InlineSize of them lie in the
// value itself, so a view of them ends when the value is moved or destroyed.
template <uint8_t InlineSize>
  requires(InlineSize >= sizeof(std::string_view) && InlineSize < 0xFF)
class SmallString {
 public:
  SmallString() = default;
  explicit SmallString(std::string_view text) { text.copy(allocate(text.size()), text.size()); }
  explicit SmallString(Bytes bytes) : SmallString(as_text(bytes)) {}

  SmallString(const SmallString& other) : storage_(other.storage_) {
    if (storage_.tag == kOnHeap) other.view().copy(allocate(other.size()), other.size());
  }
  SmallString(SmallString&& other) noexcept : storage_(other.storage_) { other.storage_.tag = 0; }
  SmallString& operator=(SmallString other) noexcept {
    std::swap(storage_, other.storage_);
    return *this;
  }
  ~SmallString() {
    if (storage_.tag == kOnHeap) delete[] block().data();
  }

  std::string_view view() const {
    return storage_.tag <= InlineSize ? std::string_view(storage_.bytes, storage_.tag) : block();
  }
  Bytes bytes() const { return as_bytes(view()); }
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
  static constexpr uint8_t kOnHeap = 0xFF;

  struct Block {
    const char* start;
    size_t size;
  };

  // The tag is the size of inline bytes, or says that `bytes` holds the Block on the heap.
  struct alignas(std::string_view) Storage {
    char bytes[InlineSize] = {};
    uint8_t tag = 0;
  };

  char* allocate(size_t size) {
    if (size <= InlineSize) {
      storage_.tag = static_cast<uint8_t>(size);
      return storage_.bytes;
    }
    char* const start = new char[size];
    set_block({start, size});
    return start;
  }
  std::string_view block() const {
    Block block;
    std::memcpy(&block, storage_.bytes, sizeof block);
    return {block.start, block.size};
  }
  void set_block(Block block) {
    std::memcpy(storage_.bytes, &block, sizeof block);
    storage_.tag = kOnHeap;
  }

  Storage storage_;
};

}  // namespace support
