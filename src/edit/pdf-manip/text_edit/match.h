// Text that a search found. Boxes are in unrotated page space; they span the advances of the
// glyphs, and reach from 0.2 em below the baseline to 0.8 em above it.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/geometry/affine.h"
#include "edit/pdf-manip/text_edit/token.h"
#include "model/morsane/object_id.h"

namespace pdf_manip::text_edit {

class PageText;
struct GlyphRange;
struct Occurrence;
struct TextRange;

struct Diagnostic {
  std::string code;
  std::string message;
};

// The content stream that shows a match.
struct TextContainer {
  enum Kind : uint8_t { Page, FormXObject };

  Kind kind = Page;
  tavorine_morsane::ObjectId object;  // the page, or the form's stream
};

// The part of a match that one operation shows.
struct MatchSpan {
  size_t op_index = 0;
  std::string text;
  geometry::Rect bbox;
};

struct TextStyle {
  std::string font_name;  // in the resources
  double font_size = 0;
  std::vector<double> fill_color;
  double char_spacing = 0;
  double word_spacing = 0;
  double horiz_scaling = 100;
  double text_rise = 0;
};

// Why text cannot be replaced.
enum class Unsupported : uint8_t {
  FormXObject,
  MixedStyle,
  ActualText,
  PartialGlyph,
  LineBreak,
  WideGap,
  VerticalText
};

// Its code, such as "form_xobject", and a sentence about it.
Diagnostic describe(Unsupported reason);

struct TextMatch {
  // Whether it can be replaced, or at least one of its words.
  bool editable() const { return !unsupported; }

  MatchId id;
  std::string text;
  uint32_t page = 0;  // from 1
  geometry::Rect bbox;
  std::vector<MatchSpan> spans;
  // These three are those of the first glyph.
  TextStyle style;
  geometry::Affine transform;  // the text matrix times the CTM
  bool is_vertical = false;
  TextContainer container;
  std::optional<std::string> actual_text;
  std::optional<Unsupported> unsupported;
  std::vector<Diagnostic> warnings;
};

TextMatch describe(const PageText& page, const Occurrence& found);

// What keeps a new text from taking the place of the range as a whole. A deletion needs no style.
std::optional<Unsupported> obstacle_to_replacing(const PageText& page, TextRange range,
                                                 bool is_deletion = false);

// Whether the operations that show them look alike. Only text whose letters do not join may have
// several fonts of one typeface.
bool has_one_style(const PageText& page, GlyphRange glyphs, bool may_mix_fonts);

// Whether some gap is wider than one between words, as between a label and its number in another
// column, which a replacement would move.
bool has_wide_gap(const text_run::Scan& scan, GlyphRange glyphs);

// The box of text that starts at the origin of `matrix` and advances by `length`.
geometry::Rect text_box(const text_run::TextState& state, const geometry::Affine& matrix,
                        double length);

}  // namespace pdf_manip::text_edit
