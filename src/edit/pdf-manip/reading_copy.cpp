/*
 * Builds a document of one empty page, and turns a document into a read-side one by saving it to
 * memory and opening those bytes.
 */
#include "edit/pdf-manip/reading_copy.h"

namespace pdf_manip {

Document with_blank_page() {
  Document document;
  // The page and its parent refer to each other, so the parent gets its id first and its content
  // below.
  const ObjectId root = document.add_object(Null());
  const ObjectId page = document.add_object(Dictionary{{"Type", "Page"}, {"Parent", root}});
  document.set_object(root, Dictionary{{"Type", "Pages"}, {"Kids", Array{page}}, {"Count", 1}});
  document.trailer.set("Root",
                       document.add_object(Dictionary{{"Type", "Catalog"}, {"Pages", root}}));
  return document;
}

std::optional<pdf_syntax::Pdf> open_copy(const Document& document) {
  ByteVector file;
  if (!document.save_internal(file)) return std::nullopt;
  auto pdf = pdf_syntax::Pdf::open(pdf_syntax::PdfData(std::move(file)));
  return pdf ? std::optional(*std::move(pdf)) : std::nullopt;
}

}  // namespace pdf_manip
