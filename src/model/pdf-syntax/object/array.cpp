#include "model/pdf-syntax/object/array.h"

#include "model/pdf-syntax/object/object.h"

namespace pdf_syntax {

bool FlexArrayIter::skip() {
  if (at_end()) return false;
  const size_t start = reader_.position();
  if (!skip_value(reader_, /*in_content_stream=*/false)) {
    // A lenient read has stopped inside a token. Drop the rest of it.
    reader_.seek(start + 1);
    reader_.read_regular();
  }
  reader_.skip_white_spaces_and_comments();
  return true;
}

std::optional<Array> Array::read(Reader& reader, const ReaderContext& context) {
  const auto text = reader.skip<Array>(context.in_content_stream());
  if (!text) return std::nullopt;
  return Array(text->subspan(1, text->size() - 2), context);
}

bool Array::skip(Reader& reader, bool in_content_stream) {
  if (!reader.forward_tag("[")) return false;
  do {
    reader.skip_white_spaces_and_comments();
    if (reader.forward_tag("]")) return true;
  } while (in_content_stream ? Object::skip(reader) : skip_value(reader, false));
  return false;
}

size_t Array::count() const {
  size_t count = 0;
  for (FlexArrayIter elements = flex_iter(); elements.skip();) ++count;
  return count;
}

}  // namespace pdf_syntax
