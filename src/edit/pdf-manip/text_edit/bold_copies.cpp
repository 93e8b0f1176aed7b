/*
 * Tells which edits would leave a copy of their old text on the page. For each text source it
 * finds the characters that no edit takes, marks their first copies, and flags the edits that
 * touch a marked one. All edits of the page must come together, as one may take another's copy.
 */
#include "edit/pdf-manip/text_edit/bold_copies.h"

#include <algorithm>

namespace pdf_manip::text_edit {

std::vector<bool> leave_copies(const PageText& page, std::span<const Edit> edits) {
  std::vector<bool> found(edits.size());
  for (const auto source : {text_run::TextSource::Glyphs, text_run::TextSource::ActualText}) {
    const std::vector<uint32_t>& first_copies = page.text(source).lines.first_copies;
    if (first_copies.empty()) continue;
    const auto for_each_character = [&](const Edit& edit, auto visit) {
      for (const TextRange part : edit.old_text.parts) {
        if (part.source != source) continue;
        for (uint32_t i = part.start; i < part.end; ++i) visit(i);
      }
    };
    std::vector<bool> stays(first_copies.size(), true);
    for (const Edit& edit : edits) {
      for_each_character(edit, [&](uint32_t i) { stays[i] = false; });
    }
    std::vector<bool> leaves_copy(first_copies.size());
    for (uint32_t i = 0; i < first_copies.size(); ++i) {
      // If 2 is the first copy of both 2 and 7, an edit of either alone is flagged.
      if (stays[i]) leaves_copy[first_copies[i]] = true;
    }
    for (size_t k = 0; k < edits.size(); ++k) {
      for_each_character(edits[k], [&](uint32_t i) {
        if (leaves_copy[first_copies[i]]) found[k] = true;
      });
    }
  }
  return found;
}

}  // namespace pdf_manip::text_edit
