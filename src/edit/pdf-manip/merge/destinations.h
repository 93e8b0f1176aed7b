#pragma once

#include <string_view>
#include <unordered_map>

#include "edit/pdf-manip/model.h"

namespace pdf_manip::pages {

// The destinations that a document names (ISO 32000-1, 12.3.2.3). Borrows the document.
class NamedDestinations {
 public:
  explicit NamedDestinations(const Document& document);

  // Spells out the destination of a link or a GoTo action. A name that leads nowhere is dropped,
  // lest it mean something in another document.
  void make_explicit(Dictionary& dict) const;

 private:
  const Document& document_;
  std::unordered_map<std::string_view, Lookup> tree_;
};

}  // namespace pdf_manip::pages
