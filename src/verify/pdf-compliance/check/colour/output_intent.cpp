// Output intents, and the headers of their profiles.
#include <algorithm>

#include "base/support/utf.h"
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/colour/icc_profile.h"
#include "verify/pdf-compliance/check/document.h"

namespace pdf_compliance::check {
namespace {

constexpr std::string_view kProfileKey = "DestOutputProfile";

// Whatever the subtype of the intent, but only if its profile decodes.
void for_each_profile(Context& ctx,
                      support::FunctionRef<void(const Dict&, const IccHeader&)> visitor) {
  // Intents without a profile stream, or with one that does not decode, are passed over in
  // silence. Checks built on this visitor therefore say nothing of them;
  // check_output_intent_profile reports the missing ones.
  for (const Dict& intent : all_output_intents(ctx)) {
    const auto profile = ctx.get<Stream>(intent, kProfileKey);
    if (!profile) continue;
    // The visitor gets the dictionary of the profile stream, not of the intent, because /N stands
    // there.
    if (const auto& header = icc_header(ctx, *profile)) visitor(profile->dict(), *header);
  }
}

// Compares references, not contents, so two objects with the same bytes count as different.
// Intents without the key are ignored: references 5, none, 5 agree, while 5, 8 do not. An empty
// list agrees.
bool share_one_profile(std::span<const Dict> intents) {
  const Dict* first = nullptr;
  for (const Dict& intent : intents) {
    if (!intent.contains_key(kProfileKey)) continue;
    if (!first) first = &intent;
    if (intent.get_ref(kProfileKey) != first->get_ref(kProfileKey)) return false;
  }
  return true;
}

}  // namespace

bool output_intent_has_invalid_device_class(Context& ctx) {
  bool invalid = false;
  for_each_profile(ctx, [&](const Dict&, const IccHeader& header) {
    // A header too short to hold a class does not count as invalid.
    invalid |= header.has_invalid_output_class();
  });
  return invalid;
}

void check_icc_profile_version(Context& ctx) {
  // Only the major version is compared, so in part 1 a 2.4 profile passes and a 4.0 profile fails.
  const int limit = ctx.part() == 1 ? 2 : 4;
  for_each_profile(ctx, [&](const Dict&, const IccHeader& header) {
    if (!header.major_version) {
      ctx.error("6.2.3.3-iccver", "ICC profile too short to parse header");
    } else if (*header.major_version > limit) {
      ctx.error("6.2.3.3-iccver", "ICC profile version {}.x exceeds maximum v{} for PDF/A-{}",
                *header.major_version, limit, ctx.part());
    }
  });
}

void check_output_intent_profile(Context& ctx) {
  for (const Dict& intent : all_output_intents(ctx)) {
    // A value that is not a stream counts as missing. Intents of other subtypes may lack a
    // profile.
    if (is_pdfa_intent(intent) && !ctx.get<Stream>(intent, kProfileKey)) {
      ctx.error("6.2.3.2", "OutputIntent GTS_PDFA1 missing DestOutputProfile (ICC profile)");
    }
  }
}

void check_output_intent_consistency_pdfa(Context& ctx) {
  // Each list stands alone: a page has intents of its own in order to differ from the catalog.
  if (std::ranges::all_of(output_intent_lists(ctx), share_one_profile)) return;
  const std::string_view rule = ctx.part() == 1 ? "6.6.1" : ctx.part() == 4 ? "6.2.3" : "6.2.2";
  // Reported once for the document, however many lists disagree.
  ctx.error(rule, "Multiple OutputIntents have different DestOutputProfile indirect objects");
}

void check_output_intent_icc_signature(Context& ctx) {
  constexpr std::string_view kRule = "6.2.3.2";
  for_each_profile(ctx, [&](const Dict& profile, const IccHeader& header) {
    // The colour space is the last field that read_header fills, so once it is present
    // declared_size can be dereferenced below without a test.
    if (!header.color_space) {
      ctx.error(kRule, "OutputIntent ICC profile too short to contain a valid header (< 20 bytes)");
      return;
    }
    // Spare bytes after a profile do no harm.
    if (*header.declared_size > header.data_size || *header.declared_size < kIccHeaderSize) {
      ctx.error(kRule, "OutputIntent ICC profile declared size {} does not match actual size {}",
                *header.declared_size, header.data_size);
    }
    const std::string_view signature = *header.color_space;
    const auto components = icc_component_count(signature);
    const auto declared = ctx.get<int32_t>(profile, "N");
    // An unknown signature is an error in itself. A known one is compared with /N only if its
    // count is not 0 and /N is present as an integer.
    if (!components) {
      // The signature is raw bytes from the profile, so it enters the message only if it is valid
      // UTF-8.
      ctx.error(kRule,
                "OutputIntent ICC profile has unknown color space signature '{}' at bytes 16–19",
                support::is_valid_utf8(signature) ? signature : "????");
    } else if (*components != 0 && declared && declared != components) {
      ctx.error(kRule,
                "OutputIntent DestOutputProfile /N {} does not match ICC profile color space "
                "component count {}",
                *declared, *components);
    }
  });
}

void check_output_intent_profile_class(Context& ctx) {
  for_each_profile(ctx, [&](const Dict&, const IccHeader& header) {
    // Headers under 20 bytes are left to check_output_intent_icc_signature, which reports them as
    // too short, so that one defect does not give two errors.
    if (!header.color_space || !header.has_invalid_output_class()) return;
    ctx.error("6.2.3", "OutputIntent profile device class is '{}', expected 'prtr' or 'mntr'",
              display_name(*header.device_class));
  });
}

void check_output_intent_destref(Context& ctx) {
  for (const Dict& intent : all_output_intents(ctx)) {
    if (!intent.contains_key("DestOutputProfileRef")) continue;
    // The presence of the key is enough, whatever its value, and the first intent that has it ends
    // the check.
    return ctx.error("6.2.3", "OutputIntent contains forbidden /DestOutputProfileRef entry");
  }
}

}  // namespace pdf_compliance::check
