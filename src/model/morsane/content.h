// Content streams as lists of operations (ISO 32000-2, 7.8.2).
#pragma once

#include <string>
#include <vector>

#include "model/morsane/object.h"

namespace tavorine_morsane {

// An inline image is the operator "BI" with one operand: a Stream that holds its entries as they
// were written, plus /Length, and its data.
struct Operation {
  std::string op;
  Array operands;

  // An operator takes the operands nearest to it. `back` is 0 for the last. Null if it is missing.
  const Object& operand(size_t back = 0) const;

  friend bool operator==(const Operation&, const Operation&) = default;
};

struct Content {
  // Takes data whose filters are undone. Nothing but white space and comments is ever dropped:
  // bytes that form no operation fail with InvalidContentStream.
  static Result<Content> decode(Bytes data);

  // One operation to a line, with no line end after the last.
  ByteVector encode() const;

  std::vector<Operation> operations;
};

// Reads one operation at a time and tells where it stood, for callers that splice the original
// bytes or make do with the part before some damage. Borrows `data`.
//
//   ContentReader reader(data);
//   for (Operation operation; reader.next(operation);) ...
//   if (reader.failed()) ...
class ContentReader {
 public:
  explicit ContentReader(Bytes data) : data_(data) {}

  // Overwrites `operation`, reusing its storage. False at the end and at damage.
  bool next(Operation& operation);
  bool failed() const { return failed_; }

  // The last operation read, from its first operand to just after its operator.
  size_t start_offset() const { return start_; }
  size_t end_offset() const { return end_; }

 private:
  Bytes data_;
  size_t start_ = 0;
  size_t end_ = 0;
  bool failed_ = false;
};

// Appends one operation as Content::encode writes it, without a line end.
void append_operation(ByteVector& out, const Operation& operation);

}  // namespace tavorine_morsane
