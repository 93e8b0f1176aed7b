/*
 * Checks the digests, RC4 and AES against known answers, and the digests also against a second
 * implementation over many lengths. Inputs are written as hex and results are turned back into it,
 * so a failure prints readable text. The AES cases also cover the round trip, the key sizes and
 * the removal of padding.
 */
#include <gtest/gtest.h>

#include "base/fixtures/workspace.h"
#include "base/support/binary_text.h"
#include "base/support/digest.h"
#include "model/pdf-syntax/crypto/aes.h"
#include "model/pdf-syntax/crypto/digests.h"
#include "model/pdf-syntax/crypto/rc4.h"

namespace pdf_syntax::crypto {
namespace {

using support::as_bytes;
using support::Bytes;
using support::ByteVector;
using support::to_hex;
using enum AESCipher::Padding;

ByteVector bytes(std::string_view hex) { return support::to_vector(fixtures::from_hex(hex)); }

TEST(Digests, MatchPublishedVectors) {
  const Bytes abc = as_bytes("abc");
  EXPECT_EQ(to_hex(md5(abc)), "900150983cd24fb0d6963f7d28e17f72");
  EXPECT_EQ(to_hex(sha256(abc)),
            "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
  EXPECT_TRUE(to_hex(sha384(abc)).starts_with("cb00753f45a35e8bb5a03d699ac65007"));
  EXPECT_TRUE(to_hex(sha512(abc)).starts_with("ddaf35a193617abacc417349ae204131"));
}

TEST(Digests, AgreeWithOpenSslAroundEveryBlockBoundary) {
  using enum support::DigestAlgorithm;
  // Runs through the lengths 0 to 299, which cross several blocks of 64 bytes (MD5, SHA-256) and
  // of 128 bytes (SHA-384, SHA-512), including the lengths where the padding spills into one more
  // block. The factor 7 makes neighbouring bytes differ, so swapped or skipped bytes show.
  for (ByteVector data; data.size() < 300; data.push_back(static_cast<uint8_t>(data.size() * 7))) {
    SCOPED_TRACE(data.size());
    EXPECT_EQ(to_hex(md5(data)), to_hex(support::digest(Md5, {data})));
    EXPECT_EQ(to_hex(sha256(data)), to_hex(support::digest(Sha256, {data})));
    EXPECT_EQ(to_hex(sha384(data)), to_hex(support::digest(Sha384, {data})));
    EXPECT_EQ(to_hex(sha512(data)), to_hex(support::digest(Sha512, {data})));
  }
}

TEST(Rc4, MatchesRfc6229) {
  const Rc4 cipher(bytes("0102030405"));
  // Encrypting zeros yields the bare key stream. Its last 16 bytes start at offset 256, after the
  // cipher's byte-sized index has wrapped around.
  const ByteVector stream = cipher.apply(ByteVector(272));
  EXPECT_EQ(to_hex(Bytes(stream).first(16)), "b2396305f03dc027ccc3524a0a1118a8");
  EXPECT_EQ(to_hex(Bytes(stream).last(16)), "1cfcf62b03eddb641d77dfcf7f8d8c93");
  // Gives zeros only if the second call starts the key stream from the beginning again.
  EXPECT_EQ(cipher.apply(stream), ByteVector(272));
}

TEST(Aes, BothEnginesMatchFips197AndSp80038a) {
  constexpr std::string_view kZero = "00000000000000000000000000000000";
  constexpr std::string_view kCounting = "000102030405060708090a0b0c0d0e0f";
  constexpr std::string_view kOneBlock = "00112233445566778899aabbccddeeff";
  constexpr std::string_view kTwoBlocks =
      "6bc1bee22e409f96e93d7e117393172aae2d8a571e03ac9c9eb76fac45af8e51";
  // With a zero vector and a single block, CBC equals the bare block cipher, so the first two
  // cases test that alone. The two-block cases add the chaining and a vector that is not zero.
  const struct {
    std::string_view key, iv, plain, encrypted;
  } cases[] = {
      {kCounting, kZero, kOneBlock, "69c4e0d86a7b0430d8cdb78070b4c55a"},
      {"000102030405060708090a0b0c0d0e0f101112131415161718191a1b1c1d1e1f", kZero, kOneBlock,
       "8ea2b7ca516745bfeafc49904b496089"},
      {"2b7e151628aed2a6abf7158809cf4f3c", kCounting, kTwoBlocks,
       "7649abac8119b246cee98e9b12e9197d5086cb9b507219ee95db113a917678b2"},
      {"603deb1015ca71be2b73aef0857d77811f352c073b6108d72d9810a30914dff4", kCounting, kTwoBlocks,
       "f58c4c04d6e5f1ba779eabfb5f7bfbd69cfc4e967edb808d679f777bc6702c7d"},
  };
  for (const auto engine : {AESCipher::Engine::Fastest, AESCipher::Engine::Tables}) {
    for (const auto& c : cases) {
      const AESCipher cipher = AESCipher::create(bytes(c.key), engine).value();
      const ByteVector iv = bytes(c.iv);
      ByteVector data = bytes(c.plain);
      cipher.encrypt_cbc(data, AESCipher::Block(iv));
      EXPECT_EQ(to_hex(data), c.encrypted);
      // Keep, because these plain texts carry no padding.
      EXPECT_EQ(to_hex(cipher.decrypt_cbc(data, AESCipher::Block(iv), Keep)), c.plain);
    }
  }
  // Only keys of 16 and 32 bytes are exercised above; one of 24 bytes, as AES-192 has, must be
  // refused.
  EXPECT_FALSE(AESCipher::create(ByteVector(24)));
}

TEST(Aes, RemovesOnlySoundPaddingAndIgnoresAPartialBlock) {
  const uint8_t zeros[16] = {};
  const AESCipher cipher = AESCipher::create(zeros).value();
  // The sizes are those left of 32 bytes. Three 3s are removed and so is a full block of 16s. The
  // rest stays whole: in 2, 3, 3 one byte disagrees with the count, 0 is no valid count, and 17 is
  // more than a block.
  const struct {
    ByteVector ending;
    size_t size;
  } cases[] = {{{3, 3, 3}, 29},
               {ByteVector(16, 16), 16},
               {{2, 3, 3}, 32},
               {{0}, 32},
               {ByteVector(17, 17), 32}};
  for (const auto& c : cases) {
    // The text and its ending fill exactly two blocks. The four bytes of "rest" then begin a
    // third, which must not count in the decrypted size.
    ByteVector data(32 - c.ending.size(), 'x');
    support::append(data, c.ending);
    support::append(data, "rest");
    cipher.encrypt_cbc(data, zeros);
    EXPECT_EQ(cipher.decrypt_cbc(data, zeros, Remove).size(), c.size) << to_hex(c.ending);
  }
}

}  // namespace
}  // namespace pdf_syntax::crypto
