/*
 * Reads the input as several kinds of object, in the default context and in that of a content
 * stream, and aborts when success and consumption disagree. Values that parse then have an
 * accessor or the debug printer run on them.
 */
#include "model/pdf-syntax/object/object.h"

#include <cstdlib>

#include "model/pdf-syntax/object/date.h"
#include "model/pdf-syntax/object/debug_text.h"
#include "model/pdf-syntax/object/indirect.h"

using namespace pdf_syntax;

namespace {

// A read consumes bytes exactly when it succeeds.
template <typename T>
std::optional<T> checked_read(Bytes input, const ReaderContext& context) {
  // A new reader starts at position 0, so a position above 0 means that this read consumed
  // something.
  Reader reader(input);
  auto value = reader.read<T>(context);
  if (value.has_value() != (reader.position() > 0)) std::abort();
  return value;
}

}  // namespace

void fuzz_one(const uint8_t* data, size_t size) {
  const Bytes input(data, size);
  DateTime::from_bytes(input);
  for (const ReaderContext& context : {ReaderContext(), ReaderContext::content_stream()}) {
    Reader reader(input);
    // Skipping does not go through checked_read(), so the same rule is tested by hand.
    const bool skipped = reader.skip<Object>(context.in_content_stream()).has_value();
    if (skipped != (reader.position() > 0)) std::abort();

    if (const auto object = checked_read<Object>(input, context)) debug_text(*object);
    if (const auto dict = checked_read<Dict>(input, context)) dict->entries();
    if (const auto array = checked_read<Array>(input, context)) array->filter<Rect>().collect();
    if (const auto stream = checked_read<Stream>(input, context)) stream->filters();
    checked_read<IndirectObject<Object>>(input, context);
  }
}
