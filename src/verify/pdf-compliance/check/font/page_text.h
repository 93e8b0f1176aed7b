// The text that a page shows: in its content, and in the forms, patterns, soft masks, appearances
// and Type 3 glyphs that it reaches. Each stream is scanned once, however many pages share it.
#pragma once

#include "verify/pdf-compliance/check/font/text_scan.h"
#include "verify/pdf-compliance/check/font_walk.h"

namespace pdf_compliance::check {

using Showings = std::span<const Showing* const>;

// Those of the page's own content come first. Streams that are too long to read add nothing.
Showings showings(Context& ctx, const PageView& page);
// The same, with those of the long streams.
Showings showings_at_any_length(Context& ctx, const PageView& page);
// Only those with the visited font.
Showings showings(Context& ctx, const FontVisit& visit);

// False if it is certain that the visited font paints nothing on that page.
bool may_be_rendered(Context& ctx, const FontVisit& visit);

// The first result of `judge(showing)` that holds a value, or null. Each call site judges a showing
// only once, so the result must depend on nothing else.
template <typename Judge>
const auto* first_fault(Context& ctx, Showings list, Judge judge) {
  const typename decltype(judge(*list[0]))::value_type* fault = nullptr;
  for (const Showing* showing : list) {
    if (const auto& result = ctx.memo(showing, [&] { return judge(*showing); })) {
      fault = &*result;
      break;
    }
  }
  return fault;
}

}  // namespace pdf_compliance::check
