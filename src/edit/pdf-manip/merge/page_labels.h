#pragma once

#include "base/support/functional.h"
#include "edit/pdf-manip/model.h"

namespace pdf_manip::pages {

// Lets the pages of joined files keep their labels (ISO 32000-2, 12.4.2).
class PageLabels {
 public:
  // The next `page_count` pages are those of `source`. `copy` turns its values into the result's.
  void append(const Document& source, size_t page_count,
              support::FunctionRef<Object(const Object&)> copy);

  // Changes nothing if no file has labels.
  void store(Dictionary& catalog) &&;

 private:
  // Where each range starts, and its label.
  Array ranges_;
  size_t page_count_ = 0;
  bool has_labels_ = false;
};

}  // namespace pdf_manip::pages
