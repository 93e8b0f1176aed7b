/*
 * Holds back the blank between a digit and a sign until later glyphs tell whether the number goes
 * on; end() then adds it or leaves it out.
 */
#include "api/pdf-engine/text/spaced_number.h"

#include <utility>

#include "base/support/unicode.h"
#include "base/support/utf.h"

namespace pdf_engine::text {

bool SpacedNumber::start(const TextSpan& span, const Gaps::Edge& end, geometry::Point pen) {
  std::string_view before = span.text;
  if (!support::is_numeric(support::pop_last_code_point(before))) return false;
  end_ = end;
  sign_ = pen;
  return true;
}

bool SpacedNumber::goes_on(const TextSpan& span) const {
  // One byte past the digits is the sign alone, as in "1/" with the edge at 1.
  return end_ && span.text.size() == end_->text + 1;
}

void SpacedNumber::end(std::vector<TextSpan>& spans, Gaps& gaps, bool is_apart) {
  if (!end_) return;
  const Gaps::Edge end = *std::exchange(end_, std::nullopt);
  std::string& text = spans.back().text;
  const bool has_digit = text.size() > end.text + 1;
  // "1/2" stays whole, while "1/" gets a blank or seam after the 1.
  if (has_digit && is_apart) return;
  text.insert(end.text, 1, detail_ == Detail::Seams && (has_digit || is_apart) ? kSeam : ' ');
  if (!has_digit) gaps.add(spans, end, {sign_, end.text + 1, end.glyphs});
}

}  // namespace pdf_engine::text
