#pragma once

#include <iterator>
#include <memory>

#include "model/pdf-syntax/content/ops.h"

namespace pdf_syntax::content {

// The operators of a content stream, for one pass on one thread:
//
//   for (const TypedInstruction& instruction : TypedIter(content)) std::visit(run, instruction);
//
// Surplus operands are ignored from the front. Garbage, or a path operator with bad operands,
// ends the pass. Only inline images allocate once the buffers have grown.
class TypedIter {
 public:
  // Borrows `content`.
  explicit TypedIter(support::Bytes content);
  explicit TypedIter(support::ByteVector&&) = delete;
  TypedIter(TypedIter&&) noexcept;
  TypedIter& operator=(TypedIter&&) noexcept;
  ~TypedIter();

  // Null at the end. The instruction and all it points to hold until the next call.
  const TypedInstruction* next();

  struct Iterator {
    const TypedInstruction& operator*() const { return *current; }
    void operator++() { current = source->next(); }
    bool operator==(std::default_sentinel_t) const { return current == nullptr; }

    TypedIter* source;
    const TypedInstruction* current;
  };
  Iterator begin() { return {this, next()}; }
  static std::default_sentinel_t end() { return {}; }

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace pdf_syntax::content
