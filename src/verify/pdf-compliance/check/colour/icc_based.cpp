// Colour spaces that carry a profile of their own.
#include <set>

#include "base/support/hash.h"
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/colour/icc_profile.h"
#include "verify/pdf-compliance/check/colour/spaces.h"
#include "verify/pdf-compliance/check/document.h"
#include "verify/pdf-compliance/check/faults.h"
#include "verify/pdf-compliance/check/lookup.h"
#include "verify/pdf-compliance/check/object_walk.h"
#include "verify/pdf-compliance/check/usage/painted.h"

namespace pdf_compliance::check {
namespace {

// Compares the declared component count with two independent sources, the colour space in the
// profile's header and the Alternate entry, so one profile can yield several faults.
void examine_components(Context& ctx, std::string_view name, const Stream& profile,
                        Faults& faults) {
  if (!profile.dict().contains_key("N")) {
    faults.add("6.2.3.2", "ICCBased CS '{}' missing required /N key", name);
  }
  const auto declared = ctx.get<int32_t>(profile.dict(), "N");
  // Without a readable count there is nothing to compare the header or the Alternate with.
  if (!declared) return;
  const std::optional<IccHeader>& header = icc_header(ctx, profile);
  const std::string signature = header ? header->color_space.value_or("") : "";
  // Signatures have four characters, hence the trailing spaces. The list also keeps the message
  // sound, since it dereferences the expected count. With N of 3 and the signature 'CMYK', the
  // fault says that 4 is expected.
  if (is_one_of(signature, {"GRAY", "RGB ", "Lab ", "CMYK"}) &&
      icc_component_count(signature) != declared) {
    faults.add("6.2.3.2",
               "ICCBased CS '{}' has /N {} but ICC profile color space is '{}' (expects N={})",
               name, *declared, signature, *icc_component_count(signature));
  }
  const DeviceSpace* alternate = named_device_space(ctx, profile.dict(), "Alternate");
  // An Alternate that is not a named device space is not judged. With N of 4, DeviceRGB is a fault
  // because it has 3 components.
  if (alternate && alternate->components != declared) {
    faults.add("6.2.4.2", "ICCBased CS '{}' has N={} but Alternate={} expects {} components", name,
               *declared, alternate->name, alternate->components);
  }
}

// Nothing for a profile of fewer than four components. Copies may differ in their profile ID
// (ICC.1, 7.2.18), which is optional.
const std::optional<support::Hash128>& cmyk_fingerprint(Context& ctx, const Stream& profile) {
  constexpr size_t kIdStart = 84;
  constexpr size_t kIdEnd = 100;
  return ctx.memo(identity(profile), [&]() -> std::optional<support::Hash128> {
    // A missing N compares as less than 4, so such a profile has no fingerprint either.
    const auto data = ctx.get<int64_t>(profile.dict(), "N") >= 4 ? ctx.decoded(profile) : nullptr;
    if (!data) return std::nullopt;
    // Works on a copy, as the decoded data must keep its ID for other readers.
    ByteVector blanked = *data;
    // The end is exclusive, so 16 bytes are cleared, or fewer if the profile is too short to hold
    // them all.
    for (size_t i = kIdStart; i < std::min(kIdEnd, blanked.size()); ++i) blanked[i] = 0;
    return support::hash128(blanked);
  });
}

// The CMYK profiles of the output intents and of the transparency groups.
struct TargetProfiles {
  explicit TargetProfiles(Context& ctx) {
    const auto add = [&](const std::optional<Stream>& profile) {
      if (!profile || ctx.get<int64_t>(profile->dict(), "N") < 4) return;
      // The identity is recorded even if the data cannot be decoded, so reuse of the same object
      // is still found when there is no content to compare.
      objects.insert(identity(*profile));
      if (const auto& print = cmyk_fingerprint(ctx, *profile)) contents.insert(*print);
    };
    for (const Dict& intent : all_output_intents(ctx)) {
      add(ctx.get<Stream>(intent, "DestOutputProfile"));
    }
    // Groups can belong to pages and to forms, so every object is tried as a holder.
    for_each_object(ctx, [&](const Object& object) {
      const auto holder = read_as<Dict>(object);
      const auto group = holder ? resolve_page_group_dict(ctx, *holder) : std::nullopt;
      const auto space = group ? ctx.get<Array>(*group, "CS") : std::nullopt;
      if (space) add(icc_based_profile(ctx, *space));
    });
  }

