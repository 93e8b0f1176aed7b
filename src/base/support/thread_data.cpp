#include "base/support/thread_data.h"

#include <dlfcn.h>
#include <link.h>
#include <sys/mman.h>

#include <cstdlib>
#include <vector>

// The dynamic linker's own: the address of a library's data in this thread, allocated if need be.
// NOLINTNEXTLINE(bugprone-reserved-identifier)
extern "C" void* __tls_get_addr(size_t (*module_and_offset)[2]);

namespace support {
namespace {

bool has_memory(size_t bytes) noexcept {
  void* volatile memory = std::malloc(bytes);  // volatile, lest it be optimised away
  const bool found = memory != nullptr;
  std::free(memory);
  return found;
}

// The libraries that have data in each thread. They stay loaded from now on.
std::vector<size_t> find_modules() {
  std::vector<size_t> modules;
  const auto* library = static_cast<const link_map*>(dlopen(nullptr, RTLD_LAZY));
  for (; library != nullptr; library = library->l_next) {
    void* const handle = dlopen(library->l_name, RTLD_LAZY | RTLD_NOLOAD);
    size_t module = 0;
    if (handle && dlinfo(handle, RTLD_DI_TLS_MODID, &module) == 0 && module != 0) {
      modules.push_back(module);
    }
  }
  return modules;
}

}  // namespace

void expect_memory(size_t bytes) {
  if (!has_memory(bytes)) throw std::bad_alloc();
}

void expect_memory_to_map(size_t bytes) {
  expect_memory(bytes);
  void* const memory =
      mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (memory == MAP_FAILED) throw std::bad_alloc();
  munmap(memory, bytes);
}

bool prepare_thread() noexcept {
  static pthread_key_t is_prepared;
  static const bool has_key = pthread_key_create(&is_prepared, nullptr) == 0;
  if (has_key && pthread_getspecific(is_prepared)) return true;

  constexpr size_t kMemoryForAll = size_t{64} << 10;
  if (!has_memory(kMemoryForAll)) return false;
  static const std::vector<size_t> modules = find_modules();
  for (const size_t module : modules) {
    size_t start[2] = {module, 0};
    __tls_get_addr(&start);
  }
  if (has_key) pthread_setspecific(is_prepared, &is_prepared);
  return true;
}

}  // namespace support
