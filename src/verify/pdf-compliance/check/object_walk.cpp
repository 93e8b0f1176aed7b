/*
 * Hands objects to a visitor, either the indirect objects of the document or one value with all
 * that is written inside it, down to a fixed depth.
 */
#include "verify/pdf-compliance/check/object_walk.h"

#include "model/pdf-syntax/pdf.h"

namespace pdf_compliance::check {
namespace {

// Each level parses the text of those below it again.
constexpr int kMaxNesting = 16;

// The outermost value has depth 0. Values at the greatest depth are still visited, but what they
// contain is not.
void visit_nested(const Object& object, ObjectVisitor visitor, int depth) {
  if (const Stream* stream = object.get_if<Stream>()) {
    // The dictionary stands in for its stream, so it keeps the depth and the stream itself is not
    // visited.
    return visit_nested(stream->dict(), visitor, depth);
  }
  visitor(object);
  if (depth == kMaxNesting) return;
  if (const Dict* dict = object.get_if<Dict>()) {
    for (const auto& [key, value] : dict->entries()) {
      // A reference has no direct value and is skipped, so cycles between objects cannot trap the
      // walk.
      if (value.direct()) visit_nested(*value.direct(), visitor, depth + 1);
    }
  } else if (const Array* array = object.get_if<Array>()) {
    for (const MaybeRef<Object>& element : array->raw_iter()) {
      if (element.direct()) visit_nested(*element.direct(), visitor, depth + 1);
    }
  }
}

}  // namespace

void for_each_object(Context& ctx, ObjectVisitor visitor) {
  for (const ListedObject& listed : ctx.objects()) visitor(listed.object);
  // An empty list means that the context has given up on it, so the objects are then read from the
  // document one at a time.
  if (!ctx.objects().empty()) return;
  for (const auto& [id, object] : ctx.pdf().objects(pdf_syntax::ObjectOrder::Numeric)) {
    visitor(object);
  }
}

void for_each_nested_value(const Object& object, ObjectVisitor visitor) {
  visit_nested(object, visitor, 0);
}

}  // namespace pdf_compliance::check
