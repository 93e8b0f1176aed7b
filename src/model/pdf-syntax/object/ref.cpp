// References and object headers: two integers and a keyword.
#include "model/pdf-syntax/object/ref.h"

#include "base/support/ascii.h"
#include "model/pdf-syntax/object/number.h"

namespace pdf_syntax {
namespace {

// What may stand between the three parts.
using SkipGap = void (Reader::*)();
constexpr SkipGap kReferenceGap = &Reader::skip_white_spaces;
constexpr SkipGap kHeaderGap = &Reader::skip_white_spaces_and_comments;

template <typename Result, SkipGap Gap>
std::optional<Result> read_numbered(Reader& reader, std::string_view keyword) {
  // All parsing happens on this copy, and the caller's reader moves only once the keyword has
  // matched.
  Reader ahead = reader;
  const auto number = ahead.read_without_context<int32_t>();
  if (!number) return std::nullopt;
  (ahead.*Gap)();
  const auto generation = ahead.read_without_context<int32_t>();
  (ahead.*Gap)();
  if (!generation || !ahead.forward_tag(keyword)) return std::nullopt;
  reader = ahead;
  return Result{*number, *generation};
}

template <SkipGap Gap>
bool skip_numbered(Reader& reader, std::string_view keyword) {
  Reader ahead = reader;
  for (int part = 0; part < 2; ++part) {
    // One optional sign, then digits only. Nothing is converted, so no range is checked, and a
    // fraction such as "1.5" fails at the point, where the second part finds no digits.
    if (!ahead.forward_tag("-")) ahead.forward_tag("+");
    const Bytes digits = ahead.forward_while([](uint8_t c) { return support::is_ascii_digit(c); });
    if (digits.empty()) return false;
    (ahead.*Gap)();
  }
  if (!ahead.forward_tag(keyword)) return false;
  reader = ahead;
  return true;
}

// Every value is tried as a reference first, so the others must be turned away without parsing.
bool looks_like_reference(Reader reader) {
  // The reader is a copy, so peeking ahead costs the caller nothing. Most other values already
  // fail on their first byte.
  if (!is_number_start(reader.peek().value_or(0))) return false;
  for (int part = 0; part < 2; ++part) {
    // Takes a whole run of regular characters, number or not: in "1 0R" the second run is "0R",
    // which leaves no R to find.
    reader.read_regular();
    reader.skip_white_spaces();
  }
  // This only marks a candidate. "1 x R" gets through as well, and read_numbered() then turns it
  // down.
  return reader.peek() == 'R';
}

}  // namespace

std::optional<ObjRef> ObjRef::read(Reader& reader, const ReaderContext&) {
  if (!looks_like_reference(reader)) return std::nullopt;
  return read_numbered<ObjRef, kReferenceGap>(reader, "R");
}

bool ObjRef::skip(Reader& reader, bool /*in_content_stream*/) {
  return skip_numbered<kReferenceGap>(reader, "R");
}

std::optional<ObjectIdentifier> ObjectIdentifier::read(Reader& reader, const ReaderContext&) {
  return read_numbered<ObjectIdentifier, kHeaderGap>(reader, "obj");
}

bool ObjectIdentifier::skip(Reader& reader, bool /*in_content_stream*/) {
  return skip_numbered<kHeaderGap>(reader, "obj");
}

}  // namespace pdf_syntax
