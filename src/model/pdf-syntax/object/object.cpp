/*
 * Reads or passes over a value of unknown type, choosing the type by its first byte. Reading and
 * skipping are parallel paths that must agree on where a value ends, or a container would lose its
 * place among its elements. Both count nesting in the reader, so that deep input is given up
 * before the recursion goes too far.
 */
#include "model/pdf-syntax/object/object.h"

#include "base/support/functional.h"
#include "base/support/log.h"

namespace pdf_syntax {
namespace {

// A keyword ends where it is complete. Any other word is passed over whole, malformed numbers such
// as "1e-05" and "0,5" among them.
bool skip_word(Reader& reader) {
  return reader.forward_tag("null") || reader.forward_tag("true") || reader.forward_tag("false") ||
         skip_name_like(reader, /*with_slash=*/false);
}

std::optional<Object> read_dict_or_stream(Reader& reader, const ReaderContext& context) {
  auto dict = reader.read<Dict>(context);
  if (!dict) return std::nullopt;
  reader.skip_white_spaces_and_comments();
  // Only the keyword after the dictionary tells a stream from a plain dictionary. If the body then
  // cannot be read, the whole value is nothing.
  if (reader.peek_tag("stream")) return Stream::read_body(reader, *std::move(dict));
  return dict;
}

std::optional<Object> read_any(Reader& reader, const ReaderContext& context) {
  const uint8_t first = reader.peek().value_or(0);
  if (is_number_start(first)) {
    // A failed read leaves the reader in place, so a word like "0,5" goes on to the default case
    // and becomes null.
    if (const auto number = Number::read(reader)) return number;
  }
  switch (first) {
    case '/': return Name::read(reader, context);
    case '<':
      // A single "<" opens a hexadecimal string.
      if (reader.peek(1) == '<') return read_dict_or_stream(reader, context);
      [[fallthrough]];
    case '(': return String::read(reader, context);
    case '[': return Array::read(reader, context);
    case 't':
    case 'f':
      if (const auto value = reader.read<bool>(context)) return value;
      [[fallthrough]];
    // At a stray delimiter such as ")" or at the end of input no word is found, and the result is
    // nothing.
    default: return skip_word(reader) ? std::optional<Object>(Null{}) : std::nullopt;
  }
}

bool skip_any(Reader& reader, bool in_content_stream) {
  const uint8_t first = reader.peek().value_or(0);
  // No parsing is needed: a number that reads well also ends where the regular characters end.
  if (is_number_start(first)) return skip_name_like(reader, /*with_slash=*/false);
  switch (first) {
    case '/': return skip_name_like(reader, /*with_slash=*/true);
    case '<':
      if (reader.peek(1) == '<') return Dict::skip(reader, in_content_stream);
      [[fallthrough]];
    case '(': return String::skip(reader);
    case '[': return Array::skip(reader, in_content_stream);
    default: return skip_word(reader);
  }
}

}  // namespace

std::optional<Object> Object::read(Reader& reader, const ReaderContext& context) {
  // The check comes before the increment, so a refusal leaves the count balanced. After it,
  // `leave` restores the count on every return.
  if (reader.nesting_depth_ >= kMaxNestingDepth) {
    LOG_WARN("Inline object nesting depth exceeds {}, aborting read", kMaxNestingDepth);
    return std::nullopt;
  }
  ++reader.nesting_depth_;
  const support::ScopeExit leave([&] { --reader.nesting_depth_; });
  return read_any(reader, context);
}

bool Object::skip(Reader& reader, bool in_content_stream) {
  if (reader.nesting_depth_ >= kMaxNestingDepth) {
    LOG_WARN("Inline object nesting depth exceeds {}, aborting skip", kMaxNestingDepth);
    return false;
  }
  ++reader.nesting_depth_;
  const support::ScopeExit leave([&] { --reader.nesting_depth_; });
  return skip_any(reader, in_content_stream);
}

bool skip_value(Reader& reader, bool in_content_stream) {
  // A reference is tried first, since "12 0 R" would otherwise be passed over only as far as the
  // 12. In a content stream numbers stand for themselves.
  const bool may_be_reference = !in_content_stream && is_number_start(reader.peek().value_or(0));
  return (may_be_reference && ObjRef::skip(reader)) || Object::skip(reader, in_content_stream);
}

std::optional<DictOrStream> dict_or_stream(const Object& object) {
  // A stream gives both its dictionary and itself, a plain dictionary leaves the second part
  // empty, and other types give nothing.
  if (const auto* stream = object.get_if<Stream>()) return DictOrStream{stream->dict(), *stream};
  if (const auto* dict = object.get_if<Dict>()) return DictOrStream{*dict, std::nullopt};
  return std::nullopt;
}

}  // namespace pdf_syntax
