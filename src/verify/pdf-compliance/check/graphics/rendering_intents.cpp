// Only the four standard rendering intents may be asked for.
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/colour/painting.h"
#include "verify/pdf-compliance/check/usage/used_faults.h"

namespace pdf_compliance::check {
namespace {

constexpr std::string_view kIntentRule = "6.2.6";

std::optional<Name> invalid_intent(Context& ctx, const Dict& dict, std::string_view key) {
  auto intent = ctx.get<Name>(dict, key);
  // A missing intent is not a fault, so the result is empty both for no name and for a standard
  // one.
  return intent && !is_standard_intent(*intent) ? intent : std::nullopt;
}

}  // namespace

// Intents can be set by an operator, by an inline image or by a graphics state. The first two are
// read from the painted content, the last from the used states.
void check_rendering_intents(Context& ctx) {
  for (const PageView& page : ctx.pages()) {
    for_each_painted(ctx, page, [&](const Painted& content) {
      const Painting& painting = painting_of(ctx, content);
      for (const std::string& intent : painting.invalid_intents) {
        ctx.error_at(kIntentRule, location_of(content), "Invalid rendering intent '{}'", intent);
      }
      // Operators are reported for each invalid intent kept, inline images just for the first in
      // each content.
      if (const auto& intent = painting.first_invalid_inline_intent) {
        ctx.error_at(kIntentRule, location_of(content), "Inline image has invalid /Intent /{}",
                     display_name(*intent));
      }
    });
  }
  // The extra function at the end places the finding at the page, even when a form on it uses the
  // state.
  report_used(
      ctx, &ContentUse::states,
      [&](std::string_view, const Dict& state, Faults& faults) {
        const auto intent = invalid_intent(ctx, state, "RI");
        if (!intent) return;
        faults.add(kIntentRule, "Invalid rendering intent '{}' in ExtGState",
                   display_name(*intent));
      },
      [](const Painted& content) { return content.page->location; });
}

// Only the first is reported.
void check_image_xobject_intent(Context& ctx) {
  // The visitor cannot stop for_each_painted, so once this is set the remaining images of the page
  // are passed over unread, and the loop over pages returns afterwards.
  bool is_found = false;
  for (const PageView& page : ctx.pages()) {
    for_each_painted(ctx, page, [&](const Painted& content) {
      for (const Entry<Stream>* image : content.use->images) {
        const auto intent =
            is_found ? std::nullopt : invalid_intent(ctx, image->value.dict(), "Intent");
        if (!intent) continue;
        is_found = true;
        ctx.error_at("6.2.6-img", location_of(content),
                     "Image XObject has invalid rendering intent '{}'", display_name(*intent));
      }
    });
    if (is_found) return;
  }
}

}  // namespace pdf_compliance::check
