/*
 * Implements RC4 in two steps: the constructor mixes the key into a permutation once, and apply
 * runs the key stream on a copy of it.
 */
#include "model/pdf-syntax/crypto/rc4.h"

#include <numeric>
#include <stdexcept>

namespace pdf_syntax::crypto {

Rc4::Rc4(support::Bytes key) {
  if (key.empty()) throw std::invalid_argument("RC4 needs a key");
  std::iota(permutation_.begin(), permutation_.end(), 0);
  uint8_t j = 0;
  size_t k = 0;
  for (uint8_t& entry : permutation_) {
    // The byte type of j wraps the sum modulo 256, so it stays inside the table.
    j += entry + key[k];
    std::swap(entry, permutation_[j]);
    if (++k == key.size()) k = 0;
  }
}

support::ByteVector Rc4::apply(support::Bytes data) const {
  support::ByteVector result = support::to_vector(data);
  auto state = permutation_;
  uint8_t i = 0;
  uint8_t j = 0;
  for (uint8_t& byte : result) {
    const uint8_t at_i = state[++i];
    j += at_i;
    const uint8_t at_j = state[j];
    state[i] = at_j;
    state[j] = at_i;
    // Without the cast the sum is an int and could pass 255: 200 + 100 must read entry 44.
    byte ^= state[static_cast<uint8_t>(at_i + at_j)];
  }
  return result;
}

}  // namespace pdf_syntax::crypto
