/*
 * Takes AES there and back around the block boundary. With the vector's 16 bytes, 0 and 15 bytes
 * become 32, and 16 become 48.
 */
#include "model/morsane/encryption/crypt_filter.h"

#include <gtest/gtest.h>

namespace tavorine_morsane::encryption {
namespace {

using support::ByteVector;

TEST(CryptFilter, PadsToWholeBlocksUnderAFreshVector) {
  const ByteVector key(32, 7);
  for (const size_t size : {0, 15, 16}) {
    for (const CryptFilter filter : {CryptFilter::Aes128, CryptFilter::Aes256}) {
      const ByteVector plain(size, 'x');
      const ByteVector encrypted = encrypt(filter, key, {5}, plain);
      EXPECT_EQ(encrypted.size(), size < 16 ? 32U : 48U);
      // The same input must give different bytes each time, through the random vector.
      EXPECT_NE(encrypted, encrypt(filter, key, {5}, plain));
      EXPECT_EQ(decrypt(filter, key, {5}, encrypted), plain);
    }
  }
}

}  // namespace
}  // namespace tavorine_morsane::encryption
