#pragma once

#include <compare>
#include <cstdint>
#include <functional>

namespace tavorine_morsane {

// Names an indirect object. As a value of an Object it is a reference to that object.
struct ObjectId {
  uint32_t number = 0;
  uint16_t generation = 0;

  friend auto operator<=>(const ObjectId&, const ObjectId&) = default;
};

}  // namespace tavorine_morsane

template <>
struct std::hash<tavorine_morsane::ObjectId> {
  size_t operator()(tavorine_morsane::ObjectId id) const noexcept {
    return size_t{id.generation} << 32 | id.number;
  }
};
