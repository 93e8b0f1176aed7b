/*
 * Builds small PDF objects in memory, makes patterns from them with Pattern::create and compares
 * the outcome. Tiling cells are drawn into a log that turns device calls into text, with each clip
 * as a bracket around what is drawn inside it, so one string shows box, order, colours and
 * nesting. The document and its PageRun live in one helper, which must outlive the patterns it
 * makes.
 */
#include "draw/pdf-interpret/pattern/pattern.h"

#include <fmt/core.h>
#include <gtest/gtest.h>

#include "base/fixtures/pdf_builder.h"
#include "draw/pdf-interpret/device.h"
#include "draw/pdf-interpret/page_run.h"
#include "draw/pdf-interpret/shading/shading.h"
#include "draw/pdf-interpret/testing/objects.h"
#include "model/pdf-syntax/page/resources.h"

namespace pdf_interpret {
namespace {

using geometry::Affine;
using geometry::Rect;

// Notes the clips and what is painted with, and draws the cell of any pattern it is given.
class PaintLog final : public NullDevice {
 public:
  std::string text;

  void draw_path(const geometry::Path&, const Affine&, const Paint& paint,
                 const PathDrawMode&) override {
    note("path", paint);
  }
  void draw_glyph(const font::Glyph&, const Affine&, const Affine&, const Paint& paint,
                  const GlyphDrawMode&) override {
    note("glyph", paint);
  }
  void draw_image(const Image& image, const Affine&) override {
    note("image", image.stencil_paint ? *image.stencil_paint : Color{});
  }
  void push_clip_path(const ClipPath& clip) override {
    const Rect box = clip.path.bounds();
    text += fmt::format("[{} {} {} {}: ", box.x0, box.y0, box.x1, box.y1);
  }
  void pop_clip_path() override { text += "]"; }

 private:
  // A pattern's cell is drawn into this same log, so its output lands inside the brackets of its
  // own clip. The pattern must be a tiling one, as as_tiling() is null for a shading.
  void note(std::string_view what, const Paint& paint) {
    if (const auto* pattern = std::get_if<Pattern>(&paint)) {
      if (!pattern->as_tiling()->interpret(*this, {})) text += "refused ";
      return;
    }
    const Rgba8 c = std::get<Color>(paint).to_rgba8();
    text += fmt::format("{} {:02X}{:02X}{:02X}{:02X} ", what, c.r, c.g, c.b, c.a);
  }
};

// The corners are swapped: the box must come out as x 1 to 4, y 1 to 3. `entries` comes last so
// that a test can override a key.
std::string cell(std::string_view entries, std::string_view content = "") {
  return fixtures::stream(fmt::format("/BBox [4 3 1 1] /XStep 5 /YStep -5 {}", entries), content);
}

// Object 3 as a pattern, which the page's resources call /P.
class PagePattern {
 public:
  explicit PagePattern(const std::string& object)
      : objects_({object, "<< /Pattern << /P 3 0 R >> >>"}), run_(objects_.xref(), {}) {}

  std::optional<Pattern> create() {
    const pdf_syntax::Resources resources(objects_.get(4).as<pdf_syntax::Dict>().value());
    return Pattern::create(objects_.get(), run_, resources);
  }

  std::string draw(const Affine& transform) {
    Pattern pattern = create().value();
    pattern.set_color(Color::from_rgba({0, 0, 1, 0.5}));
    PaintLog log;
    pattern.as_tiling()->interpret(log, transform);
    return log.text;
  }

 private:
  TestObjects objects_;
  PageRun run_;
};

TEST(TilingPattern, PaintsOnlyAnUncoloredCellInTheGivenColor) {
  const std::string_view content =
      "1 0 0 rg 0 0 2 2 re f BT /F 1 Tf (a) Tj ET "
      "BI /W 1 /H 1 /IM true ID x EI BI /W 1 /H 1 /BPC 8 /CS /G ID x EI";
  EXPECT_EQ(PagePattern(cell("/PaintType 1", content)).draw(Affine::scale(2)),
            "[2 2 8 6: path FF0000FF glyph FF0000FF image FF0000FF image 000000FF ]");
  // The blue at alpha 0.5 replaces the cell's red and gives 0000FF80. The second image has colours
  // of its own and is left out.
  EXPECT_EQ(PagePattern(cell("/PaintType 2", content)).draw({}),
            "[1 1 4 3: path 0000FF80 glyph 0000FF80 image 0000FF80 ]");
}

TEST(TilingPattern, RefusesToDrawInsideItself) {
  // The fill in the cell uses /P, which is the cell itself. The inner call is refused before it
  // pushes a clip, hence no second bracket.
  EXPECT_EQ(PagePattern(cell("/PaintType 1", "/Pattern cs /P scn 0 0 2 2 re f")).draw({}),
            "[1 1 4 3: refused ]");
}

TEST(TilingPattern, HasAKeyAndAnOpacityThatFollowTheColor) {
  for (const bool is_colored : {true, false}) {
    PagePattern page(cell(is_colored ? "/PaintType 1" : "/PaintType 2"));
    const Pattern black = page.create().value();
    Pattern red = black;
    red.set_color(Color::from_rgba({1, 0, 0, 0.25}));
    EXPECT_EQ(red.as_tiling()->opacity(), is_colored ? 0.25 : 1);
    EXPECT_EQ(red.as_tiling()->cache_key() == black.as_tiling()->cache_key(), is_colored);
  }
}

TEST(Pattern, RefusesUnusableObjects) {
  // In order: no PaintType, a step just under the limit of 1/256 (0.00390625), a box without
  // height, and a dictionary without a shading.
  for (const std::string& object :
       {cell(""), cell("/PaintType 1 /XStep 0.0039"), cell("/PaintType 1 /BBox [0 0 10 0]"),
        std::string("<< /PatternType 2 >>")}) {
    EXPECT_FALSE(PagePattern(object).create()) << object;
  }
}

TEST(ShadingPattern, MapsItsBoxThroughItsMatrixAndThenTheRootTransform) {
  PagePattern page(
      "<< /Matrix [1 0 0 1 10 0] /Shading << /ShadingType 2 /ColorSpace /G /Coords [0 0 1 0] "
      "/BBox [0 0 1 1] /Function << /FunctionType 2 /Domain [0 1] /N 1 >> >> >>");
  Pattern pattern = page.create().value();
  pattern.pre_concat_transform(Affine::scale(2));
  // The box moves to x 10 to 11 and is then doubled to 20 to 22. The opposite order would give 10
  // to 12.
  EXPECT_EQ(pattern.as_shading()->clip_path().value().bounds(), (Rect{20, 0, 22, 2}));
}

}  // namespace
}  // namespace pdf_interpret
