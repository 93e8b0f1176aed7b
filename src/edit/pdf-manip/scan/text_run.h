// A coarser view of a scan, by operation.
#pragma once

#include <string>
#include <vector>

#include "edit/pdf-manip/content_editor.h"
#include "edit/pdf-manip/fonts/font_map.h"

namespace pdf_manip::text_run {

struct TextRun {
  std::string text;
  size_t op_start = 0;
  size_t op_end = 0;  // exclusive
  // Where the operation starts and how far it moves the pen, in page space.
  double x = 0;
  double y = 0;
  double width = 0;
};

// One for each showing operation of the content itself, without those of the forms it draws.
Result<std::vector<TextRun>> extract_text_runs(const content_editor::ContentEditor& content,
                                               const FontMap& fonts);

}  // namespace pdf_manip::text_run
