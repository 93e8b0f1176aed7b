// Faulting in fresh memory page by page can take longer than the work that is done on it.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "base/support/bytes.h"
#include "base/support/memory_share.h"

namespace support {

// Asks the system to back the memory with large pages, as far as they fit. Best done before the
// memory is first touched.
void prefer_huge_pages(std::span<const std::byte> memory);

// glibc gives a large block back to the system as soon as it is freed, until it has once seen a
// block of that size freed. This shows it one, so that each page can use the memory of the last,
// and has that part of the heap backed with large pages, which makes the first page fast as well.
// Other allocators, and one that the host has tuned, take no notice.
void keep_freed_blocks();

// As `values.reserve(size)`, for a buffer that may hold a whole image, which it claims from the
// thread's MemoryShare. Growing it piece by piece, each just before it is filled, keeps the zeros
// that a vector starts with from crossing the whole memory first.
template <typename T>
void reserve_large(std::vector<T>& values, size_t size) {
  if (size <= values.capacity()) return;
  claim_memory(size * sizeof(T));
  values.reserve(size);
  prefer_huge_pages(std::as_bytes(std::span(values.data(), size)));
}

template <typename T>
void resize_large(std::vector<T>& values, size_t size) {
  reserve_large(values, size);
  values.resize(size);
}

inline ByteVector zeroed_bytes(size_t size) {
  ByteVector bytes;
  resize_large(bytes, size);
  return bytes;
}

}  // namespace support
