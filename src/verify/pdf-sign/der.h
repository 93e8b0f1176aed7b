// A lenient reader of ASN.1 (ITU-T X.690): DER, and of BER the lengths that streaming signers
// write. Everything here borrows its input.
#pragma once

#include <optional>
#include <string>

#include "base/support/bytes.h"

namespace tavorine_sign::der {

using support::Bytes;

inline constexpr uint8_t kBoolean = 0x01;
inline constexpr uint8_t kInteger = 0x02;
inline constexpr uint8_t kTeletexString = 0x14;
inline constexpr uint8_t kBmpString = 0x1E;
inline constexpr uint8_t kSequence = 0x30;
inline constexpr uint8_t kSet = 0x31;

struct Element {
  // The first byte of the identifier.
  uint8_t tag() const { return encoding.front(); }
  bool is_constructed() const { return (tag() & 0x20) != 0; }
  // Whether it is tagged [number], constructed or not.
  bool is_context(uint8_t number) const { return (tag() & ~0x20) == 0x80 + number; }
  // For comparing with an object identifier.
  std::string_view view() const { return support::as_text(content); }

  // The whole of it, with its header.
  Bytes encoding;
  Bytes content;
};

// The element at the start of `input`. Indefinite lengths may be nested 32 deep.
std::optional<Element> parse_tlv(Bytes input);

// Takes one element after another. It gets no further than a malformed one, so if the last of
// several reads succeeds, all of them did.
class Reader {
 public:
  explicit Reader(Bytes elements) : rest_(elements) {}
  // What is inside an element. A missing one holds nothing.
  explicit Reader(const std::optional<Element>& outer) : rest_(outer ? outer->content : Bytes()) {}

  std::optional<Element> next();
  // These two leave any other element in its place.
  std::optional<Element> next_if(uint8_t tag);
  std::optional<Element> next_context(uint8_t number);
  void skip() { next(); }

  Bytes rest() const { return rest_; }

 private:
  Bytes rest_;
};

inline std::optional<Element> first_inside(const std::optional<Element>& outer) {
  return Reader(outer).next();
}

// A copy of the content. That of a missing element is empty.
support::ByteVector content_of(const std::optional<Element>& element);
// Nothing unless the content is valid UTF-8.
std::optional<std::string> text_of(const std::optional<Element>& element);
// The value of an OCTET STRING, whose pieces are joined if it is constructed.
std::optional<support::ByteVector> octets_of(const Element& string);

}  // namespace tavorine_sign::der
