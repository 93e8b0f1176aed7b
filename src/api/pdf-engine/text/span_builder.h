// Joining the glyphs of a page into spans, with a space wherever the pen jumps between words.
//
// Edits and redactions read the same glyphs in pdf-manip/scan/reading.h. A new rule for accents or
// for covered blanks belongs in both, or they no longer find what was extracted.
#pragma once

#include <cmath>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "api/pdf-engine/text/blank_actual_texts.h"
#include "api/pdf-engine/text/gaps.h"
#include "api/pdf-engine/text/ideographs.h"
#include "api/pdf-engine/text/marks.h"
#include "api/pdf-engine/text/placement.h"
#include "api/pdf-engine/text/spaced_line.h"
#include "api/pdf-engine/text/spaced_number.h"
#include "api/pdf-engine/text/span.h"
#include "base/support/work.h"
#include "draw/pdf-interpret/draw_mode.h"
#include "draw/pdf-interpret/font/font.h"
#include "draw/pdf-interpret/paint.h"

namespace pdf_engine::text {

class SpanBuilder {
 public:
  // Glyphs outside the page are left out.
  SpanBuilder(const geometry::Rect& page, Detail detail, BlankActualTexts& blank_actual_texts)
      : page_(page), detail_(detail), blank_actual_texts_(blank_actual_texts) {}

  // Takes the next glyph, with the arguments of `Device::draw_glyph`.
  void add(const pdf_interpret::font::Glyph& glyph, const geometry::Affine& transform,
           const geometry::Affine& glyph_transform, const pdf_interpret::Paint& paint,
           const pdf_interpret::GlyphDrawMode& mode);
  // A number of a TJ array, which moves the pen back if it is positive.
  void adjust(float amount) { pending_adjustment_ += amount; }
  // BT, or Tm, which starts what follows there.
  void place(std::optional<geometry::Point> start);
  // What the glyphs up to the matching end stand for. Of nested texts the outermost counts.
  void start_actual_text(const std::string& text);
  void end_actual_text();

  // In drawing order.
  std::vector<TextSpan> finish() &&;

 private:
  using Color = pdf_interpret::Color;

  // How a text is drawn. Borrows all of it.
  struct Style {
    const std::shared_ptr<const pdf_interpret::font::Font>& font;
    const pdf_interpret::Paint& paint;
    RenderMode mode;
    const geometry::Affine& to_page;
  };

  // By its code, or the character of a point, and where it is drawn, which need not be where it
  // counts.
  struct DrawnGlyph {
    uint32_t code = 0;
    geometry::Point pen{NAN, NAN};

    // Whether it is filled and then stroked, or drawn again a little beside itself to look bold.
    bool is_copy_of(const DrawnGlyph& last, double size) const {
      return code == last.code && (pen - last.pen).length() < 0.1 * size;
    }
  };

  // These are asked of nearly every glyph.
  [[gnu::always_inline]] inline bool is_outside(const Placement& placed) const;
  [[gnu::always_inline]] inline bool follows_last(const Placement& placed,
                                                  double widest_gap = 0.5) const;
  // Both note the new value, and say whether it looks like the old one.
  [[gnu::always_inline]] inline bool keeps_font(
      const std::shared_ptr<const pdf_interpret::font::Font>& font);
  [[gnu::always_inline]] inline bool keeps_color(const pdf_interpret::Paint& paint);
  // Fails if the text does not go on in the last span.
  [[gnu::always_inline]] inline bool extend_span(std::string_view text, const Placement& placed);

  // Not inline, so that nearly all glyphs pay for the comparison alone.
  [[gnu::noinline]] bool looks_like_last(const Color* color);
  [[gnu::noinline]] std::optional<std::string> take_actual_text(
      const pdf_interpret::font::Glyph& glyph, const geometry::Affine& to_page,
      const pdf_interpret::Paint& paint, const pdf_interpret::GlyphDrawMode& mode,
      Placement& placed);
  void widen_last(const pdf_interpret::font::Glyph& filler, const Placement& placed);
  // Adds what a glyph stands for.
  void add_text(std::string& text, Placement& placed, const Style& style);
  bool jumps_over_letters(double visible_gap, std::string_view text, const Placement& placed) const;
  bool follows_index_and_exponent(const Placement& placed) const;
  bool part_words(double visible_gap, std::string_view text, const Placement& placed);
  void note_drawn_blank(std::string_view text, const Placement& placed);
  void end_tight_word(std::string_view text, const Placement& placed);
  bool runs_over_text(const Placement& placed) const;
  void note_seam(std::string_view text, const Placement& placed);

