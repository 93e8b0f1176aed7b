// Content streams as the checks see them. Unlike the interpreter's parser, this lexer drops nothing
// and never gives up: a malformed token is exactly what some checks look for.
#pragma once

#include <forward_list>

#include "verify/pdf-compliance/check/context.h"

namespace pdf_compliance::check {

// Anything but an operator. Arrays and dictionaries are not nested: their brackets are tokens.
class Token {
 public:
  enum class Kind : uint8_t {
    Integer,
    Real,  // with a point or an exponent
    Name,
    LiteralString,
    HexString,
    Keyword,  // true, false or null
    ArrayOpen,
    ArrayClose,
    DictOpen,
    DictClose,
    InlineImage,  // from after BI through ID
    Other,        // a stray delimiter, a malformed number or a string without an end
  };

  Token(Kind kind, std::string_view text)
      : text_(text.data()), size_(static_cast<uint32_t>(text.size())), kind_(kind) {}

  Kind kind() const { return kind_; }
  bool is_number() const { return kind_ == Kind::Integer || kind_ == Kind::Real; }
  bool is_name() const { return kind_ == Kind::Name; }
  bool is_string() const { return kind_ == Kind::LiteralString || kind_ == Kind::HexString; }

  // As written, except that a name has lost its "/" and has its escapes decoded.
  std::string_view text() const { return {text_, size_}; }
  // 0 for what is no number. A value that a double cannot hold becomes the nearest one but 0.
  double number() const;
  // The decoded bytes of a string, and none for any other token.
  std::string string() const;

 private:
  const char* text_;
  uint32_t size_;
  Kind kind_;
};

// An operator, defined or not, with all tokens since the one before it. An inline image is one
// operation, "BI": its operands are the tokens of its dictionary and one of kind InlineImage.
struct Operation {
  // Counted from the operator: in "/F1 12 Tf" the size is 0 and the font 1. Null if there is none.
  const Token* operand(size_t back = 0) const {
    return back < operands.size() ? &operands[operands.size() - 1 - back] : nullptr;
  }
  // Nothing unless that operand is a name.
  std::optional<std::string_view> name_operand(size_t back = 0) const {
    const Token* token = operand(back);
    return token && token->is_name() ? std::optional(token->text()) : std::nullopt;
  }
  // These two parse a dictionary, which borrows from the Content: the first among the operands (the
  // properties of BDC), and that of an inline image, with its keys as they are written.
  std::optional<Dict> dict_operand() const;
  std::optional<Dict> inline_image() const;

  std::string_view name;
  std::span<const Token> operands;
};

// One lexed content stream. It owns all that its tokens and operations refer to.
class Content {
 public:
  // More tokens and operators end the validation, as the limit of work does.
  static constexpr size_t kMaxTokens = size_t{1} << 24;

  explicit Content(ByteVector data, Identity id = nullptr, bool is_intact = true);
  Content(const Content&) = delete;
  Content& operator=(const Content&) = delete;

  // For `Context::memo`. The same for all pages and resources that share the content.
  Identity id() const { return id_; }
  // False if its data are missing, damaged or too long, in whole or in part.
  bool is_intact() const { return is_intact_; }
  size_t size() const { return data_.size(); }
  std::span<const Operation> operations() const { return operations_; }
  // The operands of all operations, and the tokens after the last.
  std::span<const Token> tokens() const { return tokens_; }
  size_t memory_size() const;

 private:
  class Lexer;

  ByteVector data_;
  Identity id_;
  bool is_intact_;
  std::forward_list<std::string> decoded_names_;
  std::vector<Token> tokens_;
  std::vector<Operation> operations_;
};

// Both decode and lex once, while memory allows. Hold the pointer while you use the content.
std::shared_ptr<const Content> content_of(Context& ctx, const Stream& stream);
// All streams of the page, joined. Null if it has none.
std::shared_ptr<const Content> content_of(Context& ctx, const PageView& page);

}  // namespace pdf_compliance::check
