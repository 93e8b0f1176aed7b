/*
 * Classifies colour spaces by the device space they name, as bits of a DeviceSet. The overloads of
 * device_kind reduce a name, an array or a dictionary entry to one name, which is looked up in
 * kDeviceSpaces. Whatever cannot be reduced that way gives 0.
 */
#include "verify/pdf-compliance/check/colour/spaces.h"

#include "verify/pdf-compliance/check/lookup.h"

namespace pdf_compliance::check {
namespace {

DeviceSet kind_of_name(const std::optional<Object>& space) {
  const Name* name = space ? space->get_if<Name>() : nullptr;
  const DeviceSpace* device = name ? find_device_space(*name) : nullptr;
  return device ? device->bit : 0;
}

}  // namespace

const DeviceSpace* find_device_space(std::string_view name) {
  for (const DeviceSpace& space : kDeviceSpaces) {
    if (space.name == name) return &space;
  }
  return nullptr;
}

const DeviceSpace* named_device_space(Context& ctx, const Dict& dict, std::string_view key) {
  const auto name = ctx.get<Name>(dict, key);
  return name ? find_device_space(*name) : nullptr;
}

DeviceSet device_kind(Context& ctx, const Object& space) {
  const Array* array = space.get_if<Array>();
  if (!array) return kind_of_name(space);
  // Looks one level deep: [/Separation /Spot /DeviceCMYK f] gives kCmyk, but an Indexed space
  // whose base is a Separation array gives 0, since only a name is accepted there.
  if (const auto alternate = alternate_space(ctx, *array)) return kind_of_name(alternate);
  return kind_of_name(element(ctx, *array, family_of(*array) == "Indexed" ? 1 : 0));
}

DeviceSet device_kind(Context& ctx, const Dict& dict, std::string_view key) {
  const auto space = ctx.get(dict, key);
  return space ? device_kind(ctx, *space) : 0;
}

std::optional<Object> alternate_space(Context& ctx, const Array& space) {
  if (!is_one_of(family_of(space), {"Separation", "DeviceN"})) return std::nullopt;
  return element(ctx, space, 2);
}

}  // namespace pdf_compliance::check
