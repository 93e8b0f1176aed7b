// Walks over the references of a document; see also references.h. None of them recurses.
#pragma once

#include <functional>
#include <unordered_map>
#include <vector>

#include "edit/pdf-manip/model.h"
#include "model/morsane/references.h"

namespace pdf_manip {

using tavorine_morsane::for_each_value;
using tavorine_morsane::reachable_objects;

// Visits every dictionary of the document, indirect or not, except those of streams themselves.
void for_each_dictionary(const Document& document,
                         support::FunctionRef<void(const Dictionary&)> visit);

// Where a reference names an object that is only another reference, lets it name the object at the
// end of that chain. Not every reader follows the second one.
void name_objects_directly(Document& document);

// Lets references to the objects that are keys name the values instead.
void replace_references(Document& document, const std::unordered_map<ObjectId, ObjectId>& others);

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
  // An object that has its new number, but still lies in the source.
  struct Uncopied {
    ObjectId id;
    const Object* original;
  };

  void translate(Object& value, std::vector<Uncopied>& found);
  Object copy_of(ObjectId id, std::vector<Uncopied>& found);

  const Document& source_;
  Document& target_;
  Adjustment adjust_;
  std::unordered_map<ObjectId, Object> copies_;
};

}  // namespace pdf_manip
