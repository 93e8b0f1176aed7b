// OpenSSL, loaded when something first needs it. Few calls do, and it takes longer to load than
// many a page to draw, so nothing links it.
#pragma once

namespace support {

// Safe to call from any thread. Throws std::runtime_error if the library cannot be loaded or lacks
// the function, and std::bad_alloc if there is too little memory for it.
void* find_openssl_function(const char* name);

}  // namespace support

// A function of its headers: OPENSSL(EVP_MD_fetch)(nullptr, "MD5", nullptr).
#define OPENSSL(function)                                                                 \
  ([] {                                                                                   \
    static auto* const found =                                                            \
        reinterpret_cast<decltype(&function)>(support::find_openssl_function(#function)); \
    return found;                                                                         \
  }())
