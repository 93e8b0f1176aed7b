#include "api/pdf-engine/text/extraction_device.h"

#include "api/pdf-engine/text/span_builder.h"
#include "draw/pdf-interpret/context.h"
#include "draw/pdf-interpret/device.h"
#include "draw/pdf-interpret/interpret/page.h"
#include "model/pdf-syntax/page/page.h"

namespace pdf_engine::text {
namespace {

using geometry::Affine;
using namespace pdf_interpret;

// Hands the glyphs on the page to a SpanBuilder, and the rules to a RuleCollector.
class TextExtractionDevice final : public NullDevice {
 public:
  TextExtractionDevice(const geometry::Rect& page, Detail detail,
                       BlankActualTexts& blank_actual_texts)
      : builder_(page, detail, blank_actual_texts) {}

  PageContent into_content() && {
    return {std::move(builder_).finish(), std::move(rules_).finish()};
  }

  void draw_glyph(const font::Glyph& glyph, const Affine& transform, const Affine& glyph_transform,
                  const Paint& paint, const GlyphDrawMode& mode) override {
    builder_.add(glyph, transform, glyph_transform, paint, mode);
  }
  void text_adjustment(float amount) override { builder_.adjust(amount); }
  void push_actual_text(const std::string& text) override { builder_.start_actual_text(text); }
  void pop_actual_text() override { builder_.end_actual_text(); }

  void note_ruling(const geometry::Rect& painted) override { rules_.add(painted); }

  bool draws_graphics() const override { return false; }

 private:
  SpanBuilder builder_;
  RuleCollector rules_;
};

PageContent read_page(const pdf_syntax::Page& page, const InterpreterSettings& settings,
                      Detail detail, BlankActualTexts& blank_actual_texts) {
  const auto [width, height] = page.render_dimensions();
  const geometry::Rect shown{0, 0, width, height};
  Context context(initial_transform(page, false), shown, page.xref(), settings);
  TextExtractionDevice device(shown, detail, blank_actual_texts);
  interpret_page(page, context, device);
  return std::move(device).into_content();
}

}  // namespace

PageContent collect_content(const pdf_syntax::Page& page, const InterpreterSettings& settings,
                            Detail detail) {
  BlankActualTexts blank_actual_texts;
  PageContent content = read_page(page, settings, detail, blank_actual_texts);
  if (blank_actual_texts.start_again()) {
    content = {};  // which frees its memory
    content = read_page(page, settings, detail, blank_actual_texts);
  }
  return content;
}

}  // namespace pdf_engine::text
