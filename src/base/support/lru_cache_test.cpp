/*
 * Takes one small cache through evictions by cost, each step building on the entries left by the
 * last.
 */
#include "base/support/lru_cache.h"

#include <gtest/gtest.h>

namespace support {
namespace {

TEST(LruCache, ForgetsTheLeastRecentlyUsed) {
  LruCache<int, char> cache(10);
  cache.insert(1, 'a', 4);
  cache.insert(2, 'b', 4);
  cache.find(1);
  cache.insert(3, 'c', 4);
  EXPECT_EQ(cache.find(2), nullptr);
  EXPECT_EQ(*cache.find(1), 'a');

  cache.insert(3, 'd', 99);
  EXPECT_EQ(*cache.find(3), 'd');
  EXPECT_EQ(cache.total_cost(), 99U);

  cache.insert(4, 'e', 1);
  cache.insert(5, 'f', 1);
  // 1 + 1 + 9 is 11, over 10, so the older entry goes.
  cache.add_cost(9);
  EXPECT_EQ(cache.size(), 1U);
  EXPECT_EQ(*cache.find(5), 'f');
}

}  // namespace
}  // namespace support
