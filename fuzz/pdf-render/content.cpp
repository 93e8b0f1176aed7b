// Draws the input as the content of a small page. What follows a NUL is drawn as a pattern's cell
// and as a form, which is also a soft mask's group.
#include "base/fixtures/pdf_builder.h"
#include "base/support/bytes.h"
#include "draw/pdf-render/testing/render_file.h"

void fuzz_one(const uint8_t* data, size_t size) {
  const std::string_view input = support::as_text({data, size});
  const std::string_view content = input.substr(0, input.find('\0'));
  const std::string_view nested = input.substr(content.size());

  fixtures::PdfBuilder pdf;
  pdf.add_stream("/PatternType 1 /PaintType 1 /BBox [0 0 9 9] /XStep 7.5 /YStep 12", nested);
  pdf.add_stream("/Subtype /Form /BBox [0 0 40 40] /Group << /S /Transparency /CS /DeviceRGB >>",
                 nested);
  pdf.add_page(
      content,
      "/Pattern << /P 3 0 R >> /XObject << /X 4 0 R >>"
      " /ExtGState << /M << /SMask << /S /Luminosity /G 4 0 R >> >> /B << /BM /Hue /ca 0.5 >> >>",
      "/MediaBox [0 0 64 64]");
  static_cast<void>(pdf_render::render_file(pdf.build()));
}
