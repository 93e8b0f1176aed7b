/*
 * Reads direct objects in two stages. A strict parser picks a rule by the first byte and builds
 * values on a stack that the caller supplies; a container gathers its elements above the height at
 * which it began, then replaces them with itself. When the strict parser fails, the stack is cut
 * back and the input rewound, and the tolerant reader gets a try at a container. Entry points for
 * content streams and inline images share the same parser, with references switched off for
 * operands.
 */
#include "model/morsane/parser/direct_object.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "base/support/number_text.h"
#include "base/support/work.h"
#include "model/morsane/parser/tolerant.h"
#include "model/pdf-syntax/filter/ascii_hex.h"

namespace tavorine_morsane::parser {
namespace {

// Arrays and dictionaries inside each other; parentheses inside the outermost pair of a string.
constexpr int kMaxNesting = 256;
constexpr int kMaxNestedParentheses = 100;

// The digits of a number without its point. `value` is right for up to kExactDigits of them.
struct Digits {
  // Eighteen digits stay below 10^18, which fits an int64_t with either sign. Nineteen may not.
  static constexpr size_t kExactDigits = 18;

  uint64_t value = 0;
  size_t count = 0;

  // Carries on from the earlier value, so the two calls for "12.34" leave 1234 and a count of 4.
  // Past the exact digits the sum may wrap, which is harmless as callers then parse the text
  // again.
  size_t read(InputSpan& input) {
    uint64_t sum = value;
    const Bytes run = input.forward_while([&](uint8_t c) {
      if (!support::is_ascii_digit(c)) return false;
      sum = sum * 10 + (c - '0');
      return true;
    });
    value = sum;
    count += run.size();
    return run.size();
  }
};

float to_real(std::string_view text, const Digits& digits, size_t decimals) {
  // Both operands are exact, so that the one division rounds correctly.
  constexpr float kPowersOfTen[] = {1e0f, 1e1f, 1e2f, 1e3f, 1e4f, 1e5f, 1e6f, 1e7f};
  // Up to seven digits the value is below 2^24, which a float holds exactly, and `decimals` stays
  // within the table. "-1.25" is 125 / 100, then negated.
  if (digits.count >= std::size(kPowersOfTen)) return support::parse_float(text).value_or(0);
  const float magnitude = static_cast<float>(digits.value) / kPowersOfTen[decimals];
  return text.front() == '-' ? -magnitude : magnitude;
}

// Each `push_` method appends one value to the stack, or fails and may leave several there.
class Parser {
 public:
  Parser(InputSpan& input, Array& stack) : input_(input), stack_(stack) {}

  // At the end of input the 0 leads to `push_number`, which fails for want of digits. That is also
  // what ends an unclosed array.
  bool push_object(bool allows_reference = true) {
    switch (input_.peek().value_or(0)) {
      case '/': return push_name();
      case '(': return push_literal_string();
      case '[': return nested(&Parser::push_array);
      case '<':
        return input_.peek(1) == '<' ? nested(&Parser::push_dictionary) : push_hexadecimal_string();
      case 'n': return input_.forward_tag("null") && push(Null());
      case 't': return input_.forward_tag("true") && push(true);
      case 'f': return input_.forward_tag("false") && push(false);
      default: return push_number(allows_reference);
    }
  }

  // Keys and values alternate on the stack from `base` on. Reading stops at the first byte that is
  // no "/", and it is up to the caller to check that the closing token stands there.
  bool push_entries() {
    const size_t base = stack_.size();
    for (skip_space(); input_.peek() == '/'; skip_space()) {
      push_name();
      skip_space();
      if (!push_object()) return false;
    }
    std::vector<Dictionary::Entry> entries;
    entries.reserve((stack_.size() - base) / 2);
    for (size_t i = base; i < stack_.size(); i += 2) {
      // Every even slot was filled by `push_name`, and a key without a value has already returned,
      // so the name is there and the pairs are complete.
      entries.emplace_back(std::move(*stack_[i].get_if<Name>()), std::move(stack_[i + 1]));
    }
    stack_.resize(base);
    return push(Dictionary::from_entries(std::move(entries)));
  }

 private:
  template <typename T>
  bool push(T&& value) {
    support::spend_on_growth(stack_);
    stack_.emplace_back(std::forward<T>(value));
    return true;
  }

  void skip_space() { input_.skip_white_spaces_and_comments(); }

