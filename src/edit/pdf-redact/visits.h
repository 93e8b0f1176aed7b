#pragma once

#include <unordered_set>
#include <vector>

#include "edit/pdf-redact/model.h"

namespace pdf_redact {

// What a walk has met. Any number of objects can name one long list, which it is to read only once.
class Visits {
 public:
  // What lies directly in another object is met as often as that is.
  bool is_new(const Lookup& object) { return !object.id() || seen_.insert(*object.id()).second; }

  std::vector<Lookup> new_elements(const Lookup& list) {
    return is_new(list) ? list.elements() : std::vector<Lookup>();
  }

 private:
  std::unordered_set<ObjectId> seen_;
};

}  // namespace pdf_redact
