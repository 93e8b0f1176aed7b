/*
 * Walks the raw bytes of an object token by token and notes two things that parsed values no
 * longer show: the first fault in a hexadecimal string and the length of the longest name.
 */
#include "verify/pdf-compliance/check/syntax/written_text.h"

#include "base/support/ascii.h"
#include "model/pdf-syntax/object/name.h"
#include "model/pdf-syntax/object/string.h"

namespace pdf_compliance::check {

// A foreign character ends the count at once, so it outranks an odd number of digits. "<41 4>" has
// three digits and yields OddDigitCount.
HexFault hex_string_fault(std::string_view text) {
  if (text.starts_with('<')) text.remove_prefix(1);
  if (text.ends_with('>')) text.remove_suffix(1);
  size_t digits = 0;
  for (const uint8_t c : text) {
    if (support::hex_digit_value(c)) {
      ++digits;
    } else if (!pdf_syntax::is_white_space(c)) {
      return HexFault::ForeignCharacter;
    }
  }
  return digits % 2 == 0 ? HexFault::None : HexFault::OddDigitCount;
}

Spelling read_spelling(pdf_syntax::Reader& reader) {
  Spelling spelling;
  while (true) {
    reader.skip_white_spaces_and_comments();
    // The keyword is peeked at, not consumed, so the reader stops right before it.
    if (reader.at_end() || reader.peek_tag("stream") || reader.peek_tag("endobj")) return spelling;

    if (reader.forward_tag("/")) {
      const support::Bytes name = reader.read_regular();
      // Decoding can only shorten a name, as "#41" becomes one byte, so a token no longer than the
      // record needs no decoding.
      if (name.size() <= spelling.longest_name) continue;
      spelling.longest_name =
          std::max(spelling.longest_name, pdf_syntax::Name::from_token(name).view().size());
    } else if (reader.peek() == '(') {
      // A string is skipped whole, lest a "/" or "<" within it be read as a token. If it cannot be
      // skipped, the rest is given up.
      if (!reader.skip<pdf_syntax::String>(false)) reader.advance(reader.remaining());
    } else if (reader.forward_tag("<")) {
      if (reader.forward_tag("<")) continue;
      const support::Bytes digits = reader.forward_while([](uint8_t c) { return c != '>'; });
      if (spelling.first_hex_fault == HexFault::None) {
        spelling.first_hex_fault = hex_string_fault(support::as_text(digits));
      }
    } else {
      // A number ends where a keyword begins, as in "12endobj".
      const auto in_number = [](uint8_t c) { return pdf_syntax::is_number_start(c); };
      // Delimiters such as "[" or the ">" left over from a string match neither reader; stepping
      // over one byte keeps the loop moving.
      if (reader.forward_while(in_number).empty() && reader.read_regular().empty()) {
        reader.advance();
      }
    }
  }
}

}  // namespace pdf_compliance::check
