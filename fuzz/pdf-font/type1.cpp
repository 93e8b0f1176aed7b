#include <algorithm>

#include "fonts/pdf-font/font/type1/table.h"
#include "fonts/pdf-font/testing/fonts.h"

namespace {

void exercise(support::Bytes program) {
  const auto table = pdf_font::font::type1::Table::parse(program);
  if (!table) return;
  pdf_font::DummyOutline sink;
  const auto names = table->glyph_names();
  for (const auto name : names.first(std::min<size_t>(names.size(), 40))) {
    table->outline(name, sink);
    table->glyph_width(name);
  }
}

}  // namespace

void fuzz_one(const uint8_t* data, size_t size) {
  exercise({data, size});
  // Mutations do not survive encryption, so the input also serves as a plain private section.
  const std::string section = "/lenIV -1 def " + std::string(support::as_text({data, size}));
  exercise(support::as_bytes(pdf_font::testing::type1_program("", section)));
}
