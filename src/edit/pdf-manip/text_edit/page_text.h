#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/support/functional.h"
#include "edit/pdf-manip/scan/scan.h"
#include "edit/pdf-manip/text_edit/match.h"

namespace pdf_manip::text_edit {

// Characters of a page's text. It neither starts nor ends with a gap.
struct TextRange {
  friend auto operator<=>(const TextRange&, const TextRange&) = default;

  uint32_t start = 0;
  uint32_t end = 0;  // exclusive
  // Whether its right-to-left letters were found in the order in which they stand from left to
  // right, so that a replacement must have that order too.
  bool is_visual = false;
};

struct GlyphRange {
  uint32_t first = 0;
  uint32_t last = 0;  // included
};

// The box of text that starts at the origin of `matrix` and advances by `length`.
geometry::Rect text_box(const text_run::TextState& state, const geometry::Affine& matrix,
                        double length);

// The scan of a page as text to be searched: its glyphs' characters, with a space for each gap.
class PageText {
 public:
  PageText(text_run::Scan scan, uint32_t number, const DocumentRevision& revision);

  const text_run::Scan& scan() const { return scan_; }
  uint32_t number() const { return number_; }
  ObjectId id() const { return scan_.containers.front().id; }

  // Visits the occurrences in order, until `visit` returns false. Any white space, gap or line end
  // will do for white space in `text`.
  void find(std::string_view text, bool ignore_case,
            support::FunctionRef<bool(TextRange)> visit) const;
  // Nothing unless a search could have found what the token names.
  std::optional<TextRange> locate(const token::MatchToken& token) const;

  GlyphRange glyphs_of(TextRange range) const;
  TextMatch describe(TextRange range) const;
  // Whether some of the range lies in marked content with /MCID.
  bool is_tagged(TextRange range) const;

 private:
  std::string text_of(TextRange range) const;
  std::span<const text_run::Show> shows_of(GlyphRange glyphs) const;
  std::vector<MatchSpan> spans_of(TextRange range) const;
  std::optional<std::string> actual_text_of(GlyphRange glyphs) const;

  text_run::Scan scan_;
  uint32_t number_;
  DocumentRevision revision_;
  std::u32string text_;
  std::vector<TextRange> places_;  // in `text_`, by glyph
};

}  // namespace pdf_manip::text_edit
