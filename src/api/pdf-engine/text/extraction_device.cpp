#include "api/pdf-engine/text/extraction_device.h"

#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "api/pdf-engine/text/span_builder.h"
#include "base/support/misplaced_texts.h"
#include "draw/pdf-interpret/context.h"
#include "draw/pdf-interpret/device.h"
#include "draw/pdf-interpret/interpret/page.h"
#include "model/pdf-syntax/page/page.h"

namespace pdf_engine::text {
namespace {

using geometry::Affine;
using namespace pdf_interpret;

// Hands the glyphs on the page to a SpanBuilder, and the rules to a RuleCollector.
class TextExtractionDevice : public NullDevice {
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
  void text_placement(std::optional<geometry::Point> start) override { builder_.place(start); }
  void push_actual_text(const std::string& text) override {
    has_misplaced_texts_ |= has_reversed_letters_ && support::MisplacedTexts::may_start_with(text);
    builder_.start_actual_text(text);
  }
  void pop_actual_text() override { builder_.end_actual_text(); }
  void push_marked_content(std::string_view tag, std::string_view /*properties*/) override {
    has_reversed_letters_ |= tag == "ReversedChars";
  }

  void note_ruling(const geometry::Rect& painted) override { rules_.add(painted); }

  bool draws_graphics() const override { return false; }

  // Whether the page may have any, and is to be read by the device below.
  bool has_misplaced_texts() const { return has_misplaced_texts_; }

 private:
  SpanBuilder builder_;
  RuleCollector rules_;
  bool has_reversed_letters_ = false;
  bool has_misplaced_texts_ = false;
};

// Reads such a page. It hands over an /ActualText only once a glyph is known to have it.
class MisplacedTextDevice final : public TextExtractionDevice {
 public:
  using TextExtractionDevice::TextExtractionDevice;

  void draw_glyph(const font::Glyph& glyph, const Affine& transform, const Affine& glyph_transform,
                  const Paint& paint, const GlyphDrawMode& mode) override {
    const auto draw = [&] {
      TextExtractionDevice::draw_glyph(glyph, transform, glyph_transform, paint, mode);
    };
    const std::string spelt = glyph.as_unicode().value_or("");
    const std::string* text = texts_.text_of({&glyph.font(), glyph.char_code()}, spelt);
    if (!text && waiting_text_) {
      TextExtractionDevice::push_actual_text(*std::exchange(waiting_text_, std::nullopt));
    }
    if (!text || *text == spelt) return draw();
    TextExtractionDevice::push_actual_text(*text);
    draw();
    TextExtractionDevice::pop_actual_text();
  }
  void push_actual_text(const std::string& text) override {
    if (actual_texts_++ > 0) return;
    texts_.start_actual_text(text);
    waiting_text_ = text;
  }
  void pop_actual_text() override {
    if (--actual_texts_ > 0) return;
    texts_.end_actual_text();
    if (!std::exchange(waiting_text_, std::nullopt)) TextExtractionDevice::pop_actual_text();
  }

  void push_marked_content(std::string_view /*tag*/, std::string_view properties) override {
    ++marked_content_;
    if (properties.find("/MCID") == std::string_view::npos) return;
    paragraph_ = marked_content_;
    texts_.start_paragraph();
  }
  void pop_marked_content() override {
    if (marked_content_-- == paragraph_) texts_.start_paragraph();
  }

 private:
  support::MisplacedTexts texts_;
  std::optional<std::string> waiting_text_;
  size_t actual_texts_ = 0;    // those around the current glyph
  size_t marked_content_ = 0;  // the same of any kind
  size_t paragraph_ = 0;       // the last one's number among these
};

struct Reading {
  PageContent content;
  bool has_misplaced_texts = false;
};

template <typename TextDevice>
Reading read_page(const pdf_syntax::Page& page, const InterpreterSettings& settings,
                  Detail detail) {
  const auto [width, height] = page.render_dimensions();
  const geometry::Rect shown{0, 0, width, height};
  BlankActualTexts blank_actual_texts;
  const auto read = [&]() -> Reading {
    Context context(initial_transform(page, false), shown, page.xref(), settings);
    TextDevice device(shown, detail, blank_actual_texts);
    interpret_page(page, context, device);
    return {std::move(device).into_content(), device.has_misplaced_texts()};
  };
  Reading reading = read();
  if (blank_actual_texts.start_again()) {
    reading = {};  // which frees its memory
    reading = read();
  }
  return reading;
}

}  // namespace

PageContent collect_content(const pdf_syntax::Page& page, const InterpreterSettings& settings,
                            Detail detail) {
  Reading reading = read_page<TextExtractionDevice>(page, settings, detail);
  if (reading.has_misplaced_texts) {
    reading = {};
    reading = read_page<MisplacedTextDevice>(page, settings, detail);
  }
  return std::move(reading.content);
}

}  // namespace pdf_engine::text
