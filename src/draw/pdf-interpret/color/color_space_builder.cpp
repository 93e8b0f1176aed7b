// Reads colour spaces from their PDF objects.
#include <algorithm>

#include "base/support/checked.h"
#include "base/support/log.h"
#include "draw/pdf-interpret/cache.h"
#include "draw/pdf-interpret/color/color_space.h"
#include "draw/pdf-interpret/color/color_space_type.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_interpret {
namespace {

using pdf_syntax::Array;
using pdf_syntax::Dict;
using pdf_syntax::FlexArrayIter;
using pdf_syntax::Name;
using pdf_syntax::Object;
using pdf_syntax::Stream;
using Kind = ColorSpace::Kind;
using Built = std::optional<ColorSpace>;

// Counts every call of `build` along a chain, the final name included, so up to 31 arrays may wrap
// a device name. Without it, a space that refers to itself, as in object 3 holding `[/Indexed 3 0
// R 0 <00>]`, would recurse without end.
constexpr int kMaxSpaceNesting = 32;

// The space that a profile gives.
struct ProfileSpace {
  ColorSpace space;
  // Length of the decoded profile, or 0 for one flagged as sRGB, which is held as plain DeviceRGB.
  size_t profile_size;

  size_t memory_size() const { return profile_size; }
};

// Leaves the default in place of an entry that is missing or has another shape.
template <typename T>
void read_entry(const Dict& dict, std::string_view key, T& value) {
  // `value` supplies the fallback as well as taking the result, so the defaults live in the member
  // initialisers of the space's struct.
  value = dict.get<T>(key).value_or(value);
}

CalGray read_cal_gray(const Dict& dict) {
  CalGray space;
  read_entry(dict, "WhitePoint", space.white_point);
  read_entry(dict, "Gamma", space.gamma);
  return space;
}

CalRgb read_cal_rgb(const Dict& dict) {
  CalRgb space;
  read_entry(dict, "WhitePoint", space.white_point);
  read_entry(dict, "BlackPoint", space.black_point);
  read_entry(dict, "Matrix", space.matrix);
  read_entry(dict, "Gamma", space.gamma);
  return space;
}

// The array lists a_min, a_max, b_min, b_max: `[-60 60 0 100]` lets a* run from -60 to 60 and b*
// from 0 to 100. Without it both keep the defaults of `Lab`.
Lab read_lab(const Dict& dict) {
  const auto range = dict.get<std::array<float, 4>>("Range");
  if (!range) return {};
  const auto [a_min, a_max, b_min, b_max] = *range;
  return {{a_min, a_max}, {b_min, b_max}};
}

}  // namespace

// Builds one space. No space names more than one other, so nesting forms a chain.
class ColorSpaceBuilder {
 public:
  ColorSpaceBuilder(Cache& cache, const WarningSink& warning_sink)
      : cache_(cache), warning_sink_(warning_sink) {}

  Built build(const std::optional<Object>& object) {
    // `depth_` is never lowered again, which is right only while a builder serves a single chain;
    // `ColorSpace::create` makes a new one for each object.
    if (!object || ++depth_ > kMaxSpaceNesting) return std::nullopt;
    if (const auto* name = object->get_if<Name>()) return ColorSpace::from_name(*name);
    const auto* array = object->get_if<Array>();
    if (array == nullptr) return std::nullopt;
    FlexArrayIter elements = array->flex_iter();
    const auto family = elements.next<Name>();
    return family ? build_family(*family, elements) : std::nullopt;
  }

 private:
  static ColorSpace make(Kind kind, uint8_t num_components, ColorSpaceType::Model model) {
    return {kind, num_components, std::make_shared<const ColorSpaceType>(std::move(model))};
  }

