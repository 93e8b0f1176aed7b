// Letter-spaced lines for which no character spacing (Tc) is set. Only a whole line tells which of
// its gaps part words.
//
// Edits and redactions have the same rule in pdf-manip/scan/spaced_lines.h.
#pragma once

#include <string>
#include <vector>

#include "api/pdf-engine/text/gaps.h"
#include "api/pdf-engine/text/span.h"
#include "base/support/line_spacing.h"

namespace pdf_engine::text {

// The line that is being drawn, which can have several spans.
class SpacedLine {
 public:
  using Gap = support::LineSpacing::Gap;

  explicit SpacedLine(Detail detail) : detail_(detail) {}

  // Takes the gaps of the line.
  support::LineSpacing& spacing() { return spacing_; }
  // Notes the blank at the end of the last span, which stands for a gap that may be letter spacing,
  // and whether Tc has set a spacing there. `support::is_letter_spacing` tells that, unless an edit
  // has set it to match the letters around.
  void add_blank(Gap gap, const std::vector<TextSpan>& spans, bool is_set) {
    constexpr size_t kMostBlanks = 10'000;
    if (blanks_.size() == kMostBlanks) return;
    blanks_.push_back({gap, spans.size() - 1, spans.back().text.size() - 1});
    is_set_ = is_set_ && is_set;
  }
  // Notes that the next span follows the last one after such a gap.
  void add_end_of_span(Gap gap, const std::vector<TextSpan>& spans, bool is_set) {
    ends_.push_back({gap, spans.size() - 1});
    is_set_ = is_set_ && is_set;
  }
  // Takes out the blanks that part no words, or makes them seams for a search, and has the spans of
  // one word meet. The next span starts another line.
  void end(std::vector<TextSpan>& spans, Gaps& gaps) {
    if (!is_set_ && spacing_.may_be_spaced()) join_letters(spans, gaps);
    spacing_.clear();
    blanks_.clear();
    ends_.clear();
    is_set_ = true;
    first_span_ = spans.size();
  }

 private:
  struct Blank {
    Gap gap;
    size_t span;
    size_t place;  // in its text
  };
  struct EndOfSpan {
    Gap gap;
    size_t span;
  };

  void join_letters(std::vector<TextSpan>& spans, Gaps& gaps) const;
  static bool is_there(const Blank& blank, const std::vector<TextSpan>& spans);
  // Without the blanks that stand for gaps.
  std::string drawn_text(const std::vector<TextSpan>& spans) const;

  const Detail detail_;
  support::LineSpacing spacing_;
  std::vector<Blank> blanks_;
  std::vector<EndOfSpan> ends_;
  bool is_set_ = true;  // whether Tc has set a spacing for all of these gaps, if there are any
  size_t first_span_ = 0;
};

}  // namespace pdf_engine::text
