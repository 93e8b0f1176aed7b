/*
 * Hashes bytes with XXH3, inlined from its header, into two 64-bit halves.
 */
#include "base/support/hash.h"

#define XXH_INLINE_ALL
#include <xxhash.h>

namespace support {

Hash128 hash128(Bytes bytes) {
  const XXH128_hash_t hash = XXH3_128bits(bytes.data(), bytes.size());
  return {hash.low64, hash.high64};
}

}  // namespace support
