#include "base/support/file.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <filesystem>

#include "base/fixtures/workspace.h"

namespace support {
namespace {

// As a user and a group of this number.
void write_as(uint32_t stranger, const fixtures::Workspace& folder, const std::string& file) {
  const auto usual_folder = std::filesystem::current_path();
  std::filesystem::current_path(folder.path(""));  // The folders above may be closed to them.
  ASSERT_EQ(setegid(stranger) + seteuid(stranger), 0);
  EXPECT_TRUE(write_file(file, as_bytes("new")));
  ASSERT_EQ(seteuid(0) + setegid(0), 0);
  std::filesystem::current_path(usual_folder);
}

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
  write_as(3456, folder, "public");
  EXPECT_EQ(folder.run("stat -c '%u %g %a' public"), "3456 3456 622\n");
}

TEST(WriteFile, KeepsTheAccessControlListOfAFileAndTakesNoneFromItsFolder) {
  // The owner and one more user may read and write, and the group may do nothing (acl(5)).
  const auto list_for = [](char user) {
    std::string list(
        "\2\0\0\0"
        "\1\0\6\0\377\377\377\377"
        "\2\0\6\0\0\0\0\0"
        "\4\0\0\0\377\377\377\377"
        "\20\0\6\0\377\377\377\377"
        "\40\0\0\0\377\377\377\377",
        44);
    list[16] = user;
    return list;
  };
  constexpr const char* kAccess = "system.posix_acl_access";
  const fixtures::Workspace folder;
  const auto set = [&](const std::string& file, const char* name, const std::string& list) {
    return setxattr(folder.path(file).c_str(), name, list.data(), list.size(), 0) == 0;
  };
  const auto list_of = [&](const std::string& file) {
    char list[100];
    const ssize_t size = getxattr(folder.path(file).c_str(), kAccess, list, sizeof list);
    return std::string(list, std::max<ssize_t>(size, 0));
  };
  folder.run("chmod 777 .; touch listed plain; chmod 640 plain");
  if (!set("listed", kAccess, list_for(55))) GTEST_SKIP() << "no access control lists here";
  ASSERT_TRUE(set("", "system.posix_acl_default", list_for(66)));

  EXPECT_TRUE(write_file(folder.path("listed"), as_bytes("new")));
  EXPECT_TRUE(write_file(folder.path("plain"), as_bytes("new")));
  EXPECT_EQ(list_of("listed"), list_for(55));
  EXPECT_EQ(list_of("plain"), "");
  EXPECT_EQ(folder.run("stat -c %a listed plain"), "660\n640\n");

  if (geteuid() != 0) return;
  // Without the old group, the list would let another in.
  folder.run("chown 1234:2345 listed");
  write_as(55, folder, "listed");
  EXPECT_EQ(folder.run("stat -c '%u %g %a' listed"), "55 55 600\n");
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
