#include "base/support/file.h"

#include <fcntl.h>
#include <fmt/core.h>
#include <linux/magic.h>
#include <linux/posix_acl.h>
#include <linux/posix_acl_xattr.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/uio.h>
#include <sys/vfs.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <climits>
#include <cstring>
#include <filesystem>
#include <system_error>

#include "base/support/huge_pages.h"

namespace support {
namespace {

template <typename T = void>
using IoResult = Result<T, IoError>;
using Pieces = std::span<const Bytes>;

auto last_error() { return fail(IoError{errno}); }

std::span<iovec> skip_bytes(std::span<iovec> parts, size_t count) {
  while (count > 0) {
    iovec& first = parts.front();
    const size_t taken = std::min(count, first.iov_len);
    first = {static_cast<uint8_t*>(first.iov_base) + taken, first.iov_len - taken};
    if (first.iov_len == 0) parts = parts.subspan(1);
    count -= taken;
  }
  return parts;
}

class File {
 public:
  static IoResult<File> open(std::string_view path, int flags, mode_t mode = 0666) {
    if (path.find('\0') != std::string_view::npos) return fail(IoError{EINVAL});
    const int descriptor = ::open(std::string(path).c_str(), flags | O_CLOEXEC, mode);
    if (descriptor < 0) return last_error();
    return File(descriptor);
  }

  File(File&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}
  ~File() {
    if (descriptor_ >= 0) ::close(descriptor_);
  }

  int descriptor() const { return descriptor_; }

  IoResult<struct stat> status() const {
    struct stat status {};
    if (fstat(descriptor_, &status) != 0) return last_error();
    return status;
  }

  // Some file systems report a full disk only on closing.
  IoResult<> write_and_close(Pieces content) {
    std::vector<iovec> parts;
    for (const Bytes piece : content) {
      if (!piece.empty()) parts.push_back({const_cast<uint8_t*>(piece.data()), piece.size()});
    }
    for (std::span<iovec> rest = parts; !rest.empty();) {
      const auto count = static_cast<int>(std::min<size_t>(rest.size(), IOV_MAX));
      const ssize_t written = ::writev(descriptor_, rest.data(), count);
      if (written < 0 && errno != EINTR) return last_error();
      if (written > 0) rest = skip_bytes(rest, written);
    }
    if (::close(std::exchange(descriptor_, -1)) != 0) return last_error();
    return {};
  }

 private:
  explicit File(int descriptor) : descriptor_(descriptor) {}

