/*
 * Flattens the showing operations of a content into runs of text, each with its operation, its
 * start and its length in page space.
 */
#include "edit/pdf-manip/scan/text_run.h"

#include "edit/pdf-manip/scan/scanner.h"

namespace pdf_manip::text_run {

Result<std::vector<TextRun>> extract_text_runs(const content_editor::ContentEditor& content,
                                               const FontMap& fonts) {
  Scanner scanner(fonts.cache(), Scanner::UnreadableForms::Skip);
  TRY_ASSIGN(const Scan scan, scanner.scan_content({}, content, fonts));

  std::vector<TextRun> runs;
  for (const Show& show : scan.shows) {
    // An op_index counts the operations of its own container, so one from a form would name the
    // wrong operation here.
    if (show.container != 0) continue;
    // The advance runs along the y axis of a vertical font's matrix. An advance of -20 at a scale
    // of 1.5 gives a width of 30.
    const double scale =
        show.state.font->is_vertical() ? show.matrix.y_scale() : show.matrix.x_scale();
    TextRun& run = runs.emplace_back(TextRun{.op_start = show.op_index,
                                             .op_end = show.op_index + size_t{1},
                                             .x = show.matrix.e,
                                             .y = show.matrix.f,
                                             .width = std::abs(show.advance) * scale});
    for (const Glyph& glyph : scan.glyphs_of(show)) run.text += glyph.code->text;
  }
  return runs;
}

}  // namespace pdf_manip::text_run
