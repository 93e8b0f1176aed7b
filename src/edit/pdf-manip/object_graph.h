// Walks over the references of a document. None of them recurses.
#pragma once

#include <functional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "base/support/functional.h"
#include "edit/pdf-manip/model.h"

namespace pdf_manip {

// Visits `root` and every value directly inside it, containers before their contents.
void for_each_value(const Object& root, support::FunctionRef<void(const Object&)> visit);

// Visits every dictionary of the document, indirect or not, except those of streams themselves.
void for_each_dictionary(const Document& document,
                         support::FunctionRef<void(const Dictionary&)> visit);

// The objects that the trailer leads to.
std::unordered_set<ObjectId> reachable_objects(const Document& document);

// Copies values from one document to another, each indirect object once and under a fresh number.
// Borrows both documents.
class ObjectCopier {
 public:
  // May change the copy of a dictionary, or of a stream's, while it still refers to the source.
  using Adjustment = std::function<void(Dictionary&)>;

  ObjectCopier(const Document& source, Document& target, Adjustment adjust = {})
      : source_(source), target_(target), adjust_(std::move(adjust)) {}

  // References to `id` become `value`, which belongs to the target, and are not followed.
  void substitute(ObjectId id, Object value) { copies_.insert_or_assign(id, std::move(value)); }

  // A value of the source as a value of the target, to which all that it reaches is added.
  // Dangling references become null.
  Object copy(Object value);

 private:
  Object copy_of(ObjectId id, std::vector<Object*>& pending);

  const Document& source_;
  Document& target_;
  Adjustment adjust_;
  std::unordered_map<ObjectId, Object> copies_;
};

}  // namespace pdf_manip
