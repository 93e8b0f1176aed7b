/*
 * Reads or passes over an indirect object in the same steps: header, white space, value, then an
 * "endobj" that may be missing.
 */
#include "model/pdf-syntax/object/indirect.h"

#include "model/pdf-syntax/object/object.h"

namespace pdf_syntax {
namespace {

void skip_optional_endobj(Reader& reader) {
  reader.skip_white_spaces_and_comments();
  reader.forward_tag("endobj");
}

}  // namespace

std::optional<ObjectIdentifier> read_indirect_object(Reader& reader, const ReaderContext& context,
                                                     ValueReader read_value) {
  const auto id = reader.read_without_context<ObjectIdentifier>();
  if (!id) return std::nullopt;
  reader.skip_white_spaces_and_comments();
  // White space must be gone by now: the pointer marks where the object's value starts, which is
  // how a Dict later tells whether it is the object itself.
  const auto inner = context.enter(*id, reader.tail().data());
  if (!inner || !read_value(reader, *inner)) return std::nullopt;
  skip_optional_endobj(reader);
  return id;
}

bool skip_indirect_object(Reader& reader) {
  if (!ObjectIdentifier::skip(reader)) return false;
  reader.skip_white_spaces_and_comments();
  if (!reader.skip_not_in_content_stream<Object>()) return false;
  skip_optional_endobj(reader);
  return true;
}

}  // namespace pdf_syntax
