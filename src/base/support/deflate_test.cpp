/*
 * Checks that inflate returns the output it had before a fault together with a status that names
 * the fault, and that limits on output and on work both stop it.
 */
#include "base/support/deflate.h"

#include <gtest/gtest.h>

#include "base/fixtures/workspace.h"
#include "base/support/work.h"

namespace support {
namespace {

TEST(Inflate, KeepsWhatPrecedesTheDamage) {
  // zlib.compress(b"hello", 0) in Python
  const std::string sound = fixtures::from_hex("7801 01 0500 faff 68656c6c6f 062c0215");
  // The stored text starts at byte 7, so the first ten bytes give only "hel". The third case has
  // "!" in place of the checksum's last byte, 0x15.
  const struct {
    std::string input;
    std::string_view output;
    InflateStatus status;
  } cases[] = {{sound + "junk", "hello", InflateStatus::Complete},
               {sound.substr(0, 10), "hel", InflateStatus::Truncated},
               {sound.substr(0, 15) + "!", "hello", InflateStatus::Damaged},
               {"", "", InflateStatus::Truncated}};
  for (const auto& c : cases) {
    const Inflated result = inflate(as_bytes(c.input), 100);
    EXPECT_EQ(as_text(result.data), c.output);
    EXPECT_EQ(result.status, c.status);
  }
}

TEST(Inflate, StopsAtTheLimit) {
  const ByteVector zeros(1 << 20);
  const ByteVector packed = deflate(zeros);
  EXPECT_EQ(inflate(packed, zeros.size()).data, zeros);
  // The limit is inclusive: 1048576 bytes just fit.
  EXPECT_EQ(inflate(packed, zeros.size() - 1).status, InflateStatus::TooLarge);
}

TEST(Inflate, RefusesInputThatCouldOutlastTheLimitOfWork) {
  // Four empty blocks of fixed codes fill five bytes.
  const std::string four_blocks = fixtures::from_hex("0208208000");
  std::string blocks;
  for (int i = 0; i < 1000; ++i) blocks += four_blocks;
  blocks += fixtures::from_hex("0300");
  EXPECT_EQ(inflate(as_bytes(blocks), 100, DeflateFormat::Raw).status, InflateStatus::Complete);

  // 5002 bytes of input allow 500200 units for 4001 blocks, about 125 each. The blocks are empty,
  // so the limit on output can never stop them.
  const WorkLimit limit(100 * blocks.size());
  EXPECT_THROW(inflate(as_bytes(blocks), 100, DeflateFormat::Raw), WorkLimitExceeded);
}

}  // namespace
}  // namespace support
