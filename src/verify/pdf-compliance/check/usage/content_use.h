// What one content stream does with its resources: the text it shows, and all that it paints.
#pragma once

#include <set>

#include "verify/pdf-compliance/check/colour/spaces.h"
#include "verify/pdf-compliance/check/font/code_reader.h"
#include "verify/pdf-compliance/check/resources.h"

namespace pdf_compliance::check {

class Content;

// The codes that a content stream shows with one font, in one manner.
struct Showing {
  Dict font;
  std::string_view font_name;    // its key in the resources
  bool is_visible = true;        // false in text rendering mode 3
  bool has_actual_text = false;  // known only where `needs_actual_text`
  bool is_page_content = false;
  std::vector<ShownCode> codes;  // ascending, each once
};

// Whether the level asks for ActualText on private-use characters.
inline bool needs_actual_text(PdfALevel level) {
  return level == PdfALevel::A2a || level == PdfALevel::A3a;
}

// As far as the checks need it. A form takes it over from the content that paints it.
struct GraphicsState {
  bool is_text_visible() const { return text_mode != 3; }

  const Entry<Dict>* font = nullptr;  // lives as long as the context, as does `overprint`
  int text_mode = 0;
  bool has_actual_text = false;
  // Whether the colour is in an ICCBased space of four components.
  bool fills_cmyk = false;
  bool strokes_cmyk = false;
  // op, OP, and whether OPM is 1.
  bool overprints_fills = false;
  bool overprints_strokes = false;
  bool keeps_zero_inks = false;
  // If it is, and something overprints: the dictionary that had the last word on it.
  const Entry<Dict>* overprint = nullptr;

  friend auto operator<=>(const GraphicsState&, const GraphicsState&) = default;
};

struct UseInput {
  const Dict& resources;
  GraphicsState state;
  Identity owner;  // the page's dictionary or the stream
  bool is_page_content;
};

// What a content stream is to its painter.
enum class PaintKind : uint8_t { Page, Form, Pattern, SoftMask, Appearance, Glyph };

// The pointers live as long as the context. A resource comes once for each name that it is used by.
struct ContentUse {
  // A form, pattern or soft mask, with the state that it starts in. A form without a font goes on
  // with that of the caller.
  struct Call {
    PaintKind kind;
    const Entry<Stream>* stream;
    GraphicsState state;
  };

  std::vector<Showing> showings;
  // By kind, then by name; each once for each state.
  std::vector<Call> calls;
  std::vector<const Entry<Stream>*> xobjects;
  std::vector<const Entry<Stream>*> images;  // among them
  std::vector<const Entry<Dict>*> states;
  // Those that fill a shape themselves, and patterns that are made of one.
  std::vector<const Entry<Dict>*> shadings;
  std::vector<const Entry<Dict>*> shading_patterns;
  // The device spaces behind the resource names that it selects.
  DeviceSet device_spaces = 0;
  // The names of the graphics states by which it overprints ICCBased CMYK with an OPM of 1.
  std::set<std::string_view> overprints;
  // Its fonts, XObjects, graphics states, patterns and shadings, and the profiles of its colours.
  std::vector<Identity> resources;
  // Whether text is shown before any font is chosen.
  bool needs_outer_font = false;
};

ContentUse scan_use(Context& ctx, const Content& content, const UseInput& input);

}  // namespace pdf_compliance::check
