#pragma once

#include <limits>

#include "base/support/small_vector.h"
#include "model/pdf-syntax/filter/filter.h"
#include "model/pdf-syntax/object/dict.h"

namespace pdf_syntax {

// The still encoded bytes of a stream: a view of the file, or a decrypted copy.
class RawData {
 public:
  explicit RawData(Bytes stored) : stored_(stored) {}
  explicit RawData(ByteVector decrypted) : decrypted_(std::move(decrypted)) {}

  // The view ends with this value.
  Bytes bytes() const& { return decrypted_.empty() ? stored_ : Bytes(decrypted_); }
  Bytes bytes() const&& = delete;
  size_t size() const { return bytes().size(); }
  ByteVector into_vector() && {
    return decrypted_.empty() ? support::to_vector(stored_) : std::move(decrypted_);
  }

 private:
  Bytes stored_;
  ByteVector decrypted_;
};

// A dictionary and its data. Nothing is decoded until it is asked for, and no result is kept.
//
// It borrows the bytes it was read from, and must not outlive them or its document. Immutable,
// cheap to copy, and safe to use from any thread.
class Stream {
 public:
  static constexpr uint64_t kNoLimit = std::numeric_limits<uint64_t>::max();

  // One without data.
  Stream() = default;
  // A dictionary read in a content stream makes it an inline image, whose F names its filters.
  Stream(Bytes data, Dict dict, uint64_t max_decoded_size = kNoLimit)
      : dict_(std::move(dict)), data_(data), max_decoded_size_(max_decoded_size) {}
  template <TemporaryBuffer Buffer>
  Stream(Buffer&&, Dict, uint64_t = kNoLimit) = delete;

  // If Length is missing or wrong, the data run up to the first "endstream", or to the end of the
  // object, or of the file, if that keyword is missing.
  static std::optional<Stream> read(Reader& reader, const ReaderContext& context);
  // The same, when `dict` has just been read.
  static std::optional<Stream> read_body(Reader& reader, Dict dict);

  const Dict& dict() const { return dict_; }
  std::optional<ObjectIdentifier> obj_id() const { return dict_.obj_id(); }
  // In the order of application, without those of unknown name.
  support::SmallVector<Filter, 4> filters() const;

  // Exactly as they lie in the file.
  Bytes stored_data() const { return data_; }
  // Decrypted. Empty if that fails.
  RawData raw_data() const;
  // Decrypted and run through all filters. Data that lie in an external file fail with Decode.
  DecodeResult<ByteVector> decoded() const;
  DecodeResult<FilterResult> decoded_image(const ImageDecodeParams& image) const;

 private:
  Dict dict_;
  Bytes data_;
  uint64_t max_decoded_size_ = kNoLimit;
};

// The dictionary of an image may abbreviate its keys.
template <typename T = Object>
std::optional<T> image_entry(const Dict& dict, std::string_view abbreviation,
                             std::string_view key) {
  auto value = dict.get<T>(abbreviation);
  return value ? value : dict.get<T>(key);
}

}  // namespace pdf_syntax
