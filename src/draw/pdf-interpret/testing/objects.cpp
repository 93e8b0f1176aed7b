/*
 * Wraps objects given as text in a one-page PDF, so that tests read them through the real parser.
 * TestObjects opens such a file and creates colour spaces and shading patterns from it, while
 * render_with_other_tools has mutool and pdftoppm draw a page that uses the same objects.
 */
#include "draw/pdf-interpret/testing/objects.h"

#include <fmt/core.h>

#include <stdexcept>

#include "base/fixtures/pdf_builder.h"
#include "base/fixtures/workspace.h"
#include "draw/pdf-interpret/shading/shading.h"
#include "model/pdf-syntax/testing/open.h"
#include "model/pdf-syntax/xref/xref.h"

namespace pdf_interpret {
namespace {

std::string make_file(const std::vector<std::string>& objects, std::string_view resources = "",
                      std::string_view content = "", int size = 1) {
  fixtures::PdfBuilder builder;
  // Objects go in before the page and in list order, since tests refer to them by number.
  for (const std::string& object : objects) builder.add(object);
  builder.add_page(content, resources, fmt::format("/MediaBox [0 0 {0} {0}]", size));
  return builder.build();
}

}  // namespace

TestObjects::TestObjects(const std::vector<std::string>& objects)
    : pdf_(pdf_syntax::open_pdf(make_file(objects))) {}

pdf_syntax::Object TestObjects::get(int number) const {
  // A number without an object gives an empty Object instead of an error.
  return pdf_.xref().get<pdf_syntax::Object>({number, 0}).value_or(pdf_syntax::Object());
}

std::optional<ColorSpace> TestObjects::color_space(int number) {
  return ColorSpace::create(get(number), cache_, ignore_warning);
}

ShadingPattern TestObjects::shading_pattern(const geometry::Affine& matrix, int number) {
  auto shading = Shading::create(get(number), cache_, ignore_warning);
  if (!shading) throw std::invalid_argument("no shading");
  return {std::move(shading), matrix};
}

std::vector<std::string> render_with_other_tools(const std::vector<std::string>& objects,
                                                 std::string_view resources,
                                                 std::string_view content, int size) {
  const fixtures::Workspace workspace;
  workspace.write("page.pdf", make_file(objects, resources, content, size));
  // At 72 dpi one point is one pixel, so the pictures are `size` pixels square.
  workspace.run("mutool draw -q -r 72 -o a.ppm page.pdf 2>&1");
  workspace.run("pdftoppm -q -r 72 -singlefile page.pdf b");
  std::vector<std::string> pictures = {workspace.read("a.ppm"), workspace.read("b.ppm")};
  // Drops the PPM header, whatever its length, by keeping the last three bytes per pixel: 49152
  // for size 128.
  for (std::string& picture : pictures) picture.erase(0, picture.size() - 3 * size * size);
  return pictures;
}

}  // namespace pdf_interpret