  Built build_family(const Name& family, FlexArrayIter& elements) {
    if (family == "ICCBased") return build_icc_based(elements);
    if (family == "Indexed" || family == "I") return build_indexed(elements);
    if (family == "Separation") return build_separation(elements);
    if (family == "DeviceN") return build_device_n(elements);
    if (family == "Pattern") {
      // A missing or unreadable underlying space becomes DeviceRGB, so this family never fails.
      // `[/Pattern]` thus equals the bare name.
      return build(elements.next<Object>()).value_or(ColorSpace::device_rgb()).under_pattern();
    }
    if (family == "CalGray" || family == "CalRGB" || family == "Lab") {
      const auto dict = elements.next<Dict>();
      // An empty dictionary will do and leaves the defaults, but `[/CalRGB]` without one is
      // refused.
      if (!dict) return std::nullopt;
      if (family == "CalGray") return make(Kind::CalGray, 1, read_cal_gray(*dict));
      if (family == "CalRGB") return make(Kind::CalRgb, 3, read_cal_rgb(*dict));
      return make(Kind::Lab, 3, read_lab(*dict));
    }
    // Handles a device name wrapped in an array, such as `[/DeviceRGB]`. Further elements are
    // ignored, so `[/CalCMYK <<>>]` is DeviceCMYK.
    Built device = ColorSpace::from_name(family);
    if (!device) LOG_WARN("unsupported color space: {}", family.as_str());
    return device;
  }

  // Tries the profile, then Alternate, then the device space with N components. Without N the
  // profile is not even loaded, and only Alternate can still give a space.
  Built build_icc_based(FlexArrayIter& elements) {
    const auto stream = elements.next<Stream>();
    if (!stream) return std::nullopt;
    const auto n = stream->dict().get<size_t>("N");
    if (const auto profile = n ? load_profile(*stream, *n) : nullptr) return profile->space;
    if (Built alternate = build(stream->dict().get("Alternate"))) return alternate;
    if (n == 1U) return ColorSpace::device_gray();
    if (n == 3U) return ColorSpace::device_rgb();
    if (n == 4U) return ColorSpace::device_cmyk();
    return std::nullopt;
  }

  // Profiles are known by their stream and by their bytes: a merged document often holds the same
  // one for each of its pages.
  std::shared_ptr<const ProfileSpace> load_profile(const Stream& stream, size_t n) {
    // The outer lookup by stream saves decoding again; the inner one by content hash saves parsing
    // a copy held in another stream. The inner key can leave out `n` because `n` affects only a
    // warning: the component count comes from the profile itself.
    const auto load = [&](const WarningSink& sink) -> std::shared_ptr<const ProfileSpace> {
      const auto data = decode_or_warn(stream, sink);
      if (!data) return nullptr;
      return cache_.get_or_insert_with<ProfileSpace>(support::hash128(*data),
                                                     [&] { return parse_profile(*data, n); });
    };
    return cache_.get_or_insert<ProfileSpace>(Cache::Store::Objects, cache_key(stream),
                                              warning_sink_, load);
  }

  static std::shared_ptr<const ProfileSpace> parse_profile(support::Bytes data, size_t n) {
    ProfileSpace result{ColorSpace::device_rgb(), 0};
    // A flagged profile never reaches the colour library and shares the fast path of DeviceRGB.
    if (!ICCProfile::is_flagged_srgb(data)) {
      const auto profile = ICCProfile::create(data, n);
      if (!profile) return nullptr;
      result = {make(Kind::ICCBased, profile->num_components(), *profile), data.size()};
    }
    return std::make_shared<const ProfileSpace>(std::move(result));
  }

