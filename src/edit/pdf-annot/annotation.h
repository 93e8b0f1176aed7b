#pragma once

#include <optional>
#include <string>
#include <vector>

#include "edit/pdf-annot/types.h"
#include "model/pdf-syntax/page/page.h"

namespace pdf_annot {

// An annotation of a document opened for reading, which it must not outlive. Safe to use from any
// thread. Every call can throw support::WorkLimitExceeded.
class Annotation {
 public:
  // In the order of /Annots. What is no dictionary there is passed over.
  static std::vector<Annotation> from_page(const pdf_syntax::Page& page);

  explicit Annotation(pdf_syntax::Dict dict) : dict_(std::move(dict)) {}

  AnnotationType annotation_type() const;
  // Normalised.
  std::optional<geometry::Rect> rect() const;
  std::optional<std::string> author() const;
  std::optional<std::string> contents() const;

 private:
  pdf_syntax::Dict dict_;
};

}  // namespace pdf_annot
