// Where the parts of a file lie. Only what the cross-reference data lead to is syntax: the same
// keywords in a string, in stream data or in an abandoned object mean nothing.
#pragma once

#include "verify/pdf-compliance/check/context.h"
#include "verify/pdf-compliance/check/syntax/written_text.h"

namespace pdf_compliance::check {

// All positions count from the start of the file.
struct WrittenStream {
  size_t data_start;  // after "stream" and its line end, if it has one
  bool has_proper_line_end;
  std::optional<uint64_t> declared_length;
  bool is_embedded_file;
  std::optional<size_t> endstream;
};

struct WrittenObject {
  size_t start;  // of the object number
  size_t spaces_before_generation;
  size_t spaces_before_keyword;
  size_t header_end;  // after "obj"
  Spelling spelling;
  std::optional<WrittenStream> stream;
  std::optional<size_t> endobj;
};

// The objects in use that are no members of an object stream, in file order.
std::span<const WrittenObject> written_objects(Context& ctx);
// The first object that does not lie where the cross-reference data say, if any.
std::optional<ObjectIdentifier> first_misplaced_object(Context& ctx);

struct CrossReferences {
  explicit CrossReferences(Context& ctx);

  // In file order, from after the keyword "xref" to the next table. One of them may be unreadable.
  std::vector<Bytes> tables;
  bool has_stream = false;
  // The dictionaries after those tables that read.
  std::vector<Dict> table_trailers;
  // Of the section that "startxref" names; if there is none, the one that a repair has found.
  Dict newest_trailer;
};

inline const CrossReferences& cross_references(Context& ctx) {
  return ctx.shared<CrossReferences>();
}

}  // namespace pdf_compliance::check
