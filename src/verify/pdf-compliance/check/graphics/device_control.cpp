// Halftones and transfer functions, by which a file could steer one particular device.
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/graphics/graphics_state.h"
#include "verify/pdf-compliance/check/lookup.h"
#include "verify/pdf-compliance/check/usage/used_faults.h"

namespace pdf_compliance::check {
namespace {

// These two rules are reported from several places below, so their clause numbers are kept here
// once.
constexpr std::string_view kNameRule = "6.2.10.4.1";
constexpr std::string_view kTransferRule = "6.2.10.5";

// A halftone of type 5 has one for each colorant.
void examine_colorant_halftones(Context& ctx, std::string_view state, const Dict& halftone,
                                Faults& faults) {
  for (const auto& [key, member] : entries<Dict>(ctx, halftone)) {
    // Default is no colorant, so it may lack a transfer function without a finding. The other
    // three keys describe the halftone itself.
    if (is_one_of(key, {"Type", "Default", "HalftoneName", "HalftoneType"})) continue;
    const std::string_view colorant = display_name(key);
    if (member.contains_key("HalftoneName")) {
      faults.add(kNameRule, "ExtGState {} Type5/{} contains forbidden /HalftoneName", state,
                 colorant);
    }
    const bool is_primary = is_one_of(key, {"Cyan", "Magenta", "Yellow", "Black"});
    // One comparison covers both faults, as a primary must not have the function and another
    // colorant must. Cyan with one gives true == true and "has forbidden"; Tin without one gives
    // false == false and "missing required".
    if (has_value(ctx, member, "TransferFunction") == is_primary) {
      faults.add(kTransferRule, "ExtGState {} Type5/{} {} /TransferFunction", state, colorant,
                 is_primary ? "has forbidden" : "missing required");
    }
  }
}

void examine_halftone(Context& ctx, std::string_view state, const Dict& halftone, Faults& faults) {
  const auto type = ctx.get<int64_t>(halftone, "HalftoneType");
  // A missing type passes here. A wrong one, such as 6, is reported, and the tests below still run
  // on the same halftone.
  if (type && type != 1 && type != 5) {
    faults.add("6.2.10", "ExtGState {} uses HalftoneType {} (only 1 and 5 allowed)", state, *type);
  }
  if (halftone.contains_key("HalftoneName")) {
    faults.add(kNameRule, "ExtGState {} halftone contains forbidden /HalftoneName", state);
  }
  // For type 5 the transfer functions are judged colorant by colorant; for other types, or none,
  // the halftone must not have one.
  if (type == 5) {
    examine_colorant_halftones(ctx, state, halftone, faults);
  } else if (has_value(ctx, halftone, "TransferFunction")) {
    faults.add(kTransferRule, "ExtGState {} halftone has forbidden /TransferFunction", state);
  }
}

void examine_state(Context& ctx, std::string_view name, const Dict& state, Faults& faults) {
  const auto halftone = ctx.get<Dict>(state, "HT");
  // Halftones are not examined for part 1, so HalftoneType 6 passes there.
  if (halftone && ctx.part() >= 2) examine_halftone(ctx, name, *halftone, faults);
  // The presence of TR is enough, so even /TR /Identity is reported. TR2 is allowed as long as its
  // value is the name Default.
  if (state.contains_key("TR")) {
    faults.add(kTransferRule, "ExtGState {} contains forbidden /TR (transfer function)", name);
  }
  if (has_value_but(ctx, state, "TR2", "Default")) {
    faults.add(kTransferRule, "ExtGState {} has /TR2 that is not /Default", name);
  }
  if (ctx.part() >= 4 && state.contains_key("HTO")) {
    faults.add("6.2.5-hto", "ExtGState {} contains forbidden /HTO key", name);
  }
}

}  // namespace

void check_halftone_and_transfer(Context& ctx) {
  // The faults are gathered per state and name; report_used supplies the states that content uses.
  report_used(ctx, &ContentUse::states,
              [&](std::string_view name, const Dict& state, Faults& faults) {
                examine_state(ctx, name, state, faults);
              });
}

}  // namespace pdf_compliance::check
