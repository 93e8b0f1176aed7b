// Entries of a graphics state that several rules ask about. Annotations have some of them too.
#pragma once

#include "verify/pdf-compliance/check/lookup.h"

namespace pdf_compliance::check {

// An opacity this close to 1 counts as 1.
inline constexpr double kOpacityTolerance = 0.001;

// Whether the key has any value other than the one name that switches its feature off.
inline bool has_value_but(Context& ctx, const Dict& dict, std::string_view key,
                          std::string_view harmless) {
  return has_value(ctx, dict, key) && ctx.get<Name>(dict, key) != harmless;
}

// The name under BM, unless it simply paints over the backdrop.
inline std::optional<Name> mixing_blend_mode(Context& ctx, const Dict& dict) {
  auto mode = ctx.get<Name>(dict, "BM");
  return mode && !is_one_of(*mode, {"Normal", "Compatible"}) ? mode : std::nullopt;
}

}  // namespace pdf_compliance::check
