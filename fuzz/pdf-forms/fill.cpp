/*
 * Fills in each terminal field of the input's form and then draws what was deferred. The same
 * bytes are loaded twice: the field tree comes from the Pdf, the edits go to the Document, and the
 * fully qualified name links the two.
 */
#include "edit/pdf-forms/deferred.h"
#include "edit/pdf-forms/locate.h"
#include "edit/pdf-forms/parse.h"
#include "edit/pdf-forms/writeback.h"

void fuzz_one(const uint8_t* data, size_t size) {
  using namespace tavorine_forms;
  const pdf_syntax::PdfData file(support::to_vector(support::Bytes(data, size)));
  const auto pdf = pdf_syntax::Pdf::open(file);
  const auto tree = pdf ? parse_acroform(*pdf) : std::nullopt;
  auto document = tavorine_morsane::Document::load_mem(file);
  if (!tree || !document) return;

  FieldIndex index(*document);
  // Each field receives all four kinds of value, whatever its own type, so mismatches are
  // exercised as well.
  const FieldInput values[] = {input::Text{"One two\nthree"}, input::Checkbox{true},
                               input::Radio{"1"}, input::Choice{"A"}};
  for (const size_t field : tree->terminal_fields()) {
    const std::string name = tree->fully_qualified_name(field);
    for (const FieldInput& value : values) (void)apply_field_value(*document, name, value, index);
    (void)apply_choice_multi(*document, name, {&name, 1}, index);
  }
  draw_deferred(*document, /*keeps_form=*/size % 2 == 0);
}