  // The 257th container inside another fails before it is entered, which bounds the recursion.
  // `depth_` also tells `push_number` whether it is inside a container.
  bool nested(bool (Parser::*push_container)()) {
    if (depth_ == kMaxNesting) return false;
    ++depth_;
    const bool matches = (this->*push_container)();
    --depth_;
    return matches;
  }

  bool push_dictionary() {
    input_.advance(2);
    return push_entries() && input_.forward_tag(">>");
  }

  bool push_array() {
    input_.advance();
    const size_t base = stack_.size();
    for (skip_space(); !input_.forward_tag("]"); skip_space()) {
      if (!push_object()) return false;
    }
    // The element count is known by now, so the array is allocated once. The elements must leave
    // the stack before the array itself goes on it.
    Array elements(std::make_move_iterator(stack_.begin() + static_cast<ptrdiff_t>(base)),
                   std::make_move_iterator(stack_.end()));
    stack_.resize(base);
    return push(std::move(elements));
  }

  bool push_number(bool allows_reference) {
    const size_t start = input_.position();
    const bool is_negative = input_.forward_tag("-");
    const bool has_sign = is_negative || input_.forward_tag("+");
    Digits digits;
    digits.read(input_);
    const bool has_point = input_.forward_tag(".");
    const size_t decimals = has_point ? digits.read(input_) : 0;
    // In a container a number that runs into a regular character is refused, so that "12px" is
    // left to the tolerant reader. Outside, "1.2.3" yields 1.2 and leaves ".3".
    const bool is_cut = depth_ > 0 && pdf_syntax::is_regular(input_.peek().value_or(' '));
    if (digits.count == 0 || is_cut) return false;

    const std::string_view text = support::as_text(input_.since(start));
    if (has_point) return push(to_real(text, digits, decimals));
    // Negating as unsigned avoids signed overflow. With more than 18 digits this value may be
    // wrong and is replaced below.
    auto value = static_cast<int64_t>(is_negative ? 0 - digits.value : digits.value);
    if (digits.count > Digits::kExactDigits) {
      const auto exact = support::parse_integer<int64_t>(text);
      // An integer beyond int64_t becomes a real: 9223372036854775808 is read as 2^63.
      if (!exact) return push(to_real(text, digits, 0));
      value = *exact;
    }
    // A signed number cannot start a reference, nor can one beyond 32 bits: "4294967296 0 R" gives
    // just the integer. Without a sign `value` is not negative here.
    if (allows_reference && !has_sign && value <= UINT32_MAX) {
      if (const auto generation = read_reference_tail()) {
        return push(ObjectId{static_cast<uint32_t>(value), *generation});
      }
    }
    return push(value);
  }

  // What follows the number of a reference. Consumes nothing unless it is all there.
  std::optional<uint16_t> read_reference_tail() {
    // Callers budget their work by what is consumed, so looking ahead has to be cheap.
    constexpr size_t kLookAhead = 256;
    // Looks ahead on a reader of its own, so a failure leaves `input` alone. A reference whose "R"
    // lies beyond the window is read as a plain number.
    InputSpan ahead(input_.tail().first(std::min(input_.remaining(), kLookAhead)));
    ahead.skip_white_spaces_and_comments();
    const auto generation = decimal<uint16_t>(ahead);
    ahead.skip_white_spaces_and_comments();
    if (!generation || !ahead.forward_tag("R")) return std::nullopt;
    input_.advance(ahead.position());
    return generation;
  }

  bool push_name() {
    input_.advance();
    const size_t start = input_.position();
    input_.forward_while([](uint8_t c) { return pdf_syntax::is_regular(c) && c != '#'; });
    // Without "#" the bytes are the name as they stand. Otherwise the rest of the token is read
    // and the escapes decoded, so "/A#20B" becomes "A B".
    if (input_.peek() != '#') return push(Name(input_.since(start)));
    input_.read_regular();
    return push(Name(pdf_syntax::Name::from_token(input_.since(start)).view()));
  }

