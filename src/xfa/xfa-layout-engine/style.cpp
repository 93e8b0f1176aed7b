/*
 * Splits a node's text into styled runs and supplies a shared style that sets nothing. The spans
 * must spell out the text in order and in full, otherwise the whole text becomes one plain run.
 */
#include "xfa/xfa-layout-engine/style.h"

namespace xfa_layout_engine::form {
namespace {

text::TextRun styled(text::TextRun run, const RichTextSpan& span) {
  if (span.font_family) run.font.use_typeface(*span.font_family);
  run.font.font_size = span.font_size.value_or(run.font.font_size);
  if (span.font_weight) run.font.bold = span.font_weight == "bold";
  if (span.font_style) run.font.italic = span.font_style == "italic";
  run.font.h_align = span.text_align.value_or(run.font.h_align);
  run.margin_left = span.margin_left;
  run.color = span.color.value_or(run.color);
  run.underline = span.underline;
  run.line_through = span.line_through;
  return run;
}

}  // namespace

std::vector<text::TextRun> styled_runs(std::string_view text, text::TextRun plain,
                                       const RichTextSpans& spans) {
  std::vector<text::TextRun> runs;
  std::string_view rest = text;
  for (const RichTextSpan& span : spans) {
    if (!rest.starts_with(span.text)) break;
    runs.push_back(styled(plain, span));
    // Points into `text` and not into the span, so the caller's text must outlive the runs.
    runs.back().text = rest.substr(0, span.text.size());
    rest.remove_prefix(span.text.size());
  }
  // Spans "ab" for a text "abc" leave "c" over, so their runs are discarded. An empty text without
  // spans still gets one run.
  if (rest.empty() && !runs.empty()) return runs;
  plain.text = text;
  return {plain};
}

SharedStyle default_style() {
  static const FormNodeStyle kPlain;
  return {SharedStyle(), &kPlain};  // owns nothing, so copies count no references
}

}  // namespace xfa_layout_engine::form