  // `elements` is a cursor, so base, highest index and table must be read in this order. The index
  // must fit a byte, which limits a palette to 256 colours.
  Built build_indexed(FlexArrayIter& elements) {
    const Built base = build(elements.next<Object>());
    const auto hival = elements.next<uint8_t>();
    if (!base || !hival) return std::nullopt;
    auto lookup = read_lookup(elements.next<Object>().value_or(Object()));
    if (!lookup) return std::nullopt;

    // Colours that the table lacks are black, which not every space has at 0.
    const size_t count = *hival + 1;
    const Intervals decode = base->underlying().default_decode_arr(8);
    // Rounds up so that a partly given colour counts, its missing bytes being filled with 0. With
    // DeviceRGB, highest index 9 and 8 bytes, `count` is 10 and `known` is 3; the resize to 9
    // bytes adds the last blue. Surplus bytes are cut off.
    const size_t known = std::min(count, support::ceil_div(lookup->size(), decode.size()));
    lookup->resize(known * decode.size());
    std::vector<float> colors(lookup->size());
    for (size_t i = 0; i < colors.size(); ++i) {
      // Table bytes span the range of their component: over a Lab base, 255 means 100 for L* but
      // a_max for a*.
      colors[i] = decode[i % decode.size()].at((*lookup)[i], 255);
    }
    Indexed indexed{support::ByteVector(3 * count)};
    // Stops after the `known` colours, as `colors` holds no more, and leaves the rest of the
    // zeroed palette black.
    base->convert_f32(colors, indexed.palette);
    return make(Kind::Indexed, 1, std::move(indexed));
  }

  std::optional<support::ByteVector> read_lookup(const Object& object) {
    if (const auto* stream = object.get_if<Stream>()) return decode_or_warn(*stream, warning_sink_);
    if (const auto* text = object.get_if<pdf_syntax::String>()) {
      return support::to_vector(text->bytes());
    }
    return std::nullopt;
  }

  Built build_separation(FlexArrayIter& elements) {
    const auto colorant = elements.next<Name>();
    if (!colorant) return std::nullopt;
    return build_tinted(Kind::Separation, {&*colorant, 1}, elements);
  }

  Built build_device_n(FlexArrayIter& elements) {
    // A missing array counts as empty and is refused. The limit of 255 keeps the cast to `uint8_t`
    // in `build_tinted` exact.
    const auto colorants = elements.next<Array>().value_or(Array()).to_vector<Name>();
    if (colorants.empty() || colorants.size() > 255) return std::nullopt;
    return build_tinted(Kind::DeviceN, colorants, elements);
  }

  Built build_tinted(Kind kind, std::span<const Name> colorants, FlexArrayIter& elements) {
    const Built alternate = build(elements.next<Object>());
    if (!alternate) return std::nullopt;
    const auto tint = Function::create(elements.next<Object>().value_or(Object()), warning_sink_);
    if (!tint) return std::nullopt;
    const auto count = static_cast<uint8_t>(colorants.size());
    // One real colorant is enough to leave marks, so `[/None /Cyan]` is not none.
    const bool is_none = std::ranges::all_of(colorants, [](const Name& n) { return n == "None"; });
    return make(kind, count, Tinted{*alternate, *tint, count, is_none});
  }

  Cache& cache_;
  const WarningSink& warning_sink_;
  int depth_ = 0;
};

Built ColorSpace::from_name(std::string_view name) {
  if (name == "DeviceGray" || name == "G") return device_gray();
  if (name == "DeviceRGB" || name == "RGB") return device_rgb();
  if (name == "DeviceCMYK" || name == "CMYK" || name == "CalCMYK") return device_cmyk();
  if (name == "Pattern") return device_rgb().under_pattern();
  return std::nullopt;
}

// Names skip the cache, as they cost nothing to build. For arrays, the cached space is copied out
// and shares its `type_`, and with it the conversion tables that are filled on first use. Spaces
// nested inside are built in place and get no entry of their own.
Built ColorSpace::create(const Object& object, Cache& cache, const WarningSink& warning_sink) {
  if (const auto* name = object.get_if<Name>()) return from_name(*name);
  const auto space = cache.get_or_insert<ColorSpace>(
      Cache::Store::Objects, cache_key(object), warning_sink, [&](const WarningSink& sink) {
        const Built built = ColorSpaceBuilder(cache, sink).build(object);
        return built ? std::make_shared<const ColorSpace>(*built) : nullptr;
      });
  return space ? Built(*space) : std::nullopt;
}

}  // namespace pdf_interpret
