#pragma once

#include <memory>
#include <optional>

#include "base/geometry/affine.h"
#include "draw/pdf-interpret/cache.h"
#include "draw/pdf-interpret/color/color.h"

namespace pdf_syntax {
class Resources;
}

namespace pdf_interpret {

class Context;
class Device;

enum class MaskType : uint8_t { Alpha, Luminosity };

// The soft mask of the graphics state (ISO 32000-1, 11.6.5.2), fixed where it was set. A cheap
// handle to an immutable value, which may be interpreted only while the page's context lives.
class SoftMask {
 public:
  using TransferTable = std::array<uint8_t, 256>;

  // From the /SMask dictionary of an ExtGState, under the context's current matrix and clip.
  static std::optional<SoftMask> create(const pdf_syntax::Dict& dict, Context& context,
                                        const pdf_syntax::Resources& resources);

  // Draws the mask's group, in the device space of the content that set it. Draws nothing if this
  // mask is being drawn already.
  void interpret(Device& device) const;

  MaskType mask_type() const;
  // The opaque backdrop of the group: black, unless a luminosity mask has a /BC.
  const Color& background_color() const;
  // What /TR makes of each mask value, or null if it changes none.
  const TransferTable* transfer_function() const;
  // In device space. Nothing outside is painted through this mask.
  const geometry::Rect& bbox() const;
  // The part of `bbox` in which the group can draw; elsewhere only the backdrop shows.
  geometry::Rect group_bounds() const;
  // Equal for masks that render alike.
  CacheKey cache_key() const;

 private:
  struct Repr;
  explicit SoftMask(std::shared_ptr<const Repr> repr) : repr_(std::move(repr)) {}

  std::shared_ptr<const Repr> repr_;
};

}  // namespace pdf_interpret
