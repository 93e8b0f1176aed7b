#pragma once

#include <compare>
#include <optional>
#include <string>

#include "model/pdf-syntax/object/object.h"

namespace tavorine_sign {

enum class SubFilter : uint8_t {
  AdbePkcs7Detached,
  AdbePkcs7Sha1,
  AdbeX509RsaSha1,
  EtsiCadesDetached,
  EtsiRfc3161,
};

// The two signed parts of a file. Offsets count from its very first byte, not from its header.
struct ByteRange {
  uint64_t first_offset;
  uint64_t first_length;
  uint64_t second_offset;
  uint64_t second_length;

  friend auto operator<=>(const ByteRange&, const ByteRange&) = default;
};

// A signature dictionary (ISO 32000-2, 12.8.1). It must not outlive its document.
class SigDict {
 public:
  explicit SigDict(pdf_syntax::Dict dict) : dict_(std::move(dict)) {}

  const pdf_syntax::Dict& dict() const { return dict_; }

  // Nothing unless there are four integers, none of them negative.
  std::optional<ByteRange> byte_range() const;
  std::optional<SubFilter> sub_filter() const;
  // /Name and /M, as the file claims them.
  std::optional<std::string> signer_name() const;
  std::optional<std::string> signing_time() const;
  // With its padding, and never decrypted.
  std::optional<pdf_syntax::String> contents_raw() const;

 private:
  pdf_syntax::Dict dict_;
};

}  // namespace tavorine_sign
