/*
 * Renders small generated pages and checks the canvas size, cropping, background, size limit,
 * independence from the state of the caches and the charge for expensive content. The parsers of
 * the environment settings are tested directly, without changing the environment.
 */
#include "draw/pdf-render/render.h"

#include <gtest/gtest.h>

#include <cmath>
#include <future>

#include "base/fixtures/pdf_builder.h"
#include "base/raster/testing/pixels.h"
#include "base/support/parallel.h"
#include "base/support/work.h"
#include "draw/pdf-interpret/cache.h"
#include "draw/pdf-render/environment.h"
#include "draw/pdf-render/testing/render_file.h"

namespace pdf_render {
namespace {

std::string letter_page(std::string_view content = "") {
  fixtures::PdfBuilder pdf;
  pdf.add_page(content, "", "/MediaBox [0 0 612 792]");
  return pdf.build();
}

// The cases cover plain scaling, zero and NaN, saturation at 65535, a negative scale, and forced
// sides, where 0 also becomes 1.
TEST(Render, SizesTheCanvas) {
  const struct {
    RenderSettings request;
    int width, height;
  } cases[] = {
      {{.x_scale = 150 / 72.0f, .y_scale = 150 / 72.0f}, 1275, 1650},
      {{.x_scale = 0, .y_scale = NAN}, 1, 1},
      {{.x_scale = 1e9, .y_scale = -1}, 65535, 1},
      {{.width = 0, .height = 900}, 1, 900},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(render_file(letter_page("0 0 9 9 re B"), c.request)->area(),
              (raster::Area{0, 0, c.width, c.height}));
  }
}

// The square touches the top left corner of the page and covers 20 x 20 pixels at scale 2, so x =
// 19 is its last column and x = 20 shows the background. Half-opaque blue premultiplies to 0x80 in
// both alpha and blue. The width is cropped from 1224 to 30, while the height stays 2 x 792.
TEST(Render, CropsToAForcedSizeOverAPremultipliedBackground) {
  const auto pixels =
      render_file(letter_page("1 0 0 rg 0 782 10 10 re f"),
                  {.width = 30, .x_scale = 2, .y_scale = 2, .background = {0, 0, 1, 0.5}});
  EXPECT_EQ(pixels->area(), (raster::Area{0, 0, 30, 1584}));
  EXPECT_EQ(*pixels->at(19, 19), raster::kRed);
  EXPECT_EQ(*pixels->at(20, 19), 0x80800000);
}

TEST(Render, ReportsACanvasThatIsTooLarge) {
  // One column more than the limit allows: 16385 x 16384 is 2^28 + 16384 pixels.
  const CanvasTooLarge huge = render_file(letter_page(), {.width = 16385, .height = 16384}).error();
  EXPECT_EQ(huge.width, 16385);
}

TEST(Render, GivesTheSamePixelsWithWarmCaches) {
  const auto pdf = pdf_syntax::open_pdf(fixtures::text_page(
      "BT /F1 11 Tf 10.3 150.6 Td (minimum illumination) Tj 0.7 -13.3 Td (minimum) Tj ET"));
  const pdf_interpret::InterpreterSettings settings{.cache =
                                                        std::make_shared<pdf_interpret::Cache>()};
  RenderCache cache;
  const auto draw = [&](float x_scale) {
    return render(pdf.pages()[0], settings, {.x_scale = x_scale, .background = {}}, cache).value();
  };
  // A new thread knows no glyphs of standard fonts.
  const raster::Pixmap cold = std::async(std::launch::async, draw, 1.0f).get();
  // Fills the caches with glyphs of almost the same size, which must not be mistaken for those at
  // scale 1. The next draw adds the right ones, and the last finds them there.
  draw(1.01f);
  draw(1);
  const raster::Pixmap warm = draw(1);
  // Guards against two blank pages passing as equal.
  EXPECT_GT(raster::painted_area(cold), 100);
  EXPECT_TRUE(std::ranges::equal(cold.values(), warm.values()));
}

TEST(Render, PaysForWhatLittleContentMultiplies) {
  const auto times = [](int count, std::string_view text) {
    std::string all;
    while (count-- > 0) all += text;
    return all;
  };
  const std::string fill = "0 0 612 792 re f ";
  const std::string cases[] = {
      times(1000, fill),
      times(200, "q 0 0 m 600 1 l 300 790 l W n ") + times(200, "5 5 1 1 re f 300 700 9 9 re f Q "),
      "400 w 1 j 0 0 m " + times(2000, "300 300 l 301 310 l ") + "S",
      "612 0 0 792 0 0 cm " + times(50, "BI /W 1 /H 1 /CS /G /BPC 8 ID x EI ")};
  for (const std::string& content : cases) {
    // The limit covers both renders below it. The single fill has to pass, which shows that the
    // repetition, not the page itself, exhausts the limit.
    const support::WorkLimit limit(50'000'000);
    EXPECT_TRUE(render_file(letter_page(fill)));
    EXPECT_THROW((void)render_file(letter_page(content)), support::WorkLimitExceeded)
        << content.substr(0, 40);
  }
}

TEST(Environment, ParsesThreadCountAndTraceFlag) {
  EXPECT_EQ(parse_thread_count("+300"), 300);
  EXPECT_EQ(parse_thread_count("0"), 0);
  for (const char* bad : {"", "300 ", "-1", "+", "70000"}) {
    // The fallback is compared with the processor count, so the test does not depend on the
    // machine. A trailing space, a lone sign and a value above 65535 are all refused.
    EXPECT_EQ(parse_thread_count(bad), support::processor_count()) << bad;
  }
  for (const char* on : {"1", "TRUE", "True"}) EXPECT_TRUE(parse_trace_flag(on));
  for (const char* off : {"yes", " 1", ""}) EXPECT_FALSE(parse_trace_flag(off));
}

}  // namespace
}  // namespace pdf_render