  std::set<Identity> objects;
  std::set<support::Hash128> contents;
};

// Those of a page's or XObject's resources, or of any other dictionary itself.
Entries<Array> listed_spaces(Context& ctx, const Object& object) {
  const auto dict = read_as<Dict>(object);
  if (!dict) return {};
  if (dict->get<Name>("Type") == (object.is<Stream>() ? "XObject" : "Page")) {
    const std::optional<Dict>& resources = own_resources(ctx, *dict);
    return resources ? entries<Array>(ctx, *resources, "ColorSpace") : Entries<Array>();
  }
  // This also reaches a resource dictionary that is an object by itself. A stream that is not
  // marked as an XObject lists nothing.
  return object.is<Dict>() ? entries<Array>(ctx, *dict, "ColorSpace") : Entries<Array>();
}

// True if it was reported.
bool report_reuse(Context& ctx, const TargetProfiles& targets, const Entry<Array>& space,
                  size_t position) {
  const auto alternate = alternate_space(ctx, space.value);
  // Where a space rests on an alternate, the profile is sought in the alternate. One that is not
  // an array becomes an empty array, which has no profile.
  const auto profile =
      icc_based_profile(ctx, alternate ? alternate->as<Array>().value_or(Array()) : space.value);
  if (!profile || !is_used(ctx, *profile)) return false;
  // The same object is tested before equal content, so a shared profile gets the message about
  // reuse and not the one about identical bytes.
  if (targets.objects.contains(identity(*profile))) {
    ctx.error("6.2.4.2",
              "ICCBased colorspace '{}' (obj {}) reuses the same ICC profile object as the "
              "OutputIntent DestOutputProfile or transparency group color space",
              display_name(space.name), position);
    return true;
  }
  const auto& print = cmyk_fingerprint(ctx, *profile);
  if (!print || !targets.contents.contains(*print)) return false;
  ctx.error("6.2.4.2",
            "ICCBased colorspace '{}' (obj {}) uses a CMYK ICC profile with identical content to "
            "the OutputIntent DestOutputProfile (different stream objects but same profile bytes)",
            display_name(space.name), position);
  return true;
}

}  // namespace

void check_iccbased_alternate(Context& ctx) {
  for (const PageView& page : ctx.pages()) {
    report_faults(ctx, entries<Array>(ctx, page.resources, "ColorSpace"), page.location,
                  [&](const Entry<Array>& space, Faults& faults) {
                    const auto profile = icc_based_profile(ctx, space.value);
                    if (profile) {
                      examine_components(ctx, display_name(space.name), *profile, faults);
                    }
                  });
  }
}

// Reports at most one colour space for the whole document, the first that shares a profile with a
// target.
void check_iccbased_cmyk_not_identical_to_outputintent(Context& ctx) {
  if (output_intent_has_invalid_device_class(ctx)) return;
  const TargetProfiles targets(ctx);
  // Without a CMYK target nothing can match, which saves the second walk over the objects.
  if (targets.objects.empty()) return;

  std::set<Identity> examined;
  size_t next_position = 0;
  bool reported = false;
  for_each_object(ctx, [&](const Object& object) {
    // Counted before any early return, so the number in the message is the object's place in the
    // walk, starting from 0.
    const size_t position = next_position++;
    // The walk itself goes on after a report, so the remaining objects are passed over here.
    if (reported) return;
    const auto spaces = listed_spaces(ctx, object);
    // A list reached both through a page and through its resource dictionary is examined only the
    // first time.
    if (!examined.insert(spaces.data()).second) return;
    reported = std::ranges::any_of(spaces, [&](const Entry<Array>& space) {
      return report_reuse(ctx, targets, space, position);
    });
  });
}

}  // namespace pdf_compliance::check
