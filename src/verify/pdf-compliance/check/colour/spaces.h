// Colour spaces as they are written, and the three that depend on a device.
#pragma once

#include "verify/pdf-compliance/check/context.h"

namespace pdf_compliance::check {

// One bit for each of kDeviceSpaces.
using DeviceSet = unsigned;
inline constexpr DeviceSet kRgb = 1;
inline constexpr DeviceSet kCmyk = 2;
inline constexpr DeviceSet kGray = 4;

struct DeviceSpace {
  DeviceSet bit;
  std::string_view name;
  std::string_view abbreviation;  // in an inline image
  std::string_view default_key;
  int components;
  std::string_view remedy;    // for messages: what would have covered it
  std::string_view mismatch;  // for messages: what an unsuitable profile is
};

// In the order in which they are reported.
inline constexpr DeviceSpace kDeviceSpaces[] = {
    {kRgb, "DeviceRGB", "RGB", "DefaultRGB", 3, "DefaultRGB or matching OutputIntent", "not RGB"},
    {kCmyk, "DeviceCMYK", "CMYK", "DefaultCMYK", 4, "DefaultCMYK or matching OutputIntent",
     "not CMYK"},
    {kGray, "DeviceGray", "G", "DefaultGray", 1, "DefaultGray or OutputIntent", "incompatible"},
};

// Null unless that is the full name of one.
const DeviceSpace* find_device_space(std::string_view name);
// The same for the value of a key.
const DeviceSpace* named_device_space(Context& ctx, const Dict& dict, std::string_view key);

// The device space that a name or an array is, or has as its immediate base or alternate, if any.
DeviceSet device_kind(Context& ctx, const Object& space);
DeviceSet device_kind(Context& ctx, const Dict& dict, std::string_view key);

// The first element, or the empty name.
inline Name family_of(const Array& space) {
  spend_work(space.raw_text().size());
  return space.get<Name>(0).value_or(Name());
}

// Like `Array::get`, but resolves as `Context::get` does.
template <typename T = Object>
std::optional<T> element(Context& ctx, const Array& array, size_t index) {
  auto elements = array.flex_iter();
  while (index > 0 && elements.skip()) --index;
  const auto written = elements.next_raw();
  return written ? read_as<T>(ctx.resolve(*written)) : std::nullopt;
}

// The alternate of a Separation or DeviceN space, and nothing for any other.
std::optional<Object> alternate_space(Context& ctx, const Array& space);

}  // namespace pdf_compliance::check
