/*
 * Finds the bounds of an array and steps over its elements without building values. Reading keeps
 * only the text between the brackets and the context; the iterators parse that text later.
 */
#include "model/pdf-syntax/object/array.h"

#include "model/pdf-syntax/object/object.h"

namespace pdf_syntax {

// Tries a number and a bool on copies of the reader, so that a sound value stays unread and only a
// lost word is consumed.
bool skip_lost_number(Reader& reader) {
  const bool is_sound =
      Reader(reader).read_without_context<Number>() || Reader(reader).read_without_context<bool>();
  return !is_sound && skip_name_like(reader, /*with_slash=*/false);
}

bool FlexArrayIter::skip() {
  if (at_end()) return false;
  // What `Array::read` passed over can be passed over again.
  if (!skip_value(reader_, /*in_content_stream=*/false)) reader_.seek(reader_.data().size());
  reader_.skip_to_value();
  return true;
}

std::optional<Array> Array::read(Reader& reader, const ReaderContext& context) {
  const auto text = reader.skip<Array>(context.in_content_stream());
  if (!text) return std::nullopt;
  return Array(text->subspan(1, text->size() - 2), context);
}

bool Array::skip(Reader& reader, bool in_content_stream) {
  if (!reader.forward_tag("[")) return false;
  // An array that is still open when no further value can be skipped fails.
  do {
    reader.skip_to_value();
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
