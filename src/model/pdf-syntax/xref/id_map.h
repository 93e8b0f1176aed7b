#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <vector>

namespace pdf_syntax {

// A file with more objects than this is refused.
inline constexpr size_t kMaxXRefEntries = 500'000;

// Where one object is stored.
struct XRefEntry {
  enum class Kind : uint8_t { Free, InFile, InObjectStream };

  static XRefEntry in_file(uint64_t offset, int32_t generation) {
    return {.kind = Kind::InFile, .generation = generation, .position = offset};
  }
  static XRefEntry in_object_stream(int32_t container, uint64_t index) {
    return {.kind = Kind::InObjectStream, .container = container, .position = index};
  }

  Kind kind = Kind::Free;
  int32_t generation = 0;
  // The object number of the object stream.
  int32_t container = 0;
  // The offset of the object's header in the file, or its index in the object stream.
  uint64_t position = 0;
};

// The entries of the objects in use. An object number has one entry at most, whatever its
// generation, so a newer revision hides all older ones.
class IdMap {
 public:
  // A free entry removes the object. A negative number is ignored.
  void set(int32_t number, const XRefEntry& entry);

  const XRefEntry* find(int32_t number) const {
    if (static_cast<uint32_t>(number) >= dense_.size()) return find_sparse(number);
    const XRefEntry& entry = dense_[number];
    return entry.kind == XRefEntry::Kind::Free ? nullptr : &entry;
  }

  size_t size() const { return dense_count_ + sparse_.size(); }
  bool is_too_large() const { return size() > kMaxXRefEntries; }

  // Calls `visit(number, entry)` by ascending number.
  template <typename Visit>
  void for_each(Visit&& visit) const {
    for (size_t number = 0; number < dense_.size(); ++number) {
      if (dense_[number].kind != XRefEntry::Kind::Free) {
        visit(static_cast<int32_t>(number), dense_[number]);
      }
    }
    for (const auto& [number, entry] : sparse_) visit(number, entry);
  }

 private:
  // Writers number their objects from 1 with few gaps, so nearly every lookup is an array access.
  static constexpr int32_t kDenseNumbers = 1 << 19;

  const XRefEntry* find_sparse(int32_t number) const;

  std::vector<XRefEntry> dense_;
  size_t dense_count_ = 0;
  std::map<int32_t, XRefEntry> sparse_;
};

}  // namespace pdf_syntax
