#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>

#include "base/support/bytes.h"
#include "draw/pdf-interpret/color/matrix_shaper.h"

namespace pdf_interpret {

// An ICC profile and its transform to sRGB, by Little CMS. Copies share them; safe to call from
// any thread.
//
// The library is not asked to precompute anything, which would take milliseconds where a page
// often needs a single colour. Images go through a MatrixShaper or a ColorGrid instead.
class ICCProfile {
 public:
  // Nothing for a damaged profile, or one that has not 1, 3 or 4 components. The profile's own
  // count holds over `claimed_components`.
  static std::optional<ICCProfile> create(support::Bytes data, size_t claimed_components);

  // Whether the header says that this is sRGB. Nothing else is read.
  static bool is_flagged_srgb(support::Bytes data);

  uint8_t num_components() const;
  // The components of a Lab profile are L*, a* and b*; all others run from 0 to 1.
  bool is_lab() const;

  // The buffers hold the same number of colours.
  void convert_f32(std::span<const float> components, support::MutableBytes rgb) const;

  // Nothing unless the profile consists of three curves and three primaries.
  std::optional<MatrixShaper> matrix_shaper() const;

 private:
  struct Transform;
  explicit ICCProfile(std::shared_ptr<const Transform> transform)
      : transform_(std::move(transform)) {}

  std::shared_ptr<const Transform> transform_;
};

}  // namespace pdf_interpret
