#pragma once

#include <memory>
#include <utility>

#include "base/support/bytes.h"

namespace pdf_syntax {

// The bytes of one file: immutable, shared by all copies, and safe to read from any thread.
class PdfData {
 public:
  explicit PdfData(support::ByteVector bytes)
      : PdfData(std::make_shared<const support::ByteVector>(std::move(bytes))) {}
  explicit PdfData(const std::shared_ptr<const support::ByteVector>& bytes)
      : owner_(bytes), bytes_(*bytes) {}
  // `bytes` must stay as they are for as long as `owner` lives.
  PdfData(std::shared_ptr<const void> owner, support::Bytes bytes)
      : owner_(std::move(owner)), bytes_(bytes) {}

  support::Bytes bytes() const { return bytes_; }

 private:
  std::shared_ptr<const void> owner_;
  support::Bytes bytes_;
};

}  // namespace pdf_syntax
