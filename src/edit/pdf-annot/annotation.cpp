/*
 * Wraps the annotation dictionaries of a page and reads them on demand: each getter looks up its
 * own entry when called, and a missing one comes back as an empty optional.
 */
#include "edit/pdf-annot/annotation.h"

#include "model/pdf-syntax/object/text_string.h"

namespace pdf_annot {

std::vector<Annotation> Annotation::from_page(const pdf_syntax::Page& page) {
  const std::vector<pdf_syntax::Dict> dicts = page.annots();
  return {dicts.begin(), dicts.end()};
}

AnnotationType Annotation::annotation_type() const {
  const auto subtype = dict_.get<pdf_syntax::Name>("Subtype");
  // A dictionary without a /Subtype counts as Unknown, so callers still get it in the list.
  return subtype ? annotation_type_from_name(*subtype) : AnnotationType::Unknown;
}

std::optional<geometry::Rect> Annotation::rect() const { return dict_.get<geometry::Rect>("Rect"); }

std::optional<std::string> Annotation::author() const { return text_entry(dict_, "T"); }

std::optional<std::string> Annotation::contents() const { return text_entry(dict_, "Contents"); }

}  // namespace pdf_annot
