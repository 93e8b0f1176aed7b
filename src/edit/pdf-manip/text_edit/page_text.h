// What a page says, as characters that know their glyphs. Searching it is in page_search.h, and
// describing what a search found in match.h.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "edit/pdf-manip/scan/reading.h"
#include "edit/pdf-manip/text_edit/token.h"
#include "edit/pdf-manip/text_edit/typefaces.h"

namespace pdf_manip::text_edit {

// Characters of one of a page's texts. It neither starts nor ends with a gap.
struct TextRange {
  friend auto operator<=>(const TextRange&, const TextRange&) = default;

  uint32_t start = 0;
  uint32_t end = 0;  // exclusive
  text_run::TextSource source = text_run::TextSource::Glyphs;
  // Whether it was found in the order in which right-to-left letters, and numbers among them, stand
  // from left to right, so that a replacement must have that order too.
  bool is_visual = false;
  // Whether its font calls "(" what closes it. Only for one that a search has just found.
  bool has_turned_brackets = false;
};

// What a search finds and an edit changes: the parts of a page's text that are each drawn in one
// go, in the order in which they are read. There is at least one.
struct Occurrence {
  friend auto operator<=>(const Occurrence&, const Occurrence&) = default;

  std::vector<TextRange> parts;
};

// What a glyph says, as characters of a text.
struct Place {
  uint32_t start = 0;
  uint32_t end = 0;  // exclusive
};

struct GlyphRange {
  uint32_t first = 0;
  uint32_t last = 0;  // included
};

// Stand in a page's text for the end of a line and for a text_run::Separation::Seam. They are no
// characters, so that no search text can hold them.
inline constexpr char32_t kLineEnd = 0x110000;
inline constexpr char32_t kSeam = 0x110001;

// The scan of a page as text, with a space for each gap. If it has any /ActualText, there is a
// second text in which that stands for its glyphs.
class PageText {
 public:
  struct Text {
    std::u32string characters;
    // The same where right-to-left letters stand as they are seen, if a glyph has several of them.
    std::u32string seen;
    // By glyph, in `characters`. Glyphs that have one text or make one letter share theirs.
    std::vector<Place> places;
    bool has_right_to_left_letters = false;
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

  // Nothing unless a search could have found what the token names.
  std::optional<Occurrence> locate(const token::MatchToken& token) const;

  // As it is read.
  std::string text_of(TextRange range) const;
  // The right-to-left letter that comes before the range, which stands from left to right, as its
  // line is read. The order of numbers depends on it. Empty if there is none.
  std::string letter_before(TextRange range) const;
  // Whether what else stands in its line has more right-to-left letters than others or, where it
  // has as many, the page.
  bool is_line_from_right(TextRange range) const;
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

  // Whether right-to-left letters that follow each other in a word go ahead along the line, and
  // whether such words do. Nothing if there is no telling.
  struct Course {
    std::optional<bool> letters_go_ahead;
    std::optional<bool> words_go_ahead;
  };
  Course course_of(TextRange range) const;
  // Whether right-to-left words in one line were drawn from one side, and the letters of each from
  // the other, as some producers do. The text then has them backwards.
  bool has_turned_words(TextRange range) const;

 private:
  Text read(text_run::TextSource source) const;

  text_run::Scan scan_;
  mutable std::optional<Typefaces> typefaces_;
  uint32_t number_;
  DocumentRevision revision_;
  Text spelt_;  // by the glyphs
  Text told_;   // by /ActualText
};

// Puts the words in order where `has_turned_words`.
std::string with_last_word_first(std::string_view text);

}  // namespace pdf_manip::text_edit
