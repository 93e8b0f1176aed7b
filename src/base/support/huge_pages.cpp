#include "base/support/huge_pages.h"

#include <sys/mman.h>

#include <cstdlib>
#include <memory>

namespace support {

void prefer_huge_pages([[maybe_unused]] std::span<const std::byte> memory) {
#ifdef MADV_HUGEPAGE
  constexpr size_t kHugePage = size_t{2} << 20;
  void* start = const_cast<std::byte*>(memory.data());
  size_t size = memory.size();
  if (std::align(kHugePage, kHugePage, start, size)) {
    madvise(start, size / kHugePage * kHugePage, MADV_HUGEPAGE);
  }
#endif
}

void keep_freed_blocks() {
  constexpr size_t kSize = size_t{24} << 20;  // a page of 150 dpi takes a third of it
  // Not volatile, each pair would be optimised away.
  void* volatile block = std::malloc(kSize);
  std::free(block);
  // Now that glibc has seen one, it takes the next from the end of the heap, and leaves it there.
  block = std::malloc(kSize);
  if (block != nullptr) prefer_huge_pages({static_cast<const std::byte*>(block), kSize});
  std::free(block);
}

}  // namespace support
