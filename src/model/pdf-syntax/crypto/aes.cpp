/*
 * Runs AES in CBC mode on either of two engines, one built on tables computed at compile time, the
 * other on the x86 AES instructions. `create` expands the key once into round keys and fixes the
 * engine. Encryption walks those keys forwards, while `decrypt_cbc` first derives a reversed and
 * partly transformed set, so that both directions share one round structure. The engines take the
 * same keys and step through the data sixteen bytes at a time without checking the size, so the
 * two CBC methods cut off a partial block before they call one.
 */
#include "model/pdf-syntax/crypto/aes.h"

#include <algorithm>
#include <bit>

#if defined(__x86_64__)
#include <wmmintrin.h>
#endif

namespace pdf_syntax::crypto {
namespace {

using support::Bytes;
using support::MutableBytes;
using State = std::array<uint32_t, 4>;
using RoundKeys = std::span<const State>;
using Block = AESCipher::Block;

constexpr size_t kBlockSize = AESCipher::kBlockSize;

static_assert(std::endian::native == std::endian::little, "blocks are copied into their columns");

// The product in the field of FIPS 197, 4.2.
constexpr uint8_t multiply(uint8_t a, uint8_t b) {
  uint8_t product = 0;
  for (; b != 0; b >>= 1) {
    if ((b & 1) != 0) product ^= a;
    // Doubles `a` in the field: when the top bit is shifted out, 0x1B is folded back in. So 0x80
    // becomes 0x1B, not 0.
    a = static_cast<uint8_t>(a << 1 ^ (a >= 0x80 ? 0x1B : 0));
  }
  return product;
}

using SBox = std::array<uint8_t, 256>;

constexpr SBox kSBox = [] {
  // Zero has no inverse and the loop below does not reach it, so its entry is set here.
  SBox box{0x63};
  // The powers of 3 run through the field, and those of its inverse, 0xF6, through their inverses.
  uint8_t value = 1;
  uint8_t inverse = 1;
  do {
    box[value] = 0x63;
    // For value 1 the inverse is 1, its five rotations combine to 0x1F, and 0x63 ^ 0x1F gives the
    // entry 0x7C.
    for (int i = 0; i < 5; ++i) box[value] ^= std::rotl(inverse, i);
    value = multiply(value, 3);
    inverse = multiply(inverse, 0xF6);
  } while (value != 1);
  return box;
}();

constexpr SBox kInverseSBox = [] {
  SBox box{};
  for (size_t i = 0; i < box.size(); ++i) box[kSBox[i]] = static_cast<uint8_t>(i);
  return box;
}();

// One direction of the cipher.
struct Rounds {
  constexpr Rounds(const SBox& substitution, std::array<uint8_t, 4> mix, size_t row_shift)
      : box(substitution), shift(row_shift) {
    for (size_t i = 0; i < box.size(); ++i) {
      for (size_t row = 0; row < 4; ++row) {
        // Merges substitution and column mixing into one lookup. Byte 0 under encryption
        // substitutes to 0x63, whose products with 2, 1, 1 and 3 are C6, 63, 63 and A5, so with
        // row 0 lowest the entry is 0xA56363C6.
        mixed[i] |= uint32_t{multiply(box[i], mix[row])} << 8 * row;
      }
    }
  }

