// The graphics states of pages: transparency in PDF/A-1, overprinting, blend modes and soft masks.
#include "verify/pdf-compliance/check/graphics/graphics_state.h"

#include <cmath>

#include "base/support/number_text.h"
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/object_walk.h"
#include "verify/pdf-compliance/check/usage/used_faults.h"

namespace pdf_compliance::check {
namespace {

// Called for part 1 alone. The three tests are independent, so one state can yield a finding for
// its blend mode, its soft mask and each of its two opacities.
void examine_opacity(Context& ctx, std::string_view name, const Dict& state, Faults& faults) {
  if (const auto mode = mixing_blend_mode(ctx, state)) {
    faults.add("6.2.10.6", "ExtGState {} has BM={} (only Normal/Compatible allowed in PDF/A-1)",
               name, display_name(*mode));
  }
  if (has_value_but(ctx, state, "SMask", "None")) {
    faults.add("6.2.10.7", "ExtGState {} has non-None /SMask (transparency forbidden in PDF/A-1)",
               name);
  }
  for (const std::string_view key : {"CA", "ca"}) {
    // A missing opacity counts as 1, which is opaque.
    const double alpha = ctx.get<double>(state, key).value_or(1);
    // 0.9995 is 0.0005 away from 1 and passes; 0.998 is 0.002 away and is reported.
    if (std::abs(alpha - 1) <= kOpacityTolerance) continue;
    faults.add("6.4", "ExtGState {} has {}={} (must be 1.0 in PDF/A-1)", name, key,
               support::format_shortest(alpha));
  }
}

// The answer depends on the part: TR and TR2 for part 1, HTP for parts 2 and 3, nothing from part
// 4 on. TR stays ahead of TR2, and the walk over objects below reports just the front one.
std::vector<std::string_view> forbidden_keys(Context& ctx, const Dict& state) {
  std::vector<std::string_view> keys;
  if (ctx.part() == 1) {
    if (has_value(ctx, state, "TR")) keys.push_back("TR");
    if (has_value_but(ctx, state, "TR2", "Default")) keys.push_back("TR2");
  } else if (ctx.part() <= 3 && has_value(ctx, state, "HTP")) {
    keys.push_back("HTP");
  }
  return keys;
}

// Normal and Compatible are absent because mixing_blend_mode has already dropped them. The
// comparison is exact, so "multiply" is not a standard mode.
bool is_standard_mixing_mode(std::string_view mode) {
  return is_one_of(mode, {"Multiply", "Screen", "Overlay", "Darken", "Lighten", "ColorDodge",
                          "ColorBurn", "HardLight", "SoftLight", "Difference", "Exclusion", "Hue",
                          "Saturation", "Color", "Luminosity"});
}

// The subtype and the group are checked separately, so a mask with /S /Color and no /G gets two
// findings.
void examine_soft_mask(Context& ctx, std::string_view name, const Dict& mask, Faults& faults) {
  const auto subtype = ctx.get<Name>(mask, "S");
  if (!subtype) {
    faults.add("6.4.2", "ExtGState {} SMask missing required /S key", name);
  } else if (!is_one_of(*subtype, {"Alpha", "Luminosity"})) {
    faults.add("6.4.2", "ExtGState {} SMask /S={} (must be Alpha or Luminosity)", name,
               display_name(*subtype));
  }
  // G must be a stream; an entry of another type counts as missing.
  if (!ctx.get<Stream>(mask, "G")) {
    faults.add("6.4.2", "ExtGState {} SMask missing required /G (group XObject)", name);
  }
}

}  // namespace

// Works in three passes: the used states by name, the overprinting of each page, and then the
// objects of the file. The first pass applies the opacity rules to part 1 and the forbidden keys
// to whichever part has them.
void check_extgstate_restrictions(Context& ctx) {
  report_used(ctx, &ContentUse::states,
              [&](std::string_view name, const Dict& state, Faults& faults) {
                if (ctx.part() == 1) examine_opacity(ctx, name, state, faults);
                for (const std::string_view key : forbidden_keys(ctx, state)) {
                  faults.add("6.2.8", "ExtGState {} contains forbidden /{} key", name, key);
                }
              });
  for (const PageView& page : ctx.pages()) {
    // The overprinting rule does not hold for part 1. The part is the same for every page, so the
    // loop ends at the first.
    if (ctx.part() == 1) break;
    for (const std::string_view name : forbidden_overprints(ctx, page)) {
      ctx.error_at("6.2.4.2", page.location,
                   "ExtGState {} has OPM=1 with ICCBased CMYK and overprinting enabled",
                   display_name(name));
    }
  }

  // forbidden_keys returns nothing from part 4 on, so the walk over the objects could find
  // nothing.
  if (ctx.part() >= 4) return;
  for_each_object(ctx, [&](const Object& object) {
    const auto state = read_as<Dict>(object);
    // The type is required because TR alone proves little: a role map may have a key of that name.
    // Unused states are left out as well.
    if (!state || state->get<Name>("Type") != "ExtGState" || !is_used(ctx, *state)) return;
    const auto keys = forbidden_keys(ctx, *state);
    // An object has no resource name to show here, and gets one error however many forbidden keys
    // it has.
    if (!keys.empty()) ctx.error("6.2.8", "ExtGState contains forbidden /{} key", keys.front());
  });
}

void check_blending_modes(Context& ctx) {
  report_used(
      ctx, &ContentUse::states, [&](std::string_view name, const Dict& state, Faults& faults) {
        const auto mode = mixing_blend_mode(ctx, state);
        // Part 1 rejects any mixing mode, even a standard one such as Multiply. The other parts
        // reject just the names outside the standard list.
        if (mode && ctx.part() == 1) {
          faults.add("6.4.1", "ExtGState {} BM={} (only Normal/Compatible in PDF/A-1)", name,
                     display_name(*mode));
        } else if (mode && !is_standard_mixing_mode(*mode)) {
          faults.add(ctx.part() == 4 ? "6.2.9" : "6.4.1",
                     "ExtGState {} uses non-standard blend mode '{}'", name, display_name(*mode));
        }
      });
}

void check_soft_mask_structure(Context& ctx) {
  // In part 1 the mere presence of SMask in a used XObject is a fault, whatever its value.
  if (ctx.part() == 1) {
    report_used(ctx, &ContentUse::xobjects,
                [&](std::string_view name, const Stream& xobject, Faults& faults) {
                  if (!xobject.dict().contains_key("SMask")) return;
                  faults.add("6.4.2", "XObject '{}' contains forbidden /SMask key", name);
                });
  }
  report_used(ctx, &ContentUse::states,
              [&](std::string_view name, const Dict& state, Faults& faults) {
                // /SMask /None is a name and not a dictionary, so it has no structure to check.
                const auto mask = ctx.get<Dict>(state, "SMask");
                if (mask) examine_soft_mask(ctx, name, *mask, faults);
              });
}

}  // namespace pdf_compliance::check
