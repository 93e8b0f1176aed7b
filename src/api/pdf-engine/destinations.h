#pragma once

#include <optional>
#include <string>
#include <unordered_map>

#include "model/pdf-syntax/pdf.h"

namespace pdf_engine {

// Finds the pages to which links and bookmarks of a document lead (ISO 32000-1, 12.3.2).
class Destinations {
 public:
  // The document must outlive this.
  explicit Destinations(const pdf_syntax::Pdf& pdf);

  // The index of the page to which a bookmark leads by its Dest entry or its action. Nothing if
  // that is no page of this document.
  std::optional<size_t> page_of(const pdf_syntax::Dict& bookmark);

 private:
  using NamedPages = std::unordered_map<std::string, std::optional<size_t>>;

  std::optional<size_t> resolve(const pdf_syntax::Object& destination);
  std::optional<size_t> resolve_explicit(const pdf_syntax::Object& destination) const;
  const NamedPages& named_pages();

  const pdf_syntax::Pdf& pdf_;
  pdf_syntax::Dict older_names_;  // where PDF 1.1 has them
  std::unordered_map<pdf_syntax::ObjectIdentifier, size_t> page_index_;
  std::optional<NamedPages> named_pages_;  // read when a name is first asked for
};

}  // namespace pdf_engine
