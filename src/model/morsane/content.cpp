/*
 * Splits a content stream into operations and writes such operations back as bytes.
 * ContentReader::next collects operands until an operator starts, and takes an inline image whole
 * as the operand of its BI. Content::decode drains a reader and gives up everything if it ends in
 * damage, while encode joins the output of append_operation with line feeds. The reader's end
 * offset is also where the next read begins.
 */
#include "model/morsane/content.h"

#include "base/support/ascii.h"
#include "base/support/work.h"
#include "model/morsane/parser/direct_object.h"
#include "model/morsane/parser/inline_image.h"
#include "model/morsane/writer.h"

namespace tavorine_morsane {
namespace {

using parser::InputSpan;

bool is_operator_byte(uint8_t c) {
  return support::is_ascii_letter(c) || c == '*' || c == '\'' || c == '"';
}

// At the end of the data the 0 starts no operator, so operands that lack one go on to the operand
// parser and fail there.
bool starts_operator(const InputSpan& input) {
  return is_operator_byte(input.peek().value_or(0)) && !input.peek_tag("true") &&
         !input.peek_tag("false") && !input.peek_tag("null");
}

std::string_view read_operator(InputSpan& input) {
  const size_t start = input.position();
  // Only these two hold a digit. After any other operator it starts the next operand.
  const bool is_glyph_metrics = (input.peek_tag("d0") || input.peek_tag("d1")) &&
                                !pdf_syntax::is_regular(input.peek(2).value_or(' '));
  // The byte after the digit decides: in `0 d0.5 w` the point is regular, so this reads `d` and
  // leaves 0.5 for `w`.
  if (is_glyph_metrics) {
    input.advance(2);
  } else {
    input.forward_while([](uint8_t c) { return is_operator_byte(c); });
  }
  return support::as_text(input.since(start));
}

bool read_operation(InputSpan& input, Operation& operation) {
  operation.operands.clear();
  for (; !starts_operator(input); input.skip_white_spaces_and_comments()) {
    if (!parser::operand(input, operation.operands)) return false;
  }
  operation.op = read_operator(input);
  if (operation.op != std::string_view("BI")) return true;
  // The image must be the sole operand, or append_operation would not recognize it.
  if (!operation.operands.empty()) return false;
  auto image = parser::inline_image(input);
  if (!image) return false;
  operation.operands.emplace_back(*std::move(image));
  return true;
}

void append_inline_image(ByteVector& out, const Stream& image) {
  support::append(out, "BI");
  for (const auto& [key, value] : image.dict) {
    if (key == "Length") continue;
    out.push_back(' ');
    writer::write_object(out, key);
    out.push_back(' ');
    writer::write_object(out, value);
  }
  support::append(out, " ID ");
  support::append(out, image.content());
  // Data whose end had to be searched for still have the white space that preceded "EI".
  const bool is_separated =
      !image.content().empty() && (out.back() == ' ' || pdf_syntax::is_end_of_line(out.back()));
  // Data `ab` are closed by a line feed and EI. One more separator after data that end in their
  // own would be read as data next time. For empty data the space seen by back() belongs to ID and
  // does not count.
  support::append(out, is_separated ? "EI" : "\nEI");
}

}  // namespace

const Object& Operation::operand(size_t back) const {
  static const Object kMissing;
  // Of three operands, back 0 gives the third and 2 the first. The check also keeps the unsigned
  // subtraction from wrapping.
  return back < operands.size() ? operands[operands.size() - 1 - back] : kMissing;
}

bool ContentReader::next(Operation& operation) {
  InputSpan input(data_, end_);
  input.skip_white_spaces_and_comments();
  if (input.at_end()) return false;
  const size_t start = input.position();
  failed_ = !read_operation(input, operation);
  // The offsets keep describing the last good operation, and another call tries the same place
  // again.
  if (failed_) return false;
  constexpr uint64_t kWorkPerOperation = 150;
  constexpr uint64_t kWorkPerByte = 10;
  support::spend_work(kWorkPerOperation + kWorkPerByte * (input.position() - start));
  start_ = start;
  end_ = input.position();
  return true;
}

Result<Content> Content::decode(Bytes data) {
  Content content;
  ContentReader reader(data);
  for (Operation operation; reader.next(operation);) {
    // The operands move into storage of their exact size; the reader keeps its own.
    content.operations.push_back(
        {operation.op, Array(std::make_move_iterator(operation.operands.begin()),
                             std::make_move_iterator(operation.operands.end()))});
  }
  if (reader.failed()) return fail(ParseError::InvalidContentStream);
  return content;
}

void append_operation(ByteVector& out, const Operation& operation) {
  if (operation.operands.size() == 1 && operation.op == std::string_view("BI")) {
    if (const Stream* image = operation.operands.front().get_if<Stream>()) {
      return append_inline_image(out, *image);
    }
  }
  for (const Object& operand : operation.operands) {
    writer::write_object(out, operand);
    out.push_back(' ');
  }
  support::append(out, operation.op);
}

ByteVector Content::encode() const {
  ByteVector out;
  for (const Operation& operation : operations) {
    if (&operation != operations.data()) out.push_back('\n');
    append_operation(out, operation);
  }
  return out;
}

}  // namespace tavorine_morsane