  bool push_literal_string() {
    input_.advance();
    const size_t start = input_.position();
    // The shared decoder turns a carriage return into a line feed, which would spoil binary
    // strings, so it is given the pieces between them.
    size_t piece = start;
    bool has_escape = false;
    std::string decoded;
    // Must be called just after the byte that ends the piece, which the -1 leaves out. The output
    // is first grown to the raw size of the piece, then cut to what the decoder wrote.
    const auto decode_piece = [&] {
      const Bytes text = input_.since(piece).first(input_.position() - piece - 1);
      const size_t size = decoded.size();
      decoded.resize(size + text.size());
      decoded.resize(pdf_syntax::decode_literal_string(text, &decoded[size]) - decoded.data());
      piece = input_.position();
    };

    // The outermost pair is depth 0, so its closing parenthesis makes the depth -1 and ends the
    // loop.
    for (int depth = 0; depth >= 0;) {
      input_.forward_while(
          [](uint8_t c) { return c != '(' && c != ')' && c != '\\' && c != '\r'; });
      const auto byte = input_.read_byte();
      if (!byte || (byte == '(' && ++depth > kMaxNestedParentheses)) return false;
      if (byte == ')') --depth;
      if (byte == '\\') {
        has_escape = true;
        // Skips the escaped byte, so "\)" does not close the string. An escaped carriage return
        // stays in its piece, where the decoder treats it as a continued line.
        input_.advance();
      } else if (byte == '\r') {
        decode_piece();
        decoded += '\r';
      }
    }
    // With no escapes the raw bytes are already the value, carriage returns included, and
    // `decoded` goes unused.
    if (!has_escape) return push(String(input_.since(start).first(input_.position() - start - 1)));
    decode_piece();
    return push(String(decoded));
  }

  bool push_hexadecimal_string() {
    input_.advance();
    const Bytes text = input_.forward_while([](uint8_t c) { return c != '>'; });
    if (!input_.forward_tag(">")) return false;
    // Rounded up, since a last digit without a partner still makes a byte: "41 4" gives 41 40.
    // White space makes this too large, hence the resize.
    std::string decoded((text.size() + 1) / 2, '\0');
    const auto written = pdf_syntax::filter::ascii_hex::decode_into(
        text, reinterpret_cast<uint8_t*>(decoded.data()));
    decoded.resize(written.size);
    return !written.is_damaged && push(String(decoded, StringFormat::Hexadecimal));
  }

  InputSpan& input_;
  Array& stack_;
  int depth_ = 0;
};

// Appends one value, or nothing.
bool append_object(InputSpan& input, Array& stack, bool allows_reference) {
  const size_t start = input.position();
  const size_t base = stack.size();
  if (Parser(input, stack).push_object(allows_reference)) return true;
  // A failed rule may leave several values behind, and the tolerant reader has to start from the
  // same place as the strict one did.
  stack.resize(base);
  const size_t reached = input.position();
  input.seek(start);
  auto container = tolerant_container(input);
  if (!container) {
    // Callers budget their work by what is consumed.
    input.seek(reached);
    return false;
  }
  stack.push_back(*std::move(container));
  return true;
}

}  // namespace

std::optional<Object> direct_object(InputSpan& input, Array& scratch) {
  const size_t base = scratch.size();
  std::optional<Object> object;
  if (append_object(input, scratch, /*allows_reference=*/true)) object = std::move(scratch.back());
  scratch.resize(base);
  return object;
}

// Drops one minus sign at a time until a single one is left, so "---1" is read as -1.
bool operand(InputSpan& input, Array& operands) {
  // Within a word, as in "5--3", readers do not agree on what it means.
  const size_t start = input.position();
  const bool starts_word = start == 0 || !pdf_syntax::is_regular(input.data()[start - 1]);
  while (starts_word && input.peek_tag("--")) input.advance();
  return append_object(input, operands, /*allows_reference=*/false);
}

std::optional<Dictionary> inline_image_entries(InputSpan& input) {
  const size_t start = input.position();
  Array stack;
  if (Parser(input, stack).push_entries() && input.forward_tag("ID")) {
    // `push_entries` leaves just one value on the empty stack, the dictionary.
    return std::move(*stack.back().get_if<Dictionary>());
  }
  // Entries that break the strict syntax are read again from the start by pdf-syntax and then
  // converted.
  input.seek(start);
  const auto dict =
      pdf_syntax::Dict::read_inline_image(input, pdf_syntax::ReaderContext::content_stream());
  return dict ? std::optional(adopt(*dict)) : std::nullopt;
}

std::optional<ObjectId> object_id(InputSpan& input) {
  const auto number = decimal<uint32_t>(input);
  input.skip_white_spaces_and_comments();
  const auto generation = decimal<uint16_t>(input);
  input.skip_white_spaces_and_comments();
  if (!number || !generation) return std::nullopt;
  return ObjectId{*number, *generation};
}

}  // namespace tavorine_morsane::parser
