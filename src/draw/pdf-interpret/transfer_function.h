#pragma once

#include <memory>
#include <optional>

#include "draw/pdf-interpret/cache.h"
#include "draw/pdf-interpret/color/rgba.h"

namespace pdf_interpret {

// The /TR or /TR2 of the graphics state, applied to colours after their conversion to RGB. A cheap
// handle to an immutable value.
class ActiveTransferFunction {
 public:
  // From one function, or from an array of four of which the last, for black, has no effect.
  static std::optional<ActiveTransferFunction> create(const pdf_syntax::Object& object,
                                                      const WarningSink& sink);

  // Maps red, green and blue, unclamped; a function that fails leaves its component as it is.
  Rgba apply(Rgba color) const;
  // The same for interleaved 8-bit RGB.
  void apply(support::MutableBytes rgb) const;

  CacheKey cache_key() const;

 private:
  struct Repr;
  explicit ActiveTransferFunction(std::shared_ptr<const Repr> repr) : repr_(std::move(repr)) {}

  std::shared_ptr<const Repr> repr_;
};

}  // namespace pdf_interpret
