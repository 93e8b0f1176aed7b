// The input is the inside of a font dictionary, then "%%", then the data of the stream 3 0 R.
#include "base/fixtures/pdf_builder.h"
#include "draw/pdf-interpret/cache.h"
#include "draw/pdf-interpret/font/load.h"
#include "draw/pdf-interpret/settings.h"
#include "model/pdf-syntax/testing/open.h"

void fuzz_one(const uint8_t* data, size_t size) {
  const std::string_view input = support::as_text({data, size});
  // Without "%%" find returns npos, which the minimum turns into the size: the whole input becomes
  // the dictionary and the stream is empty. The second minimum keeps substr from starting past the
  // end, where it would throw.
  const size_t split = std::min(input.find("%%"), size);
  fixtures::PdfBuilder builder;
  // The stream is added before the font, since the order of adding decides its number.
  builder.add_stream("", input.substr(std::min(split + 2, size)));
  const int number = builder.add("<<" + std::string(input.substr(0, split)) + ">>");
  builder.add_page("", "/Font << /F " + fixtures::ref(number) + " >>");
  const auto pdf = pdf_syntax::try_open_pdf(builder.build());
  if (!pdf || pdf->pages().empty()) return;

  const auto dict = pdf->pages()[0].resources().get_font("F");
  pdf_interpret::Cache cache;
  const auto font = dict ? pdf_interpret::font::load_font(*dict, {}, cache) : nullptr;
  if (!font) return;
  font->font_data();
  constexpr uint8_t kText[] = {0, 1, 0, 3, 0, 34, ' ', 'A', 0x82, 0xA0, 0xAD, 0xE9, 0xFF};
  // The loop advances by the length of the code just read, so that must never be 0. Two-byte codes
  // leave a lone 0xFF at the end of these 13 bytes.
  for (support::Bytes text = kText; !text.empty();) {
    const auto character = font->read_code(text);
    font->char_code_to_unicode(character);
    font->outline_glyph(character);
    text = text.subspan(character.length);
  }
}
