#pragma once

#include <memory>
#include <vector>

#include "model/pdf-syntax/content/operand.h"
#include "model/pdf-syntax/object/stream.h"

namespace pdf_syntax::content {

// An operator as it is written, known or not, and the operands before it.
struct Instruction {
  std::string_view name;
  std::span<const Operand> operands;
  bool follows_stray_delimiter = false;
};

// Cuts a content stream into instructions, for one pass on one thread. A malformed number or stray
// delimiter is dropped with the operands before it, but within an array alone; any other malformed
// token ends the pass. An inline image is one instruction, BI, whose last operand stands for
// `inline_image()`.
class UntypedIter {
 public:
  // Only the newest operands of an instruction are kept: enough for any colour and a pattern name.
  static constexpr size_t kMaxOperands = 256;
  // For all its arrays together; further elements are dropped.
  static constexpr size_t kMaxArrayElements = size_t{1} << 20;

  // Borrows `content`.
  explicit UntypedIter(Bytes content) : reader_(content) { operands_.reserve(8); }
  explicit UntypedIter(ByteVector&&) = delete;

  // What this and the two accessors return holds until the next call.
  std::optional<Instruction> next();

  std::span<const Operand> elements(const Operand& array) const {
    return std::span(elements_).subspan(array.first_element, array.element_count);
  }
  const Stream& inline_image() const { return inline_image_; }

  // Just after the last instruction.
  size_t position() const { return reader_.position(); }

 private:
  bool read_value(uint8_t first_byte, Operand& operand);
  bool read_array(Operand& array);
  bool skip_element(uint8_t first_byte);
  bool read_string(Operand& string);
  Bytes read_word();
  bool read_inline_image();
  Operand& push_operand();
  uint8_t* free_text();
  Bytes keep_text(size_t size);
  std::nullopt_t stop();

  Reader reader_;
  std::vector<Operand> operands_;
  std::vector<Operand> elements_;
  Stream inline_image_;
  // The instruction's names and strings that needed decoding. Decoding never lengthens a token, so
  // a buffer as long as the content never has to move, and only its start is ever touched.
  std::unique_ptr<uint8_t[]> text_;
  size_t text_size_ = 0;
};

}  // namespace pdf_syntax::content
