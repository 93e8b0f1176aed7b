// Deflate (RFC 1951), bare or in the zlib wrapper (RFC 1950). Safe to call from any thread.
// Inflating can throw WorkLimitExceeded.
#pragma once

#include "base/support/bytes.h"

namespace support {

enum class DeflateFormat { Zlib, Raw };

enum class InflateStatus {
  Complete,
  Truncated,  // the input ended early
  Damaged,    // a bad header, block or checksum
  TooLarge,   // the output would pass the limit
};

struct Inflated {
  // Everything before the damage or the end. Empty when the status is TooLarge.
  ByteVector data;
  InflateStatus status;
};

// Bytes after the end of the stream are ignored. `expected_size`, if known, saves a guess.
Inflated inflate(Bytes input, size_t limit, DeflateFormat format = DeflateFormat::Zlib,
                 size_t expected_size = 0);

// The fast half of `inflate`: Complete or TooLarge, and nothing at all for a damaged stream.
std::optional<Inflated> inflate_intact(Bytes input, size_t limit, DeflateFormat format,
                                       size_t expected_size = 0);

// A zlib stream. `level` runs from 1 (fastest) to 12 (smallest).
ByteVector deflate(Bytes input, int level = 6);

}  // namespace support
