#pragma once

#include <map>
#include <utility>

#include "verify/pdf-sign/cms.h"
#include "verify/pdf-sign/error.h"
#include "verify/pdf-sign/sig_dict.h"

namespace tavorine_sign {

// The bytes of a file, borrowed, as its signatures cover them. For one thread at a time.
class SignedFile {
 public:
  explicit SignedFile(Bytes file) : file_(file) {}

  // The ranges must lie in order from the start of the file, and leave out nothing but `contents`,
  // written as a hexadecimal string. The other methods take only ranges that have passed this.
  Result<> check_byte_range(const ByteRange& range, Bytes contents) const;

  // Whether the ranges still have the digest that `cms` holds, by the algorithm that it has to
  // name. A detached signature without signed attributes holds none, so nothing contradicts it.
  Result<bool> verify_byte_range_digest(const ByteRange& range, SubFilter sub_filter,
                                        const CmsSignedData& cms);

  // Whether only white space follows the ranges.
  bool ends_with(const ByteRange& range) const;

 private:
  const ByteVector& digest(const ByteRange& range, support::DigestAlgorithm algorithm);

  Bytes file_;
  std::map<std::pair<ByteRange, support::DigestAlgorithm>, ByteVector> digests_;
};

}  // namespace tavorine_sign
