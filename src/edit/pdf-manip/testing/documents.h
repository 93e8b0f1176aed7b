// Small documents for the tests and benchmarks of text editing. Every failure is thrown.
#pragma once

#include <string>
#include <string_view>

#include "base/fixtures/pdf_builder.h"
#include "edit/pdf-manip/text_edit/session.h"
#include "model/morsane/testing/values.h"

namespace pdf_manip {

using tavorine_morsane::saved;

// Adds fonts, and gives resources that name them:
//
//   F1  Helvetica
//   C   Courier, whose glyphs are all 0.6 em wide; code 1 is the ligature "fi"
//   V   a vertical Type 0 font that is not embedded, whose codes are UTF-16
//   H   the same with horizontal glyphs 1 em wide, for Hebrew, capitals and digits
std::string add_fonts(fixtures::PdfBuilder& pdf);

// One page with those fonts.
Document page_showing(std::string_view content);

std::string first_page_content(const Document& document);

// DejaVu Sans, cut down by fontTools to `characters`. Glyphs keep their numbers: "a" to "z" are
// 68 to 93.
std::string true_type_subset(std::string_view characters);

namespace text_edit {

// For edits of the document's first revision.
Result<TextEditSession> begin_text_edit(Document& document);

}  // namespace text_edit
}  // namespace pdf_manip
