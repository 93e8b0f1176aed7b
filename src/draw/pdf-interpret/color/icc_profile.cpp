/*
 * Turns colours described by an ICC profile into 8-bit sRGB with Little CMS. `ICCProfile::create`
 * opens the profile under a memory budget, builds a transform to XYZ and, for plain RGB profiles,
 * also keeps the curves and primaries. The result is one immutable `Transform` shared by copies of
 * the profile. `convert_f32` sends colours through the transform in batches and does the last step
 * to sRGB itself, while `matrix_shaper` offers the curves and primaries as a shortcut where they
 * describe the profile fully.
 */
#include "draw/pdf-interpret/color/icc_profile.h"

#include <lcms2.h>
#include <lcms2_plugin.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <new>

#include "base/support/checked.h"
#include "base/support/handle.h"
#include "base/support/log.h"
#include "base/support/work.h"
#include "draw/pdf-interpret/color/cie.h"

namespace pdf_interpret {
namespace {

using ProfileHandle = support::Handle<void, cmsCloseProfile>;
using TransformHandle = support::Handle<void, cmsDeleteTransform>;
using CurveHandle = support::Handle<cmsToneCurve, cmsFreeToneCurve>;

// Offsets of signatures in the header.
constexpr size_t kDataSpaceField = 16;
constexpr size_t kMagicField = 36;
constexpr size_t kModelField = 52;

// Gives empty text if the data ends too early, so comparing a field of a truncated header just
// fails.
std::string_view signature_at(support::Bytes data, size_t offset) {
  return support::as_text(support::slice(data, offset, 4).value_or(support::Bytes()));
}

// The library copies a table as often as a profile refers to it, so reading one has a budget.
constexpr size_t kMaxMemoryPerProfile = 256 << 20;
// Kept per thread because all threads share one library context, whose allocator callbacks are not
// told which profile they serve.
constinit thread_local size_t memory_left = kMaxMemoryPerProfile;
constinit thread_local bool has_run_out = false;  // of all memory, not of the budget

// Serves for new blocks too, as `realloc` of null allocates. Every request is charged in full and
// freeing gives nothing back: a block grown from 100 to 200 bytes costs 300.
void* reallocate(cmsContext, void* block, cmsUInt32Number size) {
  if (size > memory_left) return nullptr;
  memory_left -= size;
  // Asks for at least one byte, since `realloc` to size 0 may return null without having failed,
  // which would set `has_run_out` wrongly.
  void* const result = std::realloc(block, std::max(size, 1U));
  has_run_out |= result == nullptr;
  return result;
}

// Our own, so that neither side sees the handlers of other users of the library in the process.
cmsContext context() {
  // Created once, by whichever thread comes first, and kept until the process ends. Its error
  // handler does nothing, so failures show only as null results.
  static const cmsContext silent = [] {
    cmsPluginMemHandler allocator = {
        .base = {cmsPluginMagicNumber, LCMS_VERSION, cmsPluginMemHandlerSig},
        .MallocPtr = [](cmsContext owner,
                        cmsUInt32Number size) { return reallocate(owner, nullptr, size); },
        .FreePtr = [](cmsContext, void* block) { std::free(block); },
        .ReallocPtr = reallocate};
    const cmsContext created = cmsCreateContext(&allocator, nullptr);
    if (!created) throw std::bad_alloc();
    cmsSetLogErrorHandlerTHR(created, [](cmsContext, cmsUInt32Number, const char*) {});
    return created;
  }();
  return silent;
}

// 0 stands for an unsupported space. The buffer in `convert_f32` has room for four components per
// colour, so a space with more needs a larger one.
uint8_t component_count(cmsColorSpaceSignature space) {
  switch (space) {
    case cmsSigGrayData: return 1;
    case cmsSigXYZData:
    case cmsSigLabData:
    case cmsSigLuvData:
    case cmsSigYCbCrData:
    case cmsSigYxyData:
    case cmsSigRgbData:
    case cmsSigHsvData:
    case cmsSigHlsData:
    case cmsSigCmyData:
    case cmsSig3colorData: return 3;
    case cmsSigCmykData:
    case cmsSig4colorData: return 4;
    default: return 0;
  }
}

// The transform ends in XYZ: the library would spend most of a millisecond on the curves of sRGB.
TransformHandle create_transform(cmsHPROFILE profile, uint8_t num_components) {
  const ProfileHandle xyz(cmsCreateXYZProfileTHR(context()));
  if (!xyz) return nullptr;
  // A format that names no colour space takes every one from 0 to 1, inks and Lab included.
  const cmsUInt32Number format = FLOAT_SH(1) | CHANNELS_SH(num_components) | BYTES_SH(4);
  cmsUInt32Number flags = cmsFLAGS_NOOPTIMIZE | cmsFLAGS_NOCACHE;
  // The darkest black of a press is a dark grey, which on a screen should be black.
  if (cmsGetDeviceClass(profile) == cmsSigOutputClass) flags |= cmsFLAGS_BLACKPOINTCOMPENSATION;
  // A profile need not support every intent, so the first one for which the library can build a
  // transform is used.
  for (const cmsUInt32Number intent :
       {INTENT_RELATIVE_COLORIMETRIC, INTENT_PERCEPTUAL, INTENT_SATURATION}) {
    TransformHandle transform(
        cmsCreateTransformTHR(context(), profile, format, xyz.get(), TYPE_XYZ_FLT, intent, flags));
    if (transform) return transform;
  }
  return nullptr;
}

struct Primary {
  CurveHandle curve;
  Triple light;  // in linear sRGB
};

// Succeeds only if three curves and three primaries describe the whole conversion. Output profiles
// are left out because `create_transform` adds black point compensation for them, which this form
// could not reproduce.
std::optional<std::array<Primary, 3>> read_primaries(cmsHPROFILE profile) {
  if (cmsGetColorSpace(profile) != cmsSigRgbData || cmsGetPCS(profile) != cmsSigXYZData ||
      cmsGetDeviceClass(profile) == cmsSigOutputClass) {
    return std::nullopt;
  }
  // A table takes precedence over the primaries.
  for (const auto table : {cmsSigAToB0Tag, cmsSigAToB1Tag, cmsSigDToB1Tag}) {
    if (cmsIsTag(profile, table)) return std::nullopt;
  }
  constexpr std::pair<cmsTagSignature, cmsTagSignature> kTags[] = {
      {cmsSigRedTRCTag, cmsSigRedColorantTag},
      {cmsSigGreenTRCTag, cmsSigGreenColorantTag},
      {cmsSigBlueTRCTag, cmsSigBlueColorantTag}};
  std::array<Primary, 3> primaries;
  for (size_t i = 0; i < 3; ++i) {
    const auto* curve = static_cast<const cmsToneCurve*>(cmsReadTag(profile, kTags[i].first));
    const auto* xyz = static_cast<const cmsCIEXYZ*>(cmsReadTag(profile, kTags[i].second));
    // The library owns what `cmsReadTag` returns and frees it with the profile, which closes when
    // `create` returns, so the curve must be copied. A missing tag reads as null, and so does its
    // copy.
    primaries[i].curve.reset(cmsDupToneCurve(curve));
    if (!primaries[i].curve || xyz == nullptr) return std::nullopt;
    primaries[i].light =
        kD50XyzToSrgb *
        Triple{static_cast<float>(xyz->X), static_cast<float>(xyz->Y), static_cast<float>(xyz->Z)};
  }
  return primaries;
}

}  // namespace

struct ICCProfile::Transform {
  TransformHandle to_xyz;
  std::optional<std::array<Primary, 3>> primaries;
  uint8_t num_components;
  bool is_lab;
};

std::optional<ICCProfile> ICCProfile::create(support::Bytes data, size_t claimed_components) {
  memory_left = kMaxMemoryPerProfile;
  has_run_out = false;
  // A size beyond 32 bits is capped instead of wrapping round to a small one.
  const ProfileHandle profile(cmsOpenProfileFromMemTHR(
      context(), data.data(), support::saturate_cast<cmsUInt32Number>(data.size())));
  // Must come before the null check: running out of real memory says nothing about the profile and
  // throws, whereas exceeding the budget counts as an unusable profile.
  if (has_run_out) throw std::bad_alloc();
  if (!profile) return std::nullopt;
  const cmsColorSpaceSignature space = cmsGetColorSpace(profile.get());
  const uint8_t count = component_count(space);
  if (count == 0) {
    LOG_WARN("unsupported ICC profile color space {}", signature_at(data, kDataSpaceField));
    return std::nullopt;
  }
  if (count != claimed_components) {
    LOG_WARN("ICCBased /N={} does not match embedded ICC profile component count {}; using profile",
             claimed_components, count);
  }
  TransformHandle to_xyz = create_transform(profile.get(), count);
  // Charges all that the library requested so far, including blocks it has already freed, and does
  // so even if no transform came out.
  support::spend_memory(kMaxMemoryPerProfile - memory_left);
  if (has_run_out) throw std::bad_alloc();
  if (!to_xyz) return std::nullopt;
  return ICCProfile(std::make_shared<const Transform>(
      Transform{std::move(to_xyz), read_primaries(profile.get()), count, space == cmsSigLabData}));
}

// Reads only the header and needs all three signatures, so data under 56 bytes never passes.
bool ICCProfile::is_flagged_srgb(support::Bytes data) {
  return signature_at(data, kMagicField) == "acsp" &&
         signature_at(data, kDataSpaceField) == "RGB " && signature_at(data, kModelField) == "sRGB";
}

uint8_t ICCProfile::num_components() const { return transform_->num_components; }
bool ICCProfile::is_lab() const { return transform_->is_lab; }

// Takes the number of colours from `rgb` alone, so `components` must hold that many whole colours.
// 150 colours run as batches of 64, 64 and 22.
void ICCProfile::convert_f32(std::span<const float> components, support::MutableBytes rgb) const {
  constexpr size_t kBatch = 64;
  constexpr uint64_t kWorkPerColor = 1000;
  std::array<float, 4 * kBatch> source;
  std::array<Triple, kBatch> xyz;
  const SrgbEncoder& encoder = SrgbEncoder::instance();
  const size_t n = num_components();
  const size_t total = rgb.size() / 3;
  for (size_t first = 0; first < total; first += kBatch) {
    const size_t count = std::min(kBatch, total - first);
    for (size_t i = 0; i < count * n; ++i) {
      float value = components[first * n + i];
      // Lab arrives in its own units, but the transform's format wants 0 to 1. Lab has three
      // components and each batch starts on a whole colour, so `i % 3 == 0` picks out L*.
      if (is_lab()) value = (i % 3 == 0 ? kLightnessRange : kChromaRange).fraction_of(value);
      source[i] = Interval{}.clamp(value);
    }
    // Charged before the batch is converted: 64,000 units for a full one.
    support::spend_work(kWorkPerColor * count);
    cmsDoTransform(transform_->to_xyz.get(), source.data(), xyz.data(), count);
    for (size_t i = 0; i < count; ++i) {
      encoder.encode(kD50XyzToSrgb * xyz[i], &rgb[3 * (first + i)]);
    }
  }
}

// Gives nothing for a profile without usable primaries. Otherwise each channel scales the light of
// its primary by its curve: with gamma 2, a value of 0.5 adds a quarter of that light.
// `transform_` must outlive any use of the lambda, which reads the curves through it.
std::optional<MatrixShaper> ICCProfile::matrix_shaper() const {
  if (!transform_->primaries) return std::nullopt;
  return MatrixShaper([&](size_t channel, float value) {
    const auto& [curve, light] = (*transform_->primaries)[channel];
    const float amount = cmsEvalToneCurveFloat(curve.get(), value);
    return Triple{light[0] * amount, light[1] * amount, light[2] * amount};
  });
}

}  // namespace pdf_interpret
