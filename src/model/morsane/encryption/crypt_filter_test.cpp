#include "model/morsane/encryption/crypt_filter.h"

#include <gtest/gtest.h>

namespace tavorine_morsane::encryption {
namespace {

using support::ByteVector;

TEST(Cipher, PadsToWholeBlocksUnderAFreshVector) {
  Cipher cipher;
  for (const size_t size : {0, 15, 16}) {
    for (const CryptFilter filter : {CryptFilter::Aes128, CryptFilter::Aes256}) {
      const ByteVector key(filter == CryptFilter::Aes128 ? 16 : 32, 7);
      const ByteVector plain(size, 'x');
      const ByteVector encrypted = cipher.encrypt(filter, key, plain).value();
      EXPECT_EQ(encrypted.size(), size < 16 ? 32U : 48U);
      EXPECT_NE(encrypted, cipher.encrypt(filter, key, plain).value());
      EXPECT_EQ(cipher.decrypt(filter, key, encrypted).value(), plain);
    }
  }
}

TEST(Cipher, RefusesMalformedCipherText) {
  Cipher cipher;
  const ByteVector key(16, 7);
  const auto decrypt = [&](const ByteVector& data) {
    return cipher.decrypt(CryptFilter::Aes128, key, data);
  };
  EXPECT_EQ(decrypt({}).value(), ByteVector());
  EXPECT_EQ(decrypt(ByteVector(16)).value(), ByteVector());
  EXPECT_EQ(decrypt(ByteVector(20)).error(), DecryptionError::InvalidCipherTextLength);
  EXPECT_EQ(cipher.decrypt(CryptFilter::Aes256, key, ByteVector(20)).error(),
            DecryptionError::InvalidKeyLength);

  // Without its last block, the cipher text ends in the "padding" that the test chose.
  for (const uint8_t last : {0, 3, 17}) {
    ByteVector plain(16, 2);
    plain.back() = last;
    ByteVector encrypted = cipher.encrypt(CryptFilter::Aes128, key, plain).value();
    encrypted.resize(32);
    EXPECT_EQ(decrypt(encrypted).error(), DecryptionError::Padding);
  }
}

}  // namespace
}  // namespace tavorine_morsane::encryption
