/*
 * Splits a content stream into instructions: `next()` gathers operands until a word that cannot be
 * one, which is the operator. Text that needs no decoding is viewed in the content itself; the
 * rest is decoded into one buffer, and array elements go to a list shared by the arrays of an
 * instruction. Operands, elements and decoded text start afresh with each `next()`, so an
 * instruction holds only until the following call. Damage costs the operands gathered so far or,
 * through `stop()`, the rest of the content.
 */
#include "model/pdf-syntax/content/untyped_iter.h"

#include "base/support/log.h"
#include "model/pdf-syntax/content/inline_image.h"
#include "model/pdf-syntax/filter/ascii_hex.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_syntax::content {
namespace {

using Kind = Operand::Kind;

// Letters are missing, so `true` or `null` outside an array is read as an operator.
constexpr auto kStartsOperand = [] {
  std::array<bool, 256> starts{};
  for (const uint8_t c : std::string_view("0123456789+-./(<[")) starts[c] = true;
  return starts;
}();

}  // namespace

inline Operand& UntypedIter::push_operand() {
  // Dropping the old ones in batches keeps a long run of operands linear.
  if (operands_.size() == 2 * kMaxOperands) [[unlikely]] {
    operands_.erase(operands_.begin(), operands_.begin() + kMaxOperands);
  }
  return operands_.emplace_back();
}

// A run of regular characters, with its #xx escapes decoded.
inline Bytes UntypedIter::read_word() {
  const Bytes word = reader_.read_regular();
  if (std::ranges::find(word, '#') == word.end()) [[likely]] {
    return word;
  }
  char* const out = reinterpret_cast<char*>(free_text());
  return keep_text(decode_name(word, out) - out);
}

// Anything but an array. A failure leaves the reader where it was.
inline bool UntypedIter::read_value(uint8_t first_byte, Operand& operand) {
  if (is_number_start(first_byte)) {
    const auto number = Number::read(reader_);
    if (!number) return false;
    operand.kind = Kind::Number;
    operand.number = number->as_f64();
    return true;
  }
  if (first_byte == '/') {
    reader_.advance();
    operand.kind = Kind::Name;
    operand.bytes = read_word();
    return true;
  }
  // A single `<` opens a hex string, so the longer tag must be tried first.
  if (!reader_.peek_tag("<<")) return read_string(operand);
  const auto source = reader_.skip<Object>(true);
  if (source) operand = {.kind = Kind::Dict, .bytes = *source};
  return source.has_value();
}

std::optional<Instruction> UntypedIter::next() {
  operands_.clear();
  elements_.clear();
  text_size_ = 0;
  bool found_stray_delimiter = false;
  for (;;) {
    reader_.skip_white_spaces_and_comments();
    const auto byte = reader_.peek();
    if (!byte) return std::nullopt;
    if (!kStartsOperand[*byte]) {
      if (is_regular(*byte)) break;
      LOG_WARN("stray delimiter in content stream");
      found_stray_delimiter = true;
      reader_.advance();
      operands_.clear();
      continue;
    }
    Operand& operand = push_operand();
    if (*byte == '[' ? read_array(operand) : read_value(*byte, operand)) continue;
    // An array ends at a stray ">>", which is dealt with above.
    if (*byte != '[' || kStartsOperand[reader_.peek().value_or('[')]) {
      // An unclosed string or container has no known end to resume from. A malformed number has
      // one: the whole word is skipped, so the `x` of `2x` does not become an operator.
      if (!is_number_start(*byte)) return stop();
      reader_.read_regular();
    }
    operands_.clear();
  }

  const std::string_view name = support::as_text(read_word());
  if (name == "BI" && !read_inline_image()) return stop();
  // The list may hold up to twice the limit, but only the newest operands are passed on.
  return Instruction{name, std::span(operands_).last(std::min(operands_.size(), kMaxOperands)),
                     found_stray_delimiter};
}

