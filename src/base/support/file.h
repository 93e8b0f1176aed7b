// Whole files. A path that holds NUL is refused.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "base/support/bytes.h"
#include "base/support/result.h"

namespace support {

struct IoError {
  int code = 0;  // an errno value

  // "No such file or directory (os error 2)"
  std::string message() const;
};

// `bytes` lie in memory that `owner` keeps.
struct FileBytes {
  std::shared_ptr<const void> owner;
  Bytes bytes;
};

// Reads to the end, so pipes and devices work too.
Result<FileBytes, IoError> read_file(std::string_view path);

enum class IfExists { Replace, Fail };

// A regular file is written beside its target and gets its name only when it is whole, so whatever
// ends the writing leaves the old one as it was; symbolic links are followed, and permissions,
// access control list, group and owner kept as far as the process may. Devices, pipes and files in
// a folder that cannot be written are written in place. So is an open file that the path names as
// /dev/stdout does; the position of that descriptor moves to the file's end. With IfExists::Fail
// nothing is ever replaced: if the name is taken, even by a link that leads nowhere, the error is
// EEXIST.
Result<void, IoError> write_file(std::string_view path, Bytes content,
                                 IfExists if_exists = IfExists::Replace);
// The same for content that lies in several places.
Result<void, IoError> write_file_pieces(std::string_view path, std::span<const Bytes> pieces,
                                        IfExists if_exists = IfExists::Replace);

// A regular file mapped read-only into memory.
class MappedFile {
 public:
  static Result<MappedFile, IoError> open(std::string_view path);

  MappedFile(MappedFile&& other) noexcept : bytes_(std::exchange(other.bytes_, {})) {}
  ~MappedFile();

  Bytes bytes() const { return bytes_; }

 private:
  explicit MappedFile(Bytes bytes) : bytes_(bytes) {}

  Bytes bytes_;
};

}  // namespace support