  SBox box;
  std::array<uint32_t, 256> mixed{};  // what a byte of row 0 adds to its column
  // How many columns further on each successive row takes its byte from. Decryption uses 3, which
  // modulo 4 is one column back and so undoes the 1 of encryption.
  size_t shift;
};

constexpr Rounds kEncryption(kSBox, {2, 1, 1, 3}, 1);
constexpr Rounds kDecryption(kInverseSBox, {14, 9, 13, 11}, 3);

constexpr uint8_t byte_of(uint32_t column, int row) {
  return static_cast<uint8_t>(column >> 8 * row);
}

uint32_t substitute(uint32_t word) {
  uint32_t result = 0;
  for (int row = 0; row < 4; ++row) result |= uint32_t{kSBox[byte_of(word, row)]} << 8 * row;
  return result;
}

State inv_mix_columns(const State& state) {
  State result{};
  for (size_t column = 0; column < 4; ++column) {
    for (int row = 0; row < 4; ++row) {
      // The decryption table applies the inverse S-box before it mixes. Sending the byte through
      // `kSBox` first cancels that and leaves the mixing alone, which is what round keys need.
      result[column] ^= std::rotl(kDecryption.mixed[kSBox[byte_of(state[column], row)]], 8 * row);
    }
  }
  return result;
}

State load(const uint8_t* block) {
  State state;
  std::memcpy(state.data(), block, kBlockSize);
  return state;
}

State operator^(const State& a, const State& b) {
  return {a[0] ^ b[0], a[1] ^ b[1], a[2] ^ b[2], a[3] ^ b[3]};
}

template <const Rounds& kRounds, bool kMix>
State run_round(const State& state, State key) {
#pragma GCC unroll 4
  for (size_t column = 0; column < 4; ++column) {
#pragma GCC unroll 4
    for (int row = 0; row < 4; ++row) {
      // In row 1 of column 3, encryption reads column (3 + 1) % 4 = 0, and decryption column (3 +
      // 3) % 4 = 2.
      const uint8_t byte = byte_of(state[(column + row * kRounds.shift) % 4], row);
      // `key` is a copy that gathers the result, so adding the round key needs no step of its own.
      // The tables are made for row 0, and the rotation moves an entry to the byte's real row. In
      // the last round the conditional widens the bare S-box byte to 32 bits, so it rotates within
      // the column.
      key[column] ^= std::rotl(kMix ? kRounds.mixed[byte] : kRounds.box[byte], 8 * row);
    }
  }
  return key;
}

template <const Rounds& kRounds>
State run_rounds(State state, RoundKeys keys) {
  state = state ^ keys.front();
  // With 11 keys this makes nine mixing rounds. The first key is added before them, and the last
  // belongs to the round without mixing.
  for (size_t i = 1; i + 1 < keys.size(); ++i) state = run_round<kRounds, true>(state, keys[i]);
  return run_round<kRounds, false>(state, keys.back());
}

void encrypt_with_tables(RoundKeys keys, MutableBytes data, Block iv) {
  State chain = load(iv.data());
  for (size_t at = 0; at < data.size(); at += kBlockSize) {
    chain = run_rounds<kEncryption>(chain ^ load(&data[at]), keys);
    std::memcpy(&data[at], chain.data(), kBlockSize);
  }
}

void decrypt_with_tables(RoundKeys keys, Bytes data, Block iv, MutableBytes plain) {
  for (size_t at = 0; at < data.size(); at += kBlockSize) {
    // The previous ciphertext block is read back from `data`, so `plain` must not overlap it: a
    // block already decrypted would have replaced the chaining value.
    const State chain = load(at == 0 ? iv.data() : &data[at - kBlockSize]);
    const State block = run_rounds<kDecryption>(load(&data[at]), keys) ^ chain;
    std::memcpy(&plain[at], block.data(), kBlockSize);
  }
}

#if defined(__x86_64__)

// Asked at run time, because the functions marked with the `aes` target may run only on a
// processor that has the instructions. `create` stores the answer in `use_instructions_`.
bool has_instructions() { return __builtin_cpu_supports("aes"); }

__m128i load_vector(const void* block) {
  return _mm_loadu_si128(static_cast<const __m128i*>(block));
}
void store_vector(void* block, __m128i value) {
  _mm_storeu_si128(static_cast<__m128i*>(block), value);
}

[[gnu::target("aes")]] void encrypt_with_instructions(RoundKeys keys, MutableBytes data, Block iv) {
  __m128i chain = load_vector(iv.data());
  for (size_t at = 0; at < data.size(); at += kBlockSize) {
    chain ^= load_vector(&data[at]) ^ load_vector(&keys.front());
    for (size_t i = 1; i + 1 < keys.size(); ++i) {
      chain = _mm_aesenc_si128(chain, load_vector(&keys[i]));
    }
    chain = _mm_aesenclast_si128(chain, load_vector(&keys.back()));
    store_vector(&data[at], chain);
  }
}

// The blocks do not wait for each other, so the processor overlaps them.
[[gnu::target("aes")]] void decrypt_with_instructions(RoundKeys keys, Bytes data, Block iv,
                                                      MutableBytes plain) {
  __m128i chain = load_vector(iv.data());
  for (size_t at = 0; at < data.size(); at += kBlockSize) {
    const __m128i stored = load_vector(&data[at]);
    __m128i block = stored ^ load_vector(&keys.front());
#pragma GCC unroll 13
    for (size_t i = 1; i + 1 < keys.size(); ++i) {
      // This instruction performs a round of the equivalent inverse cipher, so the inner keys must
      // have gone through `inv_mix_columns`.
      block = _mm_aesdec_si128(block, load_vector(&keys[i]));
    }
    store_vector(&plain[at], _mm_aesdeclast_si128(block, load_vector(&keys.back())) ^ chain);
    chain = stored;
  }
}

#else

bool has_instructions() { return false; }
constexpr auto encrypt_with_instructions = encrypt_with_tables;
constexpr auto decrypt_with_instructions = decrypt_with_tables;

#endif

size_t padding_size(Bytes plain) {
  // A last byte above 16 cannot be a padding length. Since `plain` holds whole blocks, any smaller
  // value stays within it. An ending of 03 03 03 gives 3, one of 02 03 03 gives 0.
  if (plain.empty() || plain.back() > kBlockSize) return 0;
  const uint8_t size = plain.back();
  return std::ranges::count(plain.last(size), size) == size ? size : 0;
}

}  // namespace

std::optional<AESCipher> AESCipher::create(Bytes key, Engine engine) {
  if (key.size() != 16 && key.size() != 32) return std::nullopt;
  const size_t key_words = key.size() / 4;
  AESCipher cipher;
  // A 16-byte key has 4 words and yields 11 round keys, a 32-byte key has 8 and yields 15, the
  // capacity of `round_keys_`.
  cipher.key_count_ = key_words + 7;
  cipher.use_instructions_ = engine == Engine::Fastest && has_instructions();

  std::memcpy(cipher.round_keys_.data(), key.data(), key.size());
  const auto word = [&](size_t i) -> uint32_t& { return cipher.round_keys_[i / 4][i % 4]; };
  uint8_t round_constant = 1;
  for (size_t i = key_words; i < cipher.key_count_ * 4; ++i) {
    uint32_t mixed = word(i - 1);
    // For a 16-byte key this coincides with the condition below. For a 32-byte key it also catches
    // the words halfway between, such as word 12, which are substituted but neither rotated nor
    // given a constant.
    if (i % 4 == 0) mixed = substitute(mixed);
    if (i % key_words == 0) {
      // The first byte of a word is its lowest, so rotating right moves the second byte to the
      // front. The constant doubles in the field: after 0x80 comes 0x1B.
      mixed = std::rotr(mixed, 8) ^ round_constant;
      round_constant = multiply(round_constant, 2);
    }
    word(i) = word(i - key_words) ^ mixed;
  }
  return cipher;
}

support::ByteVector AESCipher::decrypt_cbc(Bytes data, Block iv, Padding padding) const {
  // The keys of the equivalent inverse cipher (FIPS 197, 5.3.5), which both engines run.
  decltype(round_keys_) inverse_keys{};
  std::reverse_copy(round_keys_.begin(), round_keys_.begin() + key_count_, inverse_keys.begin());
  // The inner rounds mix the state before they add the key, so their keys must be mixed too. The
  // first and last keys are added where no mixing follows, and stay as they are.
  for (size_t i = 1; i + 1 < key_count_; ++i) inverse_keys[i] = inv_mix_columns(inverse_keys[i]);

  // Rounds down to whole blocks: 35 bytes of data give 32 of plaintext.
  support::ByteVector plain(data.size() / kBlockSize * kBlockSize);
  const auto decrypt = use_instructions_ ? decrypt_with_instructions : decrypt_with_tables;
  decrypt({inverse_keys.data(), key_count_}, data.first(plain.size()), iv, plain);
  if (padding == Padding::Remove) plain.resize(plain.size() - padding_size(plain));
  return plain;
}

void AESCipher::encrypt_cbc(MutableBytes data, Block iv) const {
  const auto encrypt = use_instructions_ ? encrypt_with_instructions : encrypt_with_tables;
  encrypt({round_keys_.data(), key_count_}, data.first(data.size() / kBlockSize * kBlockSize), iv);
}

}  // namespace pdf_syntax::crypto
