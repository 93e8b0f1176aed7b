/*
 * Splits bytes into tag, length and content without copying them. `parse_element` finds where one
 * element ends, calling itself only to get through an indefinite length. `Reader` steps over
 * neighbours by cutting each parsed encoding off its front. A malformed element stays in `rest()`,
 * so after a loop an empty rest means that everything was read.
 */
#include "verify/pdf-sign/der.h"

#include "base/support/binary_reader.h"
#include "base/support/utf.h"

namespace tavorine_sign::der {
namespace {

constexpr int kMaxDepth = 32;
constexpr uint8_t kLongTag = 0x1F;
constexpr uint8_t kIndefinite = 0x80;
constexpr size_t kMaxLengthBytes = 4;

bool skip_identifier(support::BinaryReader& reader) {
  auto byte = reader.read<uint8_t>();
  if (byte && (*byte & kLongTag) == kLongTag) {
    // If the low five bits are all set, the tag number goes on in further bytes, up to one below
    // 0x80. In 1F 81 01 the 81 continues and the 01 ends it. At the end of the input `byte` is
    // empty, which compares as less than 0x80 and stops the loop.
    do {
      byte = reader.read<uint8_t>();
    } while (byte >= 0x80);
  }
  return byte.has_value();
}

std::optional<size_t> parse_length(support::BinaryReader& reader) {
  const auto first = reader.read<uint8_t>();
  // Below 0x80 the byte is the length itself. Otherwise its low bits count the bytes that follow:
  // 82 01 00 is 256.
  if (!first || *first < kIndefinite) return first;
  const auto digits = reader.read_bytes(*first - kIndefinite);
  if (!digits || digits->empty() || digits->size() > kMaxLengthBytes) return std::nullopt;
  return support::big_endian_value<size_t>(*digits);
}

std::optional<Element> parse_element(Bytes input, int depth) {
  support::BinaryReader reader(input);
  if (!skip_identifier(reader)) return std::nullopt;
  if (reader.peek<uint8_t>() != kIndefinite) {
    const auto length = parse_length(reader);
    const auto content = length ? reader.read_bytes(*length) : std::nullopt;
    if (!content) return std::nullopt;
    return Element{input.first(reader.offset()), *content};
  }

  // Only the first byte of this provisional element is looked at. An indefinite length needs inner
  // elements to find its end by, so a primitive one is refused.
  if (!Element{input}.is_constructed() || depth == kMaxDepth) return std::nullopt;
  // Without the explicit 2 the view would stop at the first zero and be empty, and every position
  // would look like the end.
  constexpr std::string_view kEndOfContents("\0\0", 2);
  const size_t start = reader.offset() + 1;
  size_t end = start;
  while (!support::as_text(input.subspan(end)).starts_with(kEndOfContents)) {
    // If the input runs out before the end marker, this parse of nothing fails and ends the loop.
    const auto inner = parse_element(input.subspan(end), depth + 1);
    if (!inner) return std::nullopt;
    end += inner->encoding.size();
  }
  return Element{input.first(end + kEndOfContents.size()), input.subspan(start, end - start)};
}

bool append_octets(support::ByteVector& out, const Element& string, int depth) {
  if (!string.is_constructed()) {
    support::append(out, string.content);
    return true;
  }
  // `parse_element` limits only indefinite lengths, so nesting of definite ones has to be limited
  // here.
  if (depth == kMaxDepth) return false;
  Reader pieces(string);
  while (const auto piece = pieces.next()) {
    if (!append_octets(out, *piece, depth + 1)) return false;
  }
  return pieces.rest().empty();
}

}  // namespace

std::optional<Element> parse_tlv(Bytes input) { return parse_element(input, 0); }

std::optional<Element> Reader::next() {
  const auto element = parse_tlv(rest_);
  if (element) rest_ = rest_.subspan(element->encoding.size());
  return element;
}

std::optional<Element> Reader::next_if(uint8_t tag) {
  return !rest_.empty() && rest_.front() == tag ? next() : std::nullopt;
}

std::optional<Element> Reader::next_context(uint8_t number) {
  return !rest_.empty() && Element{rest_}.is_context(number) ? next() : std::nullopt;
}

support::ByteVector content_of(const std::optional<Element>& element) {
  return element ? support::to_vector(element->content) : support::ByteVector();
}

std::optional<std::string> text_of(const std::optional<Element>& element) {
  if (!element || !support::is_valid_utf8(element->view())) return std::nullopt;
  return std::string(element->view());
}

std::optional<support::ByteVector> octets_of(const Element& string) {
  support::ByteVector octets;
  if (!append_octets(octets, string, 0)) return std::nullopt;
  return octets;
}

}  // namespace tavorine_sign::der
