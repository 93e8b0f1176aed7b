// What a page says, as characters that know their glyphs. Searching it is in page_search.h, and
// describing what a search found in match.h.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "edit/pdf-manip/scan/reading.h"
#include "edit/pdf-manip/text_edit/line_readings.h"
#include "edit/pdf-manip/text_edit/token.h"
#include "edit/pdf-manip/text_edit/typefaces.h"

namespace pdf_manip::text_edit {

// Characters of one of a page's texts. It neither starts nor ends with a gap.
struct TextRange {
  friend auto operator<=>(const TextRange&, const TextRange&) = default;

  uint32_t start = 0;
  uint32_t end = 0;  // exclusive
  text_run::TextSource source = text_run::TextSource::Glyphs;
  // Whether it is read in another order than it is drawn, as right-to-left letters are that stand
  // there from left to right, so that a replacement must have that order too.
  bool is_visual = false;
};

// What a search finds and an edit changes: the parts of a page's text that are each drawn in one
// go, in the order in which they are read. There is at least one.
struct Occurrence {
  friend auto operator<=>(const Occurrence&, const Occurrence&) = default;

  std::vector<TextRange> parts;
  // Where a search found it, if the text has readings.
  uint32_t start = 0;
  uint32_t end = 0;  // exclusive
  uint8_t reading = 0;
};

struct GlyphRange {
  uint32_t first = 0;
  uint32_t last = 0;  // included
};

// The scan of a page as text, with a space for each gap. If it has any /ActualText, there is a
// second text in which that stands for its glyphs.
class PageText {
 public:
  struct Text {
    std::u32string characters;
    // By glyph, in `characters`. Glyphs that have one text or make one letter share theirs.
    std::vector<Place> places;
    bool has_right_to_left_letters = false;
    // In which a search looks for a term if there are such letters.
    LineReadings lines;
    // How many more of its letters are such than not.
    std::ptrdiff_t right_to_left_surplus = 0;
  };

  PageText(text_run::Scan scan, uint32_t number, const DocumentRevision& revision);

  const text_run::Scan& scan() const { return scan_; }
  // Collected on first use.
  const Typefaces& typefaces() const;
  uint32_t number() const { return number_; }
  const DocumentRevision& revision() const { return revision_; }
  ObjectId id() const { return scan_.containers.front().id; }
  // That by /ActualText is empty if there is none.
  const Text& text(text_run::TextSource source) const {
    return source == text_run::TextSource::Glyphs ? spelt_ : told_;
  }

  // The right-to-left letter that comes before the range, which stands from left to right, as its
  // line is read. The order of numbers depends on it. Empty if there is none.
  std::string letter_before(TextRange range) const;
  // Whether what else stands in the line of a match has more right-to-left letters than others or,
  // where it has as many, the page.
  bool is_line_from_right(std::span<const TextRange> parts) const;
  bool is_line_from_right(TextRange range) const { return is_line_from_right({&range, 1}); }
  // The letter before the range and the one after it, also in the lines around, if both are
  // right-to-left ones, as most of the page, with no number between in the same line. Empty
  // otherwise.
  std::string letters_around(TextRange range) const;
  GlyphRange glyphs_of(TextRange range) const;
  // The one that has the character of the text.
  const text_run::Glyph& glyph_of(uint32_t character, text_run::TextSource source) const {
    return scan_.glyphs[glyphs_of({character, character + 1, source}).first];
  }
  std::span<const text_run::Show> shows_of(GlyphRange glyphs) const;
  // Whether some of the range lies in marked content with /MCID.
  bool is_tagged(TextRange range) const;

  // How far the middle of one glyph stands ahead of another's along the line, in em. Nothing if it
  // starts on the other side, as the last letter of an Urdu word can reach back under the whole.
  double step(const text_run::Glyph& from, const text_run::Glyph& to) const;

 private:
  Text read(text_run::TextSource source) const;

  text_run::Scan scan_;
  mutable std::optional<Typefaces> typefaces_;
  uint32_t number_;
  DocumentRevision revision_;
  Text spelt_;  // by the glyphs
  Text told_;   // by /ActualText
};

}  // namespace pdf_manip::text_edit
