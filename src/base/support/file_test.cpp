#include "base/support/file.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <filesystem>

#include "base/fixtures/workspace.h"

namespace support {
namespace {

TEST(WriteFile, FollowsLinksAndKeepsPermissions) {
  const fixtures::Workspace folder;
  folder.run("echo old >target; chmod 640 target; ln -s target link");
  ASSERT_TRUE(write_file(folder.path("link"), as_bytes("new")));
  EXPECT_EQ(folder.run("readlink link; stat -c %a target; cat target"), "target\n640\nnew");
}

TEST(WriteFile, LeavesAFileToItsOwnerAndGroup) {
  if (geteuid() != 0) GTEST_SKIP() << "only root may give files away";
  const fixtures::Workspace folder;
  folder.run("chmod 777 .; touch private public; chown 1234:2345 *; chmod 640 private");
  EXPECT_TRUE(write_file(folder.path("private"), as_bytes("new")));
  EXPECT_EQ(folder.run("stat -c '%u %g %a' private"), "1234 2345 640\n");

  // A stranger can keep neither. What only the old group could do, nobody but they can now.
  folder.run("chmod 662 public");
  const auto usual_folder = std::filesystem::current_path();
  std::filesystem::current_path(folder.path(""));  // The folders above may be closed to them.
  ASSERT_EQ(setegid(3456) + seteuid(3456), 0);
  EXPECT_TRUE(write_file("public", as_bytes("new")));
  ASSERT_EQ(seteuid(0) + setegid(0), 0);
  std::filesystem::current_path(usual_folder);
  EXPECT_EQ(folder.run("stat -c '%u %g %a' public"), "3456 3456 622\n");
}

TEST(WriteFile, JoinsMorePiecesThanOneSystemCallTakes) {
  const fixtures::Workspace folder;
  std::vector<Bytes> pieces;
  std::string expected;
  for (size_t i = 0; i < 5000; ++i) {
    pieces.push_back(as_bytes("abcdef").first(i % 7));
    expected += as_text(pieces.back());
  }
  ASSERT_TRUE(write_file_pieces(folder.path("file"), pieces));
  EXPECT_EQ(folder.read("file"), expected);
}

TEST(WriteFile, LeavesTheOldFileWholeWhenWritingFails) {
  const fixtures::Workspace folder;
  folder.write("file", "old");

  rlimit usual{};
  getrlimit(RLIMIT_FSIZE, &usual);
  const rlimit tight{10, usual.rlim_max};
  std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &tight);
  const auto written = write_file(folder.path("file"), ByteVector(100));
  setrlimit(RLIMIT_FSIZE, &usual);

  EXPECT_EQ(written.error().code, EFBIG);
  EXPECT_EQ(folder.run("cat file; ls -A | grep -c tmp || true"), "old0\n");
}

TEST(WriteFile, NamesANewFileOnlyWhenItIsWhole) {
  const fixtures::Workspace folder;
  const auto write_and_die = [&] {
    std::signal(SIGXFSZ, SIG_DFL);
    const rlimit tight{10, 10};
    setrlimit(RLIMIT_FSIZE, &tight);
    (void)write_file(folder.path("file"), ByteVector(100), IfExists::Fail);
  };
  EXPECT_EXIT(write_and_die(), ::testing::KilledBySignal(SIGXFSZ), "");
  EXPECT_FALSE(folder.succeeds("ls file"));

  // The retry gets the permissions of any other new file, and replaces nothing.
  ASSERT_TRUE(write_file(folder.path("file"), as_bytes("new"), IfExists::Fail));
  folder.run("touch other; ln -s nowhere link");
  for (const char* taken : {"file", "link"}) {
    EXPECT_EQ(write_file(folder.path(taken), {}, IfExists::Fail).error().code, EEXIST);
  }
  EXPECT_EQ(folder.run("cat file; [ $(stat -c %a file) = $(stat -c %a other) ]"), "new");
}

TEST(ReadFile, DistrustsNamesAndSizes) {
  using namespace std::string_view_literals;
  EXPECT_EQ(read_file("/dev/null\0x"sv).error().code, EINVAL);
  EXPECT_EQ(read_file("/").error().message(), "Is a directory (os error 21)");
  EXPECT_FALSE(read_file("/proc/self/status").value().bytes.empty());
}

}  // namespace
}  // namespace support