  int descriptor_;
};

// What a new file takes the place of.
struct OldFile {
  int descriptor;
  struct stat status;
};

// See acl(5).
using AccessEntry = posix_acl_xattr_entry;
constexpr size_t kAccessHeader = sizeof(posix_acl_xattr_header);
constexpr const char* kAccessList = "system.posix_acl_access";

bool is_list_absent() { return errno == ENODATA || errno == ENOTSUP; }

// The access control list of a file, which is empty if it says no more than the mode.
IoResult<std::vector<AccessEntry>> get_access_list(int file) {
  std::vector<uint8_t> bytes(kAccessHeader + XATTR_SIZE_MAX);
  const ssize_t size = fgetxattr(file, kAccessList, bytes.data(), XATTR_SIZE_MAX);
  if (size < 0 && !is_list_absent()) return last_error();
  // The header is shorter than an entry.
  std::vector<AccessEntry> list(std::max<ssize_t>(size, 0) / sizeof(AccessEntry));
  if (list.size() <= 3) return {};
  std::memcpy(list.data(), &bytes[kAccessHeader], list.size() * sizeof(AccessEntry));
  return list;
}

// An empty list drops what the file has from its folder.
bool set_access_list(int file, std::span<const AccessEntry> list) {
  if (list.empty()) return fremovexattr(file, kAccessList) == 0 || is_list_absent();
  std::vector<uint8_t> bytes(kAccessHeader + list.size_bytes());
  bytes[0] = POSIX_ACL_XATTR_VERSION;
  std::memcpy(&bytes[kAccessHeader], list.data(), list.size_bytes());
  return fsetxattr(file, kAccessList, bytes.data(), bytes.size(), 0) == 0;
}

// Gives a user or a group an entry of its own, in the place of any that it has.
void set_entry(std::vector<AccessEntry>& list, const AccessEntry& entry) {
  std::erase_if(list, [&](const AccessEntry& other) {
    return other.e_tag == entry.e_tag && other.e_id == entry.e_id;
  });
  list.insert(std::ranges::lower_bound(list, entry.e_tag, {}, &AccessEntry::e_tag), entry);
}

// Fits a list to a file that has another group. Members of either may have been anyone to the
// other, and in any of the groups that have an entry of their own. The old one can do what it
// could, and nobody more.
void change_group(std::vector<AccessEntry>& list, gid_t old_group) {
  uint16_t group = 07;
  uint16_t others = 07;
  uint16_t named = 07;
  for (const AccessEntry& entry : list) {
    if (entry.e_tag & (ACL_GROUP_OBJ | ACL_MASK)) group &= entry.e_perm;
    if (entry.e_tag == ACL_OTHER) others = entry.e_perm;
    if (entry.e_tag == ACL_GROUP) named &= entry.e_perm;
  }
  const uint16_t shared = group & others;
  const uint16_t new_group = shared & named;
  for (AccessEntry& entry : list) {
    if (entry.e_tag == ACL_GROUP_OBJ) entry.e_perm = new_group;
    if (entry.e_tag == ACL_OTHER) entry.e_perm = shared;
    // It can have had an entry besides.
    if (entry.e_tag == ACL_GROUP && entry.e_id == old_group) group |= entry.e_perm;
  }
  // The number of all groups that a sandbox does not know. The kernel lets it list none of them.
  constexpr gid_t kUnknown = 65534;
  if ((group & ~new_group) != 0 && old_group != kUnknown) {
    set_entry(list, {ACL_GROUP, group, old_group});
  }
}

// Lets the old owner do what they could, and nobody more.
void add_old_owner(std::vector<AccessEntry>& list, uid_t owner) {
  const uint16_t rights = list.front().e_perm;
  const auto mask = std::ranges::find(list, ACL_MASK, &AccessEntry::e_tag);
  for (AccessEntry& entry : list) {
    if (entry.e_tag & (ACL_USER | ACL_GROUP_OBJ | ACL_GROUP)) entry.e_perm &= mask->e_perm;
  }
  mask->e_perm |= rights;
  set_entry(list, {ACL_USER, rights, owner});
}

// Gives a file the group, permissions and owner of the old one, as far as the process and the file
// system can. Nobody but a new owner may do more with it than before.
void take_after(int file, const OldFile& old) {
  mode_t mode = old.status.st_mode & 0777;
  auto list = get_access_list(old.descriptor);
  if (fchown(file, -1, old.status.st_gid) != 0) {
    // Here, too, the groups share only what both had.
    const mode_t shared = (mode >> 3) & mode & 07;
    mode = (mode & 0700) | (shared << 3) | shared;
    if (list) change_group(*list, old.status.st_gid);
  }
  if (!list || !set_access_list(file, *list)) {
    // The mode does not tell what a list lets the group do.
    fchmod(file, mode & 0700);
  } else if (list->empty()) {
    fchmod(file, mode);
  }
  // Last, as the process may not change the permissions of what belongs to others.
  if (fchown(file, old.status.st_uid, -1) != 0 && list && !list->empty()) {
    add_old_owner(*list, old.status.st_uid);
    set_access_list(file, *list);
  }
}

IoResult<> write_new_file(const std::string& path, Pieces content, const OldFile* old) {
  // Until it is known who may read it, nobody else can open it.
  TRY_ASSIGN(File file,
             File::open(path, O_WRONLY | O_CREAT | O_EXCL, old != nullptr ? 0600 : 0666));
  if (old != nullptr) take_after(file.descriptor(), *old);
  const auto written = file.write_and_close(content);
  if (!written) unlink(path.c_str());
  return written;
}

// A link in /proc, to which /dev/stdout leads, names an open file and not a path.
bool names_open_file(const std::filesystem::path& path) {
  std::error_code error;
  struct statfs folder {};
  return std::filesystem::is_symlink(path, error) &&
         statfs((path.parent_path() / ".").c_str(), &folder) == 0 &&
         folder.f_type == PROC_SUPER_MAGIC;
}

// Where a chain of symbolic links ends, be it at an open file or where nothing is.
std::filesystem::path follow_links(std::filesystem::path path) {
  constexpr int kMaxLinks = 40;
  for (int i = 0; i < kMaxLinks && !names_open_file(path); ++i) {
    std::error_code no_link;
    const auto target = std::filesystem::read_symlink(path, no_link);
    if (no_link) break;
    path = path.parent_path() / target;
  }
  return path;
}

// Gives a file the name `target` in the same folder.
IoResult<> rename_to(const std::string& target, const std::string& file, IfExists if_exists) {
  if (if_exists == IfExists::Fail) {
    if (link(file.c_str(), target.c_str()) == 0) {
      unlink(file.c_str());
      return {};
    }
    // Not every file system has hard links. Creating the target takes its name, too.
    TRY(File::open(target, O_WRONLY | O_CREAT | O_EXCL));
  }
  if (rename(file.c_str(), target.c_str()) == 0) return {};
  const auto error = last_error();
  if (if_exists == IfExists::Fail) unlink(target.c_str());
  return error;
}

// `old` is the file that is replaced, if there is one.
IoResult<> write_beside(const std::filesystem::path& target, Pieces content, const OldFile* old,
                        IfExists if_exists) {
  static std::atomic<uint64_t> serial = 0;
  for (;;) {
    const std::string beside =
        target.parent_path() / fmt::format(".tavorine-{}-{}.tmp", getpid(), serial++);
    const auto written = write_new_file(beside, content, old);
    if (!written && written.error().code == EEXIST) continue;
    TRY(written);
    const auto renamed = rename_to(target, beside, if_exists);
    if (!renamed) unlink(beside.c_str());
    return renamed;
  }
}

// Else the next write through the descriptor that a link in /proc names would overwrite the head of
// the file. If it is another process's, ours of that number is mostly inherited, and moves both.
void move_to_end(const std::filesystem::path& link) {
  std::error_code error;
  if (std::filesystem::equivalent(link, "/proc/self/fd" / link.filename(), error)) {
    lseek(std::stoi(link.filename()), 0, SEEK_END);
  }
}

}  // namespace

std::string IoError::message() const {
  return fmt::format("{} (os error {})", std::generic_category().message(code), code);
}

Result<FileBytes, IoError> read_file(std::string_view path) {
  TRY_ASSIGN(const File file, File::open(path, O_RDONLY));
  TRY_ASSIGN(const auto status, file.status());
  // The size is only a hint. One spare byte lets the read that finds the end fit.
  size_t capacity = S_ISREG(status.st_mode) ? status.st_size + 1 : 4096;
  auto content = std::make_shared_for_overwrite<uint8_t[]>(capacity);
  prefer_huge_pages(std::as_bytes(std::span(content.get(), capacity)));
  size_t size = 0;
  for (;;) {
    if (size == capacity) {
      capacity = 2 * size + 4096;
      auto larger = std::make_shared_for_overwrite<uint8_t[]>(capacity);
      std::copy_n(content.get(), size, larger.get());
      content = std::move(larger);
    }
    const ssize_t count = ::read(file.descriptor(), &content[size], capacity - size);
    if (count == 0) break;
    if (count < 0 && errno != EINTR) return last_error();
    if (count > 0) size += count;
  }
  const Bytes bytes(content.get(), size);
  return FileBytes{std::move(content), bytes};
}

Result<void, IoError> write_file(std::string_view path, Bytes content, IfExists if_exists) {
  return write_file_pieces(path, Pieces(&content, 1), if_exists);
}

Result<void, IoError> write_file_pieces(std::string_view path, Pieces pieces, IfExists if_exists) {
  // Opening the old file, without emptying it, proves the right to change it.
  const bool may_replace = if_exists == IfExists::Replace;
  auto old = File::open(path, may_replace ? O_WRONLY : O_PATH | O_NOFOLLOW);
  const std::filesystem::path target = may_replace ? follow_links(path) : path;
  if (!old) {
    if (old.error().code != ENOENT) return fail(old.error());
    return write_beside(target, pieces, nullptr, if_exists);
  }
  if (!may_replace) return fail(IoError{EEXIST});
  TRY_ASSIGN(const auto status, old->status());
  const bool is_regular = S_ISREG(status.st_mode);
  const bool is_open_file = names_open_file(target);
  if (is_regular && !is_open_file) {
    const OldFile replaced_file{old->descriptor(), status};
    const auto replaced = write_beside(target, pieces, &replaced_file, if_exists);
    const int code = replaced ? 0 : replaced.error().code;
    const bool folder_refuses = code == EACCES || code == EPERM || code == EROFS || code == EBUSY;
    if (!folder_refuses) return replaced;
  }
  if (is_regular && ftruncate(old->descriptor(), 0) != 0) return last_error();
  const auto written = old->write_and_close(pieces);
  if (is_regular && is_open_file) move_to_end(target);
  return written;
}

Result<MappedFile, IoError> MappedFile::open(std::string_view path) {
  TRY_ASSIGN(const File file, File::open(path, O_RDONLY));
  TRY_ASSIGN(const auto status, file.status());
  const auto size = static_cast<size_t>(status.st_size);
  const void* start = mmap(nullptr, size, PROT_READ, MAP_PRIVATE, file.descriptor(), 0);
  if (start == MAP_FAILED) return last_error();  // NOLINT(performance-no-int-to-ptr)
  return MappedFile({static_cast<const uint8_t*>(start), size});
}

MappedFile::~MappedFile() {
  if (!bytes_.empty()) munmap(const_cast<uint8_t*>(bytes_.data()), bytes_.size());
}

}  // namespace support