bool UntypedIter::read_array(Operand& array) {
  const size_t start = reader_.position();
  // An index, not a pointer, since the list may move as it grows. Nested arrays are skipped and
  // not read, so the elements of one array lie together.
  const size_t first = elements_.size();
  reader_.advance();
  for (;;) {
    const bool follows_stray_delimiter = reader_.skip_to_value();
    const auto byte = reader_.peek();
    if (!byte) return false;
    if (reader_.forward_tag("]")) break;
    // That delimiter was meant to close the array.
    if (follows_stray_delimiter && reader_.peek_tag("TJ") &&
        !is_regular(reader_.peek(2).value_or(' '))) {
      break;
    }
    Operand& element = elements_.emplace_back();
    // A skipped element stays a default `Operand`, so it still takes a place in the array.
    if (!read_value(*byte, element) && !skip_element(*byte)) return false;
    // Elements over the limit are still read, to find the closing bracket. The limit is shared by
    // all arrays of the instruction.
    if (elements_.size() > kMaxArrayElements) elements_.pop_back();
  }
  array = {.kind = Kind::Array,
           .bytes = reader_.since(start),
           .first_element = static_cast<uint32_t>(first),
           .element_count = static_cast<uint32_t>(elements_.size() - first)};
  return true;
}

// A word or malformed number is passed over, but a string or container must be closed.
bool UntypedIter::skip_element(uint8_t first_byte) {
  if (kStartsOperand[first_byte] && !is_number_start(first_byte)) {
    return reader_.skip<Object>(true).has_value();
  }
  // Nothing can be read at a delimiter such as a stray `>>`, and that breaks off the array.
  return !reader_.read_regular().empty();
}

bool UntypedIter::read_string(Operand& string) {
  const auto token = reader_.skip<String>(true);
  if (!token) return false;
  const Bytes text = token->subspan(1, token->size() - 2);
  string.kind = Kind::String;
  if (token->front() == '<') {
    const auto written = filter::ascii_hex::decode_into(text, free_text());
    // Damaged hex digits give an empty string, not a failure.
    string.bytes = keep_text(written.is_damaged ? 0 : written.size);
  } else if (std::ranges::any_of(text, [](uint8_t c) { return c == '\\' || c == '\r'; })) {
    // A carriage return in a literal string stands for a line feed, alone or before one, so it
    // needs decoding just as a backslash does.
    char* const out = reinterpret_cast<char*>(free_text());
    string.bytes = keep_text(decode_literal_string(text, out) - out);
  } else {
    string.bytes = text;
  }
  return true;
}

// An image whose end is not found takes the rest of the content, and leaves no operand.
bool UntypedIter::read_inline_image() {
  auto dict = Dict::read_inline_image(reader_, ReaderContext::content_stream());
  if (!dict || !reader_.read_white_space()) return false;
  const Bytes remainder = reader_.tail();
  const auto end = find_described_image_end(remainder, *dict);
  reader_.advance(end ? end->resume_at : remainder.size());
  if (end) {
    // The dictionary may be moved only now, after the search has used it.
    inline_image_ = Stream(remainder.first(end->data_size), *std::move(dict));
    push_operand().kind = Kind::InlineImage;
  }
  return true;
}

uint8_t* UntypedIter::free_text() {
  // Decoding does not lengthen text, so a buffer the size of the content suffices and never has to
  // move, which would break the views already handed out.
  if (!text_) text_ = std::make_unique_for_overwrite<uint8_t[]>(reader_.data().size());
  return text_.get() + text_size_;
}

// Claims what has just been written at `free_text()`.
Bytes UntypedIter::keep_text(size_t size) {
  // Must come before the size changes, since `free_text()` depends on it.
  const Bytes kept(free_text(), size);
  text_size_ += size;
  return kept;
}

std::nullopt_t UntypedIter::stop() {
  reader_.advance(reader_.remaining());
  return std::nullopt;
}

}  // namespace pdf_syntax::content
