// The text that one content stream shows.
#pragma once

#include "verify/pdf-compliance/check/font/code_reader.h"

namespace pdf_compliance::check {

class Content;

// The codes that a content stream shows with one font, in one manner.
struct Showing {
  Dict font;
  bool is_visible = true;        // false in text rendering mode 3
  bool has_actual_text = false;  // known only where `needs_actual_text`
  bool is_page_content = false;
  std::vector<ShownCode> codes;  // ascending, each once
};

// Whether the level asks for ActualText on private-use characters.
inline bool needs_actual_text(PdfALevel level) {
  return level == PdfALevel::A2a || level == PdfALevel::A3a;
}

// What a form takes over from the content that paints it.
struct TextState {
  const Dict* font = nullptr;  // lives as long as the context
  bool is_visible = true;
  bool has_actual_text = false;

  friend auto operator<=>(const TextState&, const TextState&) = default;
};

struct ScanInput {
  const Dict& resources;
  TextState state;
  Identity owner;  // the page's dictionary or the stream
  bool is_page_content;
};

struct TextScan {
  std::vector<Showing> showings;
  // Each once. A state without a font goes on with that of the caller.
  std::vector<std::pair<const Stream*, TextState>> painted_forms;
  // Whether text is shown before any font is chosen.
  bool needs_outer_font = false;
};

TextScan scan_text(Context& ctx, const Content& content, const ScanInput& input);

}  // namespace pdf_compliance::check
