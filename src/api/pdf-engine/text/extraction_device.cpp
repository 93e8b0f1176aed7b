#include "api/pdf-engine/text/extraction_device.h"

#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "api/pdf-engine/text/span_builder.h"
#include "base/support/ascii.h"
#include "base/support/misplaced_texts.h"
#include "base/support/work.h"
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

  void start_content(std::string_view content) override {
    // Not within an /ActualText, as each must end in the way in which it began.
    if (may_have_misplaced_texts_ || actual_texts_ > 0) return;
    may_have_misplaced_texts_ = support::contains(content, "/ReversedChars");
  }

  void draw_glyph(const font::Glyph& glyph, const Affine& transform, const Affine& glyph_transform,
                  const Paint& paint, const GlyphDrawMode& mode) override {
    const bool has_other_text =
        may_have_misplaced_texts_ && actual_texts_ > 0 && start_other_text(glyph);
    builder_.add(glyph, transform, glyph_transform, paint, mode);
    if (has_other_text) builder_.end_actual_text();
  }
  void text_adjustment(float amount) override { builder_.adjust(amount); }
  void text_placement(std::optional<geometry::Point> start) override { builder_.place(start); }

  void push_actual_text(const std::string& text) override {
    const bool is_outermost = actual_texts_++ == 0;
    if (!may_have_misplaced_texts_) return builder_.start_actual_text(text);
    if (!is_outermost) return;
    support::spend_memory(text.size());
    misplaced_texts_.start_actual_text(text);
    waiting_text_ = text;
  }
  void pop_actual_text() override {
    const bool is_outermost = --actual_texts_ == 0;
    if (!may_have_misplaced_texts_) return builder_.end_actual_text();
    if (!is_outermost) return;
    misplaced_texts_.end_actual_text();
    if (!std::exchange(waiting_text_, std::nullopt)) builder_.end_actual_text();
  }

  void push_marked_content(std::string_view /*tag*/, std::string_view properties) override {
    ++marked_content_;
    if (!support::contains(properties, "/MCID")) return;
    paragraph_ = marked_content_;
    misplaced_texts_.start_paragraph();
  }
  void pop_marked_content() override {
    if (marked_content_-- == paragraph_) misplaced_texts_.start_paragraph();
  }

  void note_ruling(const geometry::Rect& painted) override { rules_.add(painted); }

  bool draws_graphics() const override { return false; }

 private:
  // Starts what a glyph stands for if its /ActualText is that of others. Fails if the page is
  // right, or the font tells it anyway.
  [[gnu::noinline]] bool start_other_text(const font::Glyph& glyph) {
    const std::string spelt = glyph.as_unicode().value_or("");
    const std::string* text = misplaced_texts_.text_of({&glyph.font(), glyph.char_code()}, spelt);
    if (!text && waiting_text_) {
      builder_.start_actual_text(*std::exchange(waiting_text_, std::nullopt));
    }
    if (!text || *text == spelt) return false;
    builder_.start_actual_text(*text);
    return true;
  }

  SpanBuilder builder_;
  RuleCollector rules_;
  bool may_have_misplaced_texts_ = false;
  support::MisplacedTexts misplaced_texts_;
  std::optional<std::string> waiting_text_;  // until a glyph is known to have it
  size_t actual_texts_ = 0;                  // those around the current glyph
  size_t marked_content_ = 0;                // the same of any kind
  size_t paragraph_ = 0;                     // the last one's number among these
};

}  // namespace

PageContent collect_content(const pdf_syntax::Page& page, const InterpreterSettings& settings,
                            Detail detail) {
  const auto [width, height] = page.render_dimensions();
  const geometry::Rect shown{0, 0, width, height};
  BlankActualTexts blank_actual_texts;
  const auto read = [&] {
    Context context(initial_transform(page, false), shown, page.xref(), settings);
    TextExtractionDevice device(shown, detail, blank_actual_texts);
    interpret_page(page, context, device);
    return std::move(device).into_content();
  };
  PageContent content = read();
  if (blank_actual_texts.start_again()) {
    content = {};  // which frees its memory
    content = read();
  }
  return content;
}

}  // namespace pdf_engine::text
