#pragma once

#include <span>
#include <string_view>
#include <unordered_map>

#include "edit/pdf-manip/model.h"

namespace pdf_manip::pages {

// Where the links of a document lead (ISO 32000-1, 12.3.2). Borrows the document and its pages.
class Destinations {
 public:
  Destinations(const Document& document, std::span<const ObjectId> pages);

  // Has a link or a GoTo action refer to its page, where it gives a name or the page's number. One
  // that leads nowhere loses its destination, lest that mean something in another document.
  void make_explicit(Dictionary& dict) const;

 private:
  const Document& document_;
  std::span<const ObjectId> pages_;
  std::unordered_map<std::string_view, Lookup> named_;
};

}  // namespace pdf_manip::pages
