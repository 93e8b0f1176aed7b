// The direction in which ideographs run. Some producers place each one by itself, so that a font
// for lines writes columns, or one for columns writes lines.
#pragma once

#include <string_view>
#include <vector>

#include "api/pdf-engine/text/placement.h"
#include "api/pdf-engine/text/span.h"
#include "base/support/utf.h"

namespace pdf_engine::text {

// Whether this is a Chinese, Japanese or Korean character, or another as wide.
constexpr bool is_ideograph(char32_t c) { return c >= 0x2E80; }
inline bool is_ideograph(std::string_view text) {
  return text.size() > 2 && is_ideograph(support::pop_code_point(text)) && text.empty();
}

// Those that stand by themselves and may yet turn out to make a line across their font's direction.
class Ideographs {
 public:
  // Takes one that does not go on where the `last` glyph ended, and returns it placed as its text
  // runs. Once that is clear, those before it are turned too: the last of the spans, and `last`.
  Placement add(const Placement& placed, Placement& last, std::vector<TextSpan>& spans);
  // Any other glyph ends the line.
  void clear() { stack_.clear(); }

 private:
  // Each is the only glyph of its span, the last ones. They are placed as if they ran across.
  std::vector<Placement> stack_;
  size_t steps_ = 0;  // how many of them follow at once
};

}  // namespace pdf_engine::text
