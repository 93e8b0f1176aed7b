/*
 * Checks that a missing CJK font is remembered, but not a search that ran out of file descriptors.
 */
#include "draw/pdf-interpret/font/system_cjk_font.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include "base/fixtures/workspace.h"

namespace pdf_interpret::font {
namespace {

TEST(SystemCjkFont, IsLookedForAgainOnlyAfterAShortage) {
  const fixtures::Workspace workspace;
  const std::string path = workspace.path("font.ttf");
  const char* const paths[] = {"/absent", path.c_str()};
  const SystemCjkFont early(paths);
  EXPECT_EQ(early.get(), nullptr);
  workspace.write("font.ttf", "x");
  // The file exists by now, but the earlier answer stands.
  EXPECT_EQ(early.get(), nullptr);

  const SystemCjkFont font(paths);
  rlimit usual;
  getrlimit(RLIMIT_NOFILE, &usual);
  // A soft limit of 0 makes each open fail with EMFILE. The hard limit stays, so that the soft one
  // can be raised again.
  const rlimit none{0, usual.rlim_max};
  setrlimit(RLIMIT_NOFILE, &none);
  const auto without_descriptors = font.get();
  setrlimit(RLIMIT_NOFILE, &usual);
  EXPECT_EQ(without_descriptors, nullptr);
  EXPECT_NE(font.get(), nullptr);
  EXPECT_EQ(font.get(), font.get());
}

}  // namespace
}  // namespace pdf_interpret::font
