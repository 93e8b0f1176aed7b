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
    if (storage_.tag == kOwned) other.view().copy(allocate(other.size()), other.size());
  }
  ByteString(ByteString&& other) noexcept : storage_(other.storage_) { other.storage_.tag = 0; }
  ByteString& operator=(ByteString other) noexcept {
    std::swap(storage_, other.storage_);
    return *this;
  }
  ~ByteString() {
    if (storage_.tag == kOwned) delete[] outside().data();
  }

  std::string_view view() const {
    return storage_.tag <= kInlineSize ? std::string_view(storage_.bytes, storage_.tag) : outside();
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
    if (storage_.tag == kOwned) {
      set_outside({start, size}, kOwned);
    } else {
      storage_.tag = static_cast<uint8_t>(size);
    }
  }

  // For an empty value: refers to `text` where a copy would need an allocation.
  void borrow_if_long(std::string_view text) {
    if (text.size() > kInlineSize) {
      set_outside(text, kBorrowed);
    } else {
      text.copy(allocate(text.size()), text.size());
    }
  }

 private:
  // As much as fits without making an Object larger than an Array makes it.
  static constexpr uint8_t kInlineSize = 39;
  static constexpr uint8_t kOwned = 0xFE;
  static constexpr uint8_t kBorrowed = 0xFF;

  // The tag is the size of inline bytes, or says that `bytes` holds a std::string_view.
  struct alignas(std::string_view) Storage {
    char bytes[kInlineSize] = {};
    uint8_t tag = 0;
  };

  char* allocate(size_t size) {
    if (size <= kInlineSize) {
      storage_.tag = static_cast<uint8_t>(size);
      return storage_.bytes;
    }
    char* const block = new char[size];
    set_outside({block, size}, kOwned);
    return block;
  }
  std::string_view outside() const {
    std::string_view text;
    std::memcpy(static_cast<void*>(&text), storage_.bytes, sizeof text);
    return text;
  }
  void set_outside(std::string_view text, uint8_t tag) {
    std::memcpy(storage_.bytes, &text, sizeof text);
    storage_.tag = tag;
  }

  Storage storage_;
};

}  // namespace pdf_syntax
