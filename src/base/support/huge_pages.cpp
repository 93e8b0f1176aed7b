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
  // A page of 150 dpi takes half of it. Not volatile, the pair would be optimised away.
  void* const volatile block = std::malloc(size_t{16} << 20);
  std::free(block);
}

}  // namespace support
