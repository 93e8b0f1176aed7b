#pragma once

#include <unordered_set>

#include "edit/pdf-manip/model.h"

namespace tavorine_extract {

// Whether the file has this object although the editable model, which leaves out what it cannot
// parse, does not.
bool is_lost(const pdf_manip::Document& document, pdf_manip::ObjectId id);
// The same for a value that may be a reference, and may be null.
bool is_lost(const pdf_manip::Document& document, const pdf_manip::Object* value);

// Finds resources that the model has lost in whole or in part: the fonts without which text would
// be misread, while its codes stay in the saved file, and the forms that may hold text. Borrows the
// document, which must not change.
class LostResources {
 public:
  explicit LostResources(const pdf_manip::Document& document) : document_(document) {}

  // Whether a page or a form can name one. What was asked before counts as sound.
  bool are_named_by(pdf_manip::Lookup owner);

 private:
  bool is_entry_lost(const pdf_manip::Object* entries);
  bool is_part_lost(const pdf_manip::Object* root);

  const pdf_manip::Document& document_;
  // What was searched before. One dictionary can be all three.
  std::unordered_set<const pdf_manip::Dictionary*> owners_;
  std::unordered_set<const pdf_manip::Dictionary*> resources_;
  std::unordered_set<const pdf_manip::Dictionary*> categories_;
  std::unordered_set<pdf_manip::ObjectId> parts_;
};

}  // namespace tavorine_extract
