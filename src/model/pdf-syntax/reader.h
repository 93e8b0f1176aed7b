#pragma once

#include <algorithm>
#include <concepts>
#include <optional>
#include <string>
#include <string_view>

#include "base/support/bytes.h"
#include "base/support/work.h"
#include "model/pdf-syntax/reader_context.h"
#include "model/pdf-syntax/trivia.h"

namespace pdf_syntax {

using support::Bytes;
using support::ByteVector;

class Reader;

// So few bytes are read or copied in no more time than it takes to find them.
inline constexpr size_t kUnpaidSize = 64;

// Parses a T that begins with the next byte, and stops behind it. What fails may stop anywhere, so
// call `Reader::read`, which then goes back. Specialise this for a T without a `read` of its own.
template <typename T>
struct Readable {
  static std::optional<T> read(Reader& reader, const ReaderContext& context) {
    return T::read(reader, context);
  }
};

// A type whose values can be passed over without being built. Positions are as for Readable. The
// flag is `in_content_stream`: containers there hold no references.
template <typename T>
concept Skippable = requires(Reader& reader) {
  { T::skip(reader, false) } -> std::same_as<bool>;
};

// What `Buffer&&` deduces to for a buffer that is about to die, and so must not be borrowed.
template <typename Buffer>
concept TemporaryBuffer = std::same_as<Buffer, ByteVector> || std::same_as<Buffer, std::string>;

// A cursor over borrowed bytes, which must outlive it and every value read through it. It never
// leaves its data. Copy it to look ahead.
class Reader {
 public:
  Reader() = default;
  explicit Reader(Bytes data, size_t position = 0)
      : data_(data), position_(std::min(position, data.size())) {}
  explicit Reader(std::string_view text) : data_(support::as_bytes(text)) {}
  template <TemporaryBuffer Buffer>
  // NOLINTNEXTLINE(bugprone-forwarding-reference-overload): the concept admits no Reader
  explicit Reader(Buffer&&, size_t = 0) = delete;

  Bytes data() const { return data_; }
  size_t position() const { return position_; }
  size_t remaining() const { return data_.size() - position_; }
  bool at_end() const { return position_ == data_.size(); }
  Bytes tail() const { return data_.subspan(position_); }
  // The bytes from an earlier position up to the current one.
  Bytes since(size_t start) const { return data_.subspan(start, position_ - start); }

  // Charges the call's limit for going over those bytes, as any number of references can ask.
  void pay_since(size_t start) const {
    constexpr uint64_t kWorkPerByte = 6;
    if (position_ > start + kUnpaidSize) support::spend_work(kWorkPerByte * (position_ - start));
  }

  // Both stop at the end of the data.
  void seek(size_t position) { position_ = std::min(position, data_.size()); }
  void advance(size_t count = 1) { position_ += std::min(count, remaining()); }

  std::optional<uint8_t> peek(size_t ahead = 0) const {
    if (ahead >= remaining()) return std::nullopt;
    return data_[position_ + ahead];
  }
  std::optional<uint8_t> read_byte() {
    if (at_end()) return std::nullopt;
    return data_[position_++];
  }
  std::optional<Bytes> read_bytes(uint64_t count) {
    const auto bytes = support::slice(data_, position_, count);
    if (bytes) position_ += count;
    return bytes;
  }
  // Consumes the bytes that `accept` holds for, and returns them.
  template <typename Accept>
  Bytes forward_while(Accept accept) {
    const size_t start = position_;
    size_t end = start;
    while (end < data_.size() && accept(data_[end])) ++end;
    position_ = end;
    return since(start);
  }

  // Neither looks at the byte after the tag.
  bool peek_tag(std::string_view tag) const { return support::as_text(tail()).starts_with(tag); }
  bool forward_tag(std::string_view tag) {
    if (!peek_tag(tag)) return false;
    position_ += tag.size();
    return true;
  }

  // Consumes a run of regular characters, which may be empty.
  Bytes read_regular() {
    return forward_while([](uint8_t c) { return is_regular(c); });
  }
  void skip_white_spaces() {
    forward_while([](uint8_t c) { return is_white_space(c); });
  }
  // From "%" up to the line end, which stays.
  bool skip_comment() {
    if (peek() != '%') return false;
    forward_while([](uint8_t c) { return !is_end_of_line(c); });
    return true;
  }
  void skip_white_spaces_and_comments() {
    do {
      skip_white_spaces();
    } while (skip_comment());
  }
  // To the next key or value of an array or dictionary, or to its end. Any other end delimiter is
  // stray, such as what follows a string with parentheses that nobody escaped. Returns whether
  // there was one.
  bool skip_to_value() {
    bool has_stray_delimiter = false;
    while (true) {
      skip_white_spaces();
      if (skip_comment()) continue;
      if (!skip_stray_delimiter()) return has_stray_delimiter;
      has_stray_delimiter = true;
    }
  }
  // One CR, LF or CR LF.
  bool read_end_of_line() { return forward_tag("\n") || forward_tag("\r\n") || forward_tag("\r"); }
  // One line end or one other white-space byte, though not NUL.
  bool read_white_space() {
    return read_end_of_line() || forward_tag(" ") || forward_tag("\t") || forward_tag("\f");
  }

  // The T that starts exactly here. These four leave the position alone when they fail.
  template <typename T>
  std::optional<T> read(const ReaderContext& context) {
    const size_t start = position_;
    std::optional<T> value = Readable<T>::read(*this, context);
    if (!value) position_ = start;
    return value;
  }
  // As in a content stream: nothing is resolved or decrypted.
  template <typename T>
  std::optional<T> read_without_context() {
    return read<T>(ReaderContext::content_stream());
  }
  // Passes over a T and returns its text.
  template <Skippable T>
  std::optional<Bytes> skip(bool in_content_stream) {
    const size_t start = position_;
    const bool is_there = T::skip(*this, in_content_stream);
    pay_since(start);
    if (is_there) return since(start);
    position_ = start;
    return std::nullopt;
  }
  template <Skippable T>
  std::optional<Bytes> skip_not_in_content_stream() {
    return skip<T>(false);
  }

 private:
  friend class Object;  // keeps the nesting depth

  bool skip_stray_delimiter() {
    if (at_end() || !is_end_delimiter(data_[position_])) [[likely]] {
      return false;
    }
    if (peek_tag("]") || peek_tag(">>")) return false;
    ++position_;
    return true;
  }

  Bytes data_;
  size_t position_ = 0;
  uint16_t nesting_depth_ = 0;
};

}  // namespace pdf_syntax
