/*
 * Compares the fallback inflater with zlib on stored, fixed, dynamic and often flushed streams,
 * first whole and then cut at many places. A cut stream must yield the very bytes that the strict
 * inflater gets from the same prefix.
 */
#include "model/pdf-syntax/filter/fallback_inflater.h"

#include <gtest/gtest.h>

#include "base/fixtures/workspace.h"
#include "base/support/deflate.h"

namespace pdf_syntax::filter::flate {
namespace {

using support::as_bytes;
using support::as_text;

TEST(FallbackInflater, AgreesWithZlibOnWholeAndCutStreams) {
  const fixtures::Workspace workspace;
  // Skewed bytes get long codes; the run and the far copy reach the longest length and distance.
  workspace.run_python(R"(
import random, zlib
random.seed(3)
start = bytes(min(255, int(random.expovariate(0.08))) for _ in range(31000))
plain = start + b"x" * 1000 + start[:9000]
open("plain", "wb").write(plain)
for name, level, strategy, step in (("stored", 0, 0, 99999), ("fixed", 9, zlib.Z_FIXED, 99999),
                                    ("dynamic", 9, 0, 99999), ("flushed", 6, 0, 777)):
    z = zlib.compressobj(level, zlib.DEFLATED, -15, 9, strategy)
    pieces = [z.compress(plain[i:i + step]) + z.flush(zlib.Z_SYNC_FLUSH)
              for i in range(0, len(plain), step)]
    open(name, "wb").write(b"".join(pieces) + z.flush())
)");
  const std::string plain = workspace.read("plain");
  for (const char* name : {"stored", "fixed", "dynamic", "flushed"}) {
    SCOPED_TRACE(name);
    const std::string input = workspace.read(name);
    const Decoded whole = fallback::decode(as_bytes(input));
    EXPECT_EQ(whole.status, DecodeStatus::Complete);
    EXPECT_TRUE(as_text(whole.data) == plain);

    // The sizes grow by about a third, as in 0, 1, 2, 3, 5, 7, 10, 14, so short prefixes are
    // tested closely and long ones at little cost.
    for (size_t size = 0; size < input.size(); size += size / 3 + 1) {
      const support::Bytes cut = as_bytes(input).first(size);
      const Decoded start = fallback::decode(cut);
      // Even a prefix that already holds all of the text counts as damaged, because the end of its
      // last block is missing.
      EXPECT_EQ(start.status, DecodeStatus::Damaged) << size;
      EXPECT_TRUE(start.data ==
                  support::inflate(cut, plain.size(), support::DeflateFormat::Raw).data)
          << size;
    }
  }
}

}  // namespace
}  // namespace pdf_syntax::filter::flate
