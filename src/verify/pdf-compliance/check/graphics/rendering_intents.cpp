// Only the four standard rendering intents may be asked for.
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/colour/painting.h"
#include "verify/pdf-compliance/check/faults.h"
#include "verify/pdf-compliance/check/graphics/page_parts.h"
#include "verify/pdf-compliance/check/usage/painted.h"

namespace pdf_compliance::check {
namespace {

constexpr std::string_view kRule = "6.2.6";

std::optional<Name> invalid_intent(Context& ctx, const Dict& dict, std::string_view key) {
  auto intent = ctx.get<Name>(dict, key);
  return intent && !is_standard_intent(*intent) ? intent : std::nullopt;
}

void report_content(Context& ctx, const Painting& painting, std::string_view location) {
  for (const std::string& intent : painting.invalid_intents) {
    ctx.error_at(kRule, location, "Invalid rendering intent '{}'", intent);
  }
  if (const auto& intent = painting.first_invalid_inline_intent) {
    ctx.error_at(kRule, location, "Inline image has invalid /Intent /{}", display_name(*intent));
  }
}

const Faults& state_faults(Context& ctx, Entries<Dict> states) {
  return faults_among(ctx, states, [&](const Entry<Dict>& state, Faults& faults) {
    const auto intent = invalid_intent(ctx, state.value, "RI");
    if (intent && is_used(ctx, state.value)) {
      faults.add(kRule, "Invalid rendering intent '{}' in ExtGState", display_name(*intent));
    }
  });
}

}  // namespace

void check_rendering_intents(Context& ctx) {
  for (const PageView& page : ctx.pages()) {
    const auto report_form = [&](const Stream& form, std::string_view location) {
      report_content(ctx, painting_of(ctx, form), location);
      state_faults(ctx, own_graphics_states(ctx, form.dict())).report(ctx, page.location);
    };
    report_content(ctx, painting_of(ctx, page), page.location);
    state_faults(ctx, entries<Dict>(ctx, page.resources, "ExtGState")).report(ctx, page.location);
    for_each_painted_form(ctx, page, [&](const PaintedForm& form) {
      report_form(form.stream, page.location + "/XObject");
    });
    for_each_appearance(ctx, page, report_form);
  }
}

void check_image_xobject_intent(Context& ctx) {
  for (const PageView& page : ctx.pages()) {
    const Faults& first = faults_among(
        ctx, image_xobjects(ctx, page.resources), [&](const Entry<Stream>& image, Faults& faults) {
          const auto intent = invalid_intent(ctx, image.value.dict(), "Intent");
          if (!intent || !faults.empty() || !is_used(ctx, image.value)) return;
          faults.add("6.2.6-img", "Image XObject has invalid rendering intent '{}'",
                     display_name(*intent));
        });
    if (!first.empty()) return first.report(ctx, page.location);
  }
}

}  // namespace pdf_compliance::check