  // These are in covered_blanks.cpp.
  bool is_idle_blank(const Placement& blank);
  void drop_idle_blank(std::string_view text, const Placement& next);
  bool covers_last(std::string_view text, const Placement& next) const;

  // These are in spaced_line.cpp.
  SpacedLine::Gap note_gap(std::string_view text, const Placement& next);
  void continue_line(std::string_view text, const Placement& next, bool follows_last);

  // These are in marks.cpp. The first fails if both make no letter.
  bool join_accent(std::string_view text, const Placement& placed);
  bool lies_over_last(const Placement& placed) const;
  // To the next glyph, unless that is to wait with them.
  [[gnu::noinline]] void offer_dots(const pdf_interpret::font::Glyph& glyph, std::string& text,
                                    const Placement& placed);
  // Adds the text of those that lie over the letter, if there is one, to its own, and the others by
  // themselves.
  void end_dots(std::string* letter = nullptr, const Placement& placed = {});
  void add_points(const std::string& points, const pdf_interpret::font::Glyph& glyph,
                  const Placement& placed);
  void note_direction(std::string_view text, const Placement& placed);

  bool leaves_no_trace(const Placement& without_text) const;

  void start_span(std::string_view text, const Placement& placed);
  void start_appearance(const Style& style);

  const geometry::Rect page_;
  const Detail detail_;
  BlankActualTexts& blank_actual_texts_;
  support::WorkTally work_;
  std::vector<TextSpan> spans_;
  std::shared_ptr<SpanAppearance> appearance_;  // of the last span
  Gaps gaps_;
  std::optional<Gaps::Edge> blank_start_;  // if the last span ends with blanks that are drawn
  Ideographs ideographs_;
  SpacedNumber number_{detail_};
  SpacedLine line_{detail_};
  std::optional<geometry::Point> text_start_;  // where the last Tm was
  Signs signs_;
  std::string points_;              // those that wait for their letter
  bool begins_with_blank_ = false;  // whether the last span does, and has no letter yet
  bool is_drawn_late_ = false;      // whether the last span is to the left of others, or above them
  bool has_misnamed_points_ = false;
  bool is_drawn_from_right_ = false;
  // Where the letter before starts that may be from the right, if nothing else follows it.
  std::optional<geometry::Point> last_letter_;
  bool has_signs_apart_ = false;     // whether a span has a kDrawnApart (support/syllables.h)
  bool is_placed_ = false;           // whether a BT or Tm placed the pen anew since the last glyph
  float pending_adjustment_ = 0;     // the TJ numbers since the last glyph
  std::string actual_text_;          // what is left of the outermost
  bool has_no_actual_text_ = false;  // whether that was empty from its start
  bool is_from_right_ = false;       // whether the outermost has such letters
  size_t actual_texts_ = 0;          // those around the current glyph
  // The first glyph there, while the letter that takes the text is yet to come.
  std::optional<EarlyMark> early_mark_;
  std::vector<Dots> dots_;  // those that wait for their letter

  double spacing_ = 0;  // of the current glyph

  // Of the last glyph.
  std::shared_ptr<const pdf_interpret::font::Font> font_;
  std::optional<Color> color_;
  std::optional<pdf_interpret::Rgba8> rgba_;
  bool is_apart_ = false;  // from what is before it in its span, or the first one there
  Placement last_;
  DrawnGlyph last_drawn_;
  DrawnGlyph last_drawn_point_;  // which can be drawn between a letter and its copy
  double last_spacing_ = 0;
  // Where a blank belongs before it, unless it is a letter of a spaced-out word.
  std::optional<size_t> withheld_blank_;
  // Of the letter that it is drawn over, if it is a blank.
  std::optional<geometry::Point> end_below_blank_;
};

}  // namespace pdf_engine::text
