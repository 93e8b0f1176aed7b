#include "base/support/openssl.h"

#include <dlfcn.h>

#include <cstddef>
#include <stdexcept>
#include <string>

#include "base/support/thread_data.h"

namespace support {

void* find_openssl_function(const char* name) {
  // Never unloaded, as it may still have work to do when the process ends.
  static void* const library = [] {
    constexpr size_t kMemoryToLoad = size_t{8} << 20;
    expect_memory_to_map(kMemoryToLoad);
    // The copy in a wheel has a name of its own, or the program's `import ssl` would get it too.
    void* loaded = dlopen("libcrypto-tavorine.so.3", RTLD_NOW | RTLD_LOCAL);
    if (loaded == nullptr) loaded = dlopen("libcrypto.so.3", RTLD_NOW | RTLD_LOCAL);
    if (loaded == nullptr) throw std::runtime_error(std::string("OpenSSL: ") + dlerror());
    return loaded;
  }();
  void* const function = dlsym(library, name);
  if (function == nullptr) throw std::runtime_error(std::string("OpenSSL lacks ") + name);
  return function;
}

}  // namespace support
