/*
 * Shows a page's extracted text to Python as blocks and their spans. A block owns the engine's
 * text block through a shared pointer, and `spans` gives out pointers to its members that share
 * that ownership. The text getters copy values out, while the reprs quote the text and a block's
 * is cut short.
 */
#include "api/tavorine/classes/text.h"

#include <fmt/core.h>

#include "base/support/unicode.h"
#include "base/support/utf.h"

namespace tavorine {
namespace {

using pdf_engine::text::TextSpan;

std::string block_text(const PyTextBlock& self) { return self.block->text; }

std::vector<PyTextSpan> spans(const PyTextBlock& self) {
  std::vector<PyTextSpan> spans;
  // Points at the span but keeps the whole block alive, so a span stays valid after Python drops
  // its block.
  for (const TextSpan& span : self.block->spans) spans.push_back({{self.block, &span}});
  return spans;
}

std::string block_repr(const PyTextBlock& self) {
  std::string text = block_text(self);
  // Cuts by code points, not bytes, so no UTF-8 sequence is split. Text of up to 50 stays whole,
  // while 60 letters become 50 and three dots. Only the size of the cut text is kept, as `replace`
  // changes the string.
  if (const size_t shown = support::first_code_points(text, 50).size(); shown < text.size()) {
    text.replace(shown, std::string::npos, "...");
  }
  return fmt::format("TextBlock({})", support::debug_quoted(text));
}

// Makes a getter out of a pointer to a member. The plain `auto` return type gives a copy, so the
// result doesn't depend on the span's lifetime.
template <auto kField>
auto field(const PyTextSpan& self) {
  return *self.span.*kField;
}

// Serves the font name, bold, italic and color getters alike, with None whatever the span.
py::Object unavailable(const PyTextSpan&) { return py::Object::none(); }

std::string span_repr(const PyTextSpan& self) {
  const TextSpan& span = *self.span;
  return fmt::format("TextSpan({}, x={:.1f}, y={:.1f}, size={:.1f})",
                     support::debug_quoted(span.text), span.x, span.y, span.font_size);
}

}  // namespace

void PyTextBlock::describe(py::Class<PyTextBlock>& c) {
  c.name("TextBlock", "A block of text from a page (grouped by vertical proximity).");
  c.getter<block_text>(
      "text",
      "Concatenated text of all spans in this block, with blanks between those that stand apart.");
  c.getter<spans>("spans", "Individual text spans.");
  c.repr<block_repr>();
  c.str<block_text>();
}

void PyTextSpan::describe(py::Class<PyTextSpan>& c) {
  c.name("TextSpan", R"(A single text span at a specific position.

G1 font-metadata fields (``font_name``, ``is_bold``, ``is_italic``, ``color``)
are ``None`` until the text-extraction pipeline is upgraded to emit font
attributes (G1 milestone). Check for ``None`` before using.)");
  c.getter<field<&TextSpan::text>>("text", "The text content.");
  c.getter<field<&TextSpan::x>>("x", "Points from the left edge of the page as shown.");
  c.getter<field<&TextSpan::y>>("y", "Points from the bottom edge of the page as shown.");
  c.getter<field<&TextSpan::font_size>>("font_size", "Approximate font size.");
  c.getter<unavailable>(
      "font_name", "Font name (e.g. ``\"Helvetica\"``), or ``None`` if not yet available (G1).");
  c.getter<unavailable>("is_bold",
                        "``True`` if the span is bold, ``None`` if not yet available (G1).");
  c.getter<unavailable>("is_italic",
                        "``True`` if the span is italic, ``None`` if not yet available (G1).");
  c.getter<unavailable>("color",
                        "Foreground color as ``(r, g, b)`` floats in 0.0–1.0, or ``None`` if not "
                        "yet available (G1).");
  c.repr<span_repr>();
}

}  // namespace tavorine
