/*
 * Computes MD5 and three SHA-2 digests of a message that lies whole in memory. Each public
 * function picks the starting state, and `for_each_block` pads the message and feeds it block by
 * block to a compression function that folds it into that state. The SHA-2 digests share one
 * template, which varies in word size, rotation amounts, starting values and the number of bytes
 * kept. The state is local to each call, so calls do not affect one another.
 */
#include "model/pdf-syntax/crypto/digests.h"

#include <algorithm>
#include <bit>

namespace pdf_syntax::crypto {
namespace {

using support::Bytes;

// Hands `compress` the blocks of the padded message. Only the last one or two are copied.
template <size_t BlockSize, std::endian LengthOrder, typename Compress>
void for_each_block(Bytes data, Compress compress) {
  // Taken before the loop, which shortens `data` as it goes.
  const uint64_t bit_count = uint64_t{data.size()} * 8;
  for (; data.size() >= BlockSize; data = data.subspan(BlockSize)) compress(data.data());

  // The length field has 8 bytes for 64-byte blocks and 16 for 128-byte ones. Eight are written
  // below, and the rest of the longer field stays zero from the initialisation of `tail`.
  constexpr size_t kLengthSize = BlockSize / 8;
  std::array<uint8_t, 2 * BlockSize> tail{};
  *std::ranges::copy(data, tail.begin()).out = 0x80;
  // The strict comparison leaves room for the 0x80 byte. With 64-byte blocks, 55 remaining bytes
  // still fit into one block, while 56 need two.
  const size_t end = data.size() + kLengthSize < BlockSize ? BlockSize : 2 * BlockSize;
  for (size_t i = 0; i < 8; ++i) {
    // A message of 3 bytes has 24 bits, so with 64-byte blocks 0x18 goes to offset 63 in
    // big-endian order and to offset 56 in little-endian order.
    const size_t at = LengthOrder == std::endian::big ? end - 1 - i : end - 8 + i;
    tail[at] = static_cast<uint8_t>(bit_count >> 8 * i);
  }
  for (size_t at = 0; at < end; at += BlockSize) compress(&tail[at]);
}

// The first 32 bits of the fractions of |sin 1| to |sin 64|.
constexpr uint32_t kSines[64] = {
    0xd76aa478, 0xe8c7b756, 0x242070db, 0xc1bdceee, 0xf57c0faf, 0x4787c62a, 0xa8304613, 0xfd469501,
    0x698098d8, 0x8b44f7af, 0xffff5bb1, 0x895cd7be, 0x6b901122, 0xfd987193, 0xa679438e, 0x49b40821,
    0xf61e2562, 0xc040b340, 0x265e5a51, 0xe9b6c7aa, 0xd62f105d, 0x02441453, 0xd8a1e681, 0xe7d3fbc8,
    0x21e1cde6, 0xc33707d6, 0xf4d50d87, 0x455a14ed, 0xa9e3e905, 0xfcefa3f8, 0x676f02d9, 0x8d2a4c8a,
    0xfffa3942, 0x8771f681, 0x6d9d6122, 0xfde5380c, 0xa4beea44, 0x4bdecfa9, 0xf6bb4b60, 0xbebfbc70,
    0x289b7ec6, 0xeaa127fa, 0xd4ef3085, 0x04881d05, 0xd9d4d039, 0xe6db99e5, 0x1fa27cf8, 0xc4ac5665,
    0xf4292244, 0x432aff97, 0xab9423a7, 0xfc93a039, 0x655b59c3, 0x8f0ccc92, 0xffeff47d, 0x85845dd1,
    0x6fa87e4f, 0xfe2ce6e0, 0xa3014314, 0x4e0811a1, 0xf7537e82, 0xbd3af235, 0x2ad7d2bb, 0xeb86d391};

void compress_md5(std::array<uint32_t, 4>& state, const uint8_t* block) {
  static_assert(std::endian::native == std::endian::little);
  constexpr int kRotations[4][4] = {
      {7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};
  uint32_t words[16];
  std::memcpy(words, block, sizeof words);
  auto [a, b, c, d] = state;
#pragma GCC unroll 64
  for (size_t i = 0; i < 64; ++i) {
    uint32_t sum = a + kSines[i];
    // Each group of 16 steps has its own mixing function and its own order of words. The index
    // formulas visit all 16 words once per group: in the second, steps 16, 17 and 18 take words 1,
    // 6 and 11.
    switch (i / 16) {
      case 0: sum += ((b & c) | (~b & d)) + words[i]; break;
      case 1: sum += ((d & b) | (~d & c)) + words[(5 * i + 1) % 16]; break;
      case 2: sum += (b ^ c ^ d) + words[(3 * i + 5) % 16]; break;
      default: sum += (c ^ (b | ~d)) + words[7 * i % 16]; break;
    }
    // The variables change roles after each step. `c` must take the old `b` before `b` is
    // increased, and `sum` is complete before any of them moves.
    a = d;
    d = c;
    c = b;
    b += std::rotl(sum, kRotations[i / 16][i % 4]);
  }
  state = {state[0] + a, state[1] + b, state[2] + c, state[3] + d};
}

// The first 64 bits of the fractions of the roots of the first primes. SHA-256 takes their upper
// halves.
constexpr uint64_t kSquareRoots[16] = {
    0x6a09e667f3bcc908, 0xbb67ae8584caa73b, 0x3c6ef372fe94f82b, 0xa54ff53a5f1d36f1,
    0x510e527fade682d1, 0x9b05688c2b3e6c1f, 0x1f83d9abfb41bd6b, 0x5be0cd19137e2179,
    0xcbbb9d5dc1059ed8, 0x629a292a367cd507, 0x9159015a3070dd17, 0x152fecd8f70e5939,
    0x67332667ffc00b31, 0x8eb44a8768581511, 0xdb0c2e0d64f98fa7, 0x47b5481dbefa4fa4};
// The round constants, one for each round. The 32-bit family uses the first 64, the 64-bit family
// all 80.
constexpr uint64_t kCubeRoots[80] = {
    0x428a2f98d728ae22, 0x7137449123ef65cd, 0xb5c0fbcfec4d3b2f, 0xe9b5dba58189dbbc,
    0x3956c25bf348b538, 0x59f111f1b605d019, 0x923f82a4af194f9b, 0xab1c5ed5da6d8118,
    0xd807aa98a3030242, 0x12835b0145706fbe, 0x243185be4ee4b28c, 0x550c7dc3d5ffb4e2,
    0x72be5d74f27b896f, 0x80deb1fe3b1696b1, 0x9bdc06a725c71235, 0xc19bf174cf692694,
    0xe49b69c19ef14ad2, 0xefbe4786384f25e3, 0x0fc19dc68b8cd5b5, 0x240ca1cc77ac9c65,
    0x2de92c6f592b0275, 0x4a7484aa6ea6e483, 0x5cb0a9dcbd41fbd4, 0x76f988da831153b5,
    0x983e5152ee66dfab, 0xa831c66d2db43210, 0xb00327c898fb213f, 0xbf597fc7beef0ee4,
    0xc6e00bf33da88fc2, 0xd5a79147930aa725, 0x06ca6351e003826f, 0x142929670a0e6e70,
    0x27b70a8546d22ffc, 0x2e1b21385c26c926, 0x4d2c6dfc5ac42aed, 0x53380d139d95b3df,
    0x650a73548baf63de, 0x766a0abb3c77b2a8, 0x81c2c92e47edaee6, 0x92722c851482353b,
    0xa2bfe8a14cf10364, 0xa81a664bbc423001, 0xc24b8b70d0f89791, 0xc76c51a30654be30,
    0xd192e819d6ef5218, 0xd69906245565a910, 0xf40e35855771202a, 0x106aa07032bbd1b8,
    0x19a4c116b8d2d0c8, 0x1e376c085141ab53, 0x2748774cdf8eeb99, 0x34b0bcb5e19b48a8,
    0x391c0cb3c5c95a63, 0x4ed8aa4ae3418acb, 0x5b9cca4f7763e373, 0x682e6ff3d6b2b8a3,
    0x748f82ee5defb2fc, 0x78a5636f43172f60, 0x84c87814a1f0ab72, 0x8cc702081a6439ec,
    0x90befffa23631e28, 0xa4506cebde82bde9, 0xbef9a3f7b2c67915, 0xc67178f2e372532b,
    0xca273eceea26619c, 0xd186b8c721c0c207, 0xeada7dd6cde0eb1e, 0xf57d4f7fee6ed178,
    0x06f067aa72176fba, 0x0a637dc5a2c898a6, 0x113f9804bef90dae, 0x1b710b35131c471b,
    0x28db77f523047d84, 0x32caab7b40c72493, 0x3c9ebe0a15c9bebc, 0x431d67c49c100d4c,
    0x4cc5d4becb3e42b6, 0x597f299cfc657e2a, 0x5fcb6fab3ad6faec, 0x6c44198c4a475817};

// The two families of SHA-2 differ only in these numbers.
struct Narrow {
  using Word = uint32_t;
  static constexpr size_t kRounds = 64;
  // The first row serves the word 15 places back in the schedule, the second the word 2 places
  // back. The last number of each row is a plain shift, the others are rotations.
  static constexpr int kSchedule[2][3] = {{7, 18, 3}, {17, 19, 10}};
  // Three rotations per row, the first row for `a` and the second for `e`.
  static constexpr int kRound[2][3] = {{2, 13, 22}, {6, 11, 25}};
};

struct Wide {
  using Word = uint64_t;
  static constexpr size_t kRounds = 80;
  static constexpr int kSchedule[2][3] = {{1, 8, 7}, {19, 61, 6}};
  static constexpr int kRound[2][3] = {{28, 34, 39}, {14, 18, 41}};
};

template <typename Word>
constexpr Word upper_bits(uint64_t value) {
  // For 32-bit words 0x428a2f98d728ae22 gives 0x428a2f98. For 64-bit words the shift is 0 and the
  // value stays whole.
  return static_cast<Word>(value >> (64 - 8 * sizeof(Word)));
}

template <typename Family, typename Word = typename Family::Word>
void compress_sha2(std::array<Word, 8>& state, const uint8_t* block) {
  const auto small_sigma = [](Word x, const int(&by)[3]) {
    return std::rotr(x, by[0]) ^ std::rotr(x, by[1]) ^ (x >> by[2]);
  };
  const auto big_sigma = [](Word x, const int(&by)[3]) {
    return std::rotr(x, by[0]) ^ std::rotr(x, by[1]) ^ std::rotr(x, by[2]);
  };

  // A sliding window instead of the full schedule: 16 words are enough, because a new word depends
  // on none older than that.
  Word schedule[16];
  auto [a, b, c, d, e, f, g, h] = state;
  for (size_t base = 0; base < Family::kRounds; base += 16) {
#pragma GCC unroll 16
    for (size_t i = 0; i < 16; ++i) {
      if (base == 0) {
        schedule[i] = support::load_big_endian<Word>(block + i * sizeof(Word));
      } else {
        // The slot still holds the word from 16 rounds ago, which is why the rest is added to it.
        // Offsets 1, 9 and 14 are the words 15, 7 and 2 rounds back. In round 18 the last of these
        // is slot (2 + 14) % 16 = 0, already renewed in round 16, so the slots must be updated in
        // rising order.
        schedule[i] += small_sigma(schedule[(i + 1) % 16], Family::kSchedule[0]) +
                       schedule[(i + 9) % 16] +
                       small_sigma(schedule[(i + 14) % 16], Family::kSchedule[1]);
      }
      // `g ^ (e & (f ^ g))` takes the bit of `f` where `e` has a 1 and that of `g` where it has a
      // 0.
      const Word first = h + big_sigma(e, Family::kRound[1]) + (g ^ (e & (f ^ g))) +
                         upper_bits<Word>(kCubeRoots[base + i]) + schedule[i];
      // The last term is the majority of `a`, `b` and `c`, bit by bit.
      const Word second = big_sigma(a, Family::kRound[0]) + ((a & b) | (c & (a | b)));
      // The moves run from `h` back to `a`, so each variable is read before it is overwritten. `e`
      // in particular needs the old `d`.
      h = g;
      g = f;
      f = e;
      e = d + first;
      d = c;
      c = b;
      b = a;
      a = first + second;
    }
  }
  const Word results[] = {a, b, c, d, e, f, g, h};
  // Adds the result to the state from before the block, which is what chains the blocks together.
  for (size_t i = 0; i < 8; ++i) state[i] += results[i];
}

template <typename Family, size_t Size>
std::array<uint8_t, Size> sha2(Bytes data, std::span<const uint64_t, 8> initial_values) {
  using Word = typename Family::Word;
  std::array<Word, 8> state;
  std::ranges::transform(initial_values, state.begin(), upper_bits<Word>);
  // A block is 16 words: 64 bytes in the narrow family, 128 in the wide one.
  for_each_block<16 * sizeof(Word), std::endian::big>(
      data, [&](const uint8_t* block) { compress_sha2<Family>(state, block); });

  std::array<uint8_t, Size> digest;
  for (size_t i = 0; i < Size; ++i) {
    // Writes each word with its highest byte first. Rotating by 8 brings the top byte of a word to
    // the bottom, where the cast keeps it. For 32-bit words, byte 5 rotates word 1 by 48, which
    // counts as 16, and yields its second byte. If `Size` is smaller than the state, the last
    // words are left out.
    digest[i] =
        static_cast<uint8_t>(std::rotl(state[i / sizeof(Word)], 8 * static_cast<int>(i + 1)));
  }
  return digest;
}

}  // namespace

std::array<uint8_t, 16> md5(Bytes data) {
  std::array<uint32_t, 4> state = {0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476};
  for_each_block<64, std::endian::little>(
      data, [&](const uint8_t* block) { compress_md5(state, block); });
  // MD5 gives its words out lowest byte first, which is how they lie in memory on the
  // little-endian machines that `compress_md5` insists on.
  return std::bit_cast<std::array<uint8_t, 16>>(state);
}

std::array<uint8_t, 32> sha256(Bytes data) {
  return sha2<Narrow, 32>(data, std::span(kSquareRoots).first<8>());
}

std::array<uint8_t, 48> sha384(Bytes data) {
  // Starts from the roots of the ninth to sixteenth primes and keeps 48 of the 64 bytes of state,
  // so the result is not a prefix of the SHA-512 digest.
  return sha2<Wide, 48>(data, std::span(kSquareRoots).last<8>());
}

std::array<uint8_t, 64> sha512(Bytes data) {
  // The same eight roots as for SHA-256, here in their full 64 bits.
  return sha2<Wide, 64>(data, std::span(kSquareRoots).first<8>());
}

}  // namespace pdf_syntax::crypto
