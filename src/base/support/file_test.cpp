/*
 * Runs the file functions on real files in a temporary workspace, and uses shell commands to set
 * up and inspect what surrounds them. Much of it concerns what replacing a file must preserve:
 * links, permissions, access control lists and the old content. Some tests change the identity,
 * folder, resource limits or signal handling of the whole process, so they must undo this before
 * later steps or confine it to a child. Tests that need root or access control lists skip
 * themselves where these are lacking.
 */
#include "base/support/file.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <csignal>
#include <filesystem>

#include "base/fixtures/workspace.h"

namespace support {
namespace {

// As a user and a group of this number.
void write_as(uint32_t stranger, const fixtures::Workspace& folder, const std::string& file) {
  // The working folder belongs to the whole process, so it is put back at the end.
  const auto usual_folder = std::filesystem::current_path();
  std::filesystem::current_path(folder.path(""));  // The folders above may be closed to them.
  // Only the effective numbers change, which lets the process become root again below. The caller
  // must have started as root.
  ASSERT_EQ(setegid(stranger) + seteuid(stranger), 0);
  EXPECT_TRUE(write_file(file, as_bytes("new")));
  ASSERT_EQ(seteuid(0) + setegid(0), 0);
  std::filesystem::current_path(usual_folder);
}

TEST(WriteFile, FollowsLinksAndKeepsPermissions) {
  const fixtures::Workspace folder;
  folder.run("echo old >target; chmod 640 target; ln -s target link");
  ASSERT_TRUE(write_file(folder.path("link"), as_bytes("new")));
  // The link must still be a link: had the new file taken its name, readlink would fail and the
  // target would still say "old".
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
  // The stranger gets in by the write bit for others. Group and others then share only what both
  // had, 6 & 2 = 2, so 662 becomes 622.
  write_as(3456, folder, "public");
  EXPECT_EQ(folder.run("stat -c '%u %g %a' public"), "3456 3456 622\n");
}

constexpr const char* kAccessList = "system.posix_acl_access";

// As acl(5) describes it and the kernel stores it. Each entry has a tag, its rights and, for a
// named user or group, the number.
std::string access_list(std::initializer_list<std::array<int, 3>> entries) {
  // The length is given because the header holds NULs, at which the string would otherwise end.
  std::string list("\2\0\0\0", 4);
  // An entry takes eight bytes. Group 2345 is 0x0929, stored as 29 09 00 00, while -1 fills all
  // four bytes with FF, the mark of an entry without a number.
  for (const auto& [tag, rights, user] : entries) {
    for (const int byte : {tag, 0, rights, 0, user & 0xFF, user >> 8 & 0xFF}) {
      list += static_cast<char>(byte);
    }
    list.append(2, user < 0 ? '\377' : '\0');
  }
  return list;
}
constexpr int kOwner = 1, kUser = 2, kGroup = 4, kNamedGroup = 8, kMask = 16, kOthers = 32;

bool set_list(const std::string& file, const std::string& list, const char* name = kAccessList) {
  return setxattr(file.c_str(), name, list.data(), list.size(), 0) == 0;
}

// A file without a list gives an empty string, as does a list longer than the buffer. Eight
// entries take 4 + 8 * 8 = 68 bytes.
std::string list_of(const std::string& file) {
  char list[100];
  const ssize_t size = getxattr(file.c_str(), kAccessList, list, sizeof list);
  return {list, static_cast<size_t>(std::max<ssize_t>(size, 0))};
}

TEST(WriteFile, KeepsTheAccessControlListOfAFileAndTakesNoneFromItsFolder) {
  const auto list_for = [](int user) {
    return access_list(
        {{kOwner, 6, -1}, {kUser, 6, user}, {kGroup, 0, -1}, {kMask, 6, -1}, {kOthers, 0, -1}});
  };
  const fixtures::Workspace folder;
  folder.run("touch listed plain; chmod 640 plain");
  if (!set_list(folder.path("listed"), list_for(55))) GTEST_SKIP() << "no access control lists";
  // New files in the folder now start with an entry for user 66, which the writer has to replace
  // or remove.
  ASSERT_TRUE(set_list(folder.path(""), list_for(66), "system.posix_acl_default"));

  EXPECT_TRUE(write_file(folder.path("listed"), as_bytes("new")));
  EXPECT_TRUE(write_file(folder.path("plain"), as_bytes("new")));
  EXPECT_EQ(list_of(folder.path("listed")), list_for(55));
  EXPECT_EQ(list_of(folder.path("plain")), "");
  // With a list, the group digit shows the mask, so "listed" has 660 although its group entry
  // grants nothing.
  EXPECT_EQ(folder.run("stat -c %a listed plain"), "660\n640\n");
}

// The list lets them write, but they cannot keep the owner, and the group only if it is theirs.
TEST(WriteFile, LeavesAFileOpenToItsOwnerAndGroupWhenSomebodyOnItsListWritesIt) {
  if (geteuid() != 0) GTEST_SKIP() << "only root may write as somebody else";
  const fixtures::Workspace folder;
  const std::string file = folder.path("shared");
  folder.run("chmod 777 .");
  // The last one stands for any that a sandbox does not know.
  for (const int group : {2345, 55, 65534}) {
    folder.run("rm -f shared; touch shared; chown 1234:" + std::to_string(group) + " shared");
    // The mask of 6 cuts the group's 7 down to 6, user 55's 7 to 6 and group 66's 5 to 4. The
    // expected rights start from these effective values.
    if (!set_list(file, access_list({{kOwner, 7, -1},
                                     {kUser, 7, 55},
                                     {kGroup, 7, -1},
                                     {kNamedGroup, 5, 66},
                                     {kMask, 6, -1},
                                     {kOthers, 7, -1}}))) {
      GTEST_SKIP() << "no access control lists";
    }
    write_as(55, folder, "shared");
    const bool keeps_group = group == 55;
    // The mask must rise to 7 for the old owner to keep 7, so the other entries are first cut to
    // what the old mask let through. If the group is lost, the new one gets 6 & 7 & 5 = 4, which
    // is what the old group, others and group 66 all had, and others get 6 & 7 = 6.
    std::string expected = access_list({{kOwner, 7, -1},
                                        {kUser, 7, 1234},
                                        {kUser, 6, 55},
                                        {kGroup, keeps_group ? 6 : 4, -1},
                                        {kNamedGroup, 6, 2345},
                                        {kNamedGroup, 4, 66},
                                        {kMask, 7, -1},
                                        {kOthers, keeps_group ? 7 : 6, -1}});
    // Skips the header and four entries to remove the fifth, for group 2345. Group 55 is kept as
    // the file's own, and 65534 gets no entry.
    if (group != 2345) expected.erase(4 + 4 * 8, 8);
    EXPECT_EQ(list_of(file), expected);
    // Nobody is listed twice when they save in turns.
    size_t sizes[2];
    // The first round may still add entries for the two writers. The second must find them there
    // and replace them, so the size settles.
    for (size_t& size : sizes) {
      write_as(1234, folder, "shared");
      write_as(55, folder, "shared");
      size = list_of(file).size();
    }
    EXPECT_EQ(sizes[0], sizes[1]);
  }
}

TEST(WriteFile, WritesIntoAnOpenFileAndMovesItsDescriptorToTheEnd) {
  const fixtures::Workspace folder;
  folder.write("file", "old and longer");
  const int file = open(folder.path("file").c_str(), O_RDWR);
  // A second open has a position of its own, which shows whether only the named descriptor is
  // moved.
  const int other = open(folder.path("file").c_str(), O_RDWR);
  const std::string name = std::to_string(file);
  folder.run("ln -s /dev/fd/" + name + " link");
  const auto content = [&] {
    char bytes[100];
    return std::string(bytes, pread(file, bytes, sizeof bytes, 0));
  };
  for (const std::string& path :
       {"/dev/fd/" + name, "/proc/thread-self/fd/" + name, folder.path("link")}) {
    EXPECT_TRUE(write_file(path, as_bytes("first")));
    EXPECT_TRUE(write_file(path, as_bytes("new")));
    // After "first" the position is 5 and after "new" it must be 3. Left at 5, the "+" would land
    // beyond the end, with a gap before it.
    EXPECT_EQ(write(file, "+", 1), 1);
    EXPECT_EQ(content(), "new+") << path;
  }
  EXPECT_EQ(lseek(other, 0, SEEK_CUR), 0);
  // Reading by name finds the same text, so the file was written in place and not replaced by
  // another.
  EXPECT_EQ(folder.read("file"), "new+");

  // Without a name, its link gives this one.
  folder.run("rm file; echo other >'file (deleted)'");
  EXPECT_TRUE(write_file("/dev/fd/" + name, as_bytes("last")));
  // The bytes reached the unnamed file through its descriptor. Following the link's text would
  // have overwritten the unrelated file instead.
  EXPECT_EQ(content(), "last");
  EXPECT_EQ(folder.run("ls; cat 'file (deleted)'"), "file (deleted)\nlink\nother\n");
  close(file);
  close(other);

  // Other paths in /proc lead to names.
  folder.write("file", "old");
  folder.run("ln file twin");
  EXPECT_TRUE(write_file("/proc/self/root" + folder.path("file"), as_bytes("new")));
  // The twin keeps "old" because a new file took over the name. Writing in place would have
  // changed both.
  EXPECT_EQ(folder.run("cat file twin"), "newold");
}

TEST(WriteFile, JoinsMorePiecesThanOneSystemCallTakes) {
  const fixtures::Workspace folder;
  std::vector<Bytes> pieces;
  std::string expected;
  for (size_t i = 0; i < 5000; ++i) {
    // Every seventh piece is empty. The other 4285 exceed IOV_MAX, 1024 on Linux, so at least five
    // calls are needed.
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
  // The hard limit stays as it was, since a process without privileges could not raise it again.
  const rlimit tight{10, usual.rlim_max};
  // By default the signal would end the process. Ignored, it leaves the write to fail with EFBIG.
  std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &tight);
  const auto written = write_file(folder.path("file"), ByteVector(100));
  setrlimit(RLIMIT_FSIZE, &usual);

  EXPECT_EQ(written.error().code, EFBIG);
  // The 0 is grep's count of leftover temporary files. Finding none makes grep fail, hence the "||
  // true".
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
  // The statement runs in a child process, so neither the limit nor the death touches this one.
  EXPECT_EXIT(write_and_die(), ::testing::KilledBySignal(SIGXFSZ), "");
  EXPECT_FALSE(folder.succeeds("ls file"));

  // The retry gets the permissions of any other new file, and replaces nothing.
  ASSERT_TRUE(write_file(folder.path("file"), as_bytes("new"), IfExists::Fail));
  folder.run("touch other; ln -s nowhere link");
  for (const char* taken : {"file", "link"}) {
    EXPECT_EQ(write_file(folder.path(taken), {}, IfExists::Fail).error().code, EEXIST);
  }
  // A replaced file starts out as 0600, but a new one must follow the umask just as touch does.
  EXPECT_EQ(folder.run("cat file; [ $(stat -c %a file) = $(stat -c %a other) ]"), "new");
}

TEST(ReadFile, DistrustsNamesAndSizes) {
  using namespace std::string_view_literals;
  // The literal's suffix keeps the NUL and what follows. Cut at the NUL, the path would open
  // /dev/null and succeed.
  EXPECT_EQ(read_file("/dev/null\0x"sv).error().code, EINVAL);
  // Opening a folder for reading works, and only the read fails.
  EXPECT_EQ(read_file("/").error().message(), "Is a directory (os error 21)");
  // Files in /proc report a size of 0, so the buffer starts with one byte and grows to 2 * 1 +
  // 4096 = 4098.
  EXPECT_FALSE(read_file("/proc/self/status").value().bytes.empty());
}

}  // namespace
}  // namespace support
