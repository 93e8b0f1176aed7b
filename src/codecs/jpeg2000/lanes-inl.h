// Included once for each instruction level, after <hwy/highway.h>.
#if defined(TAVORINE_JPEG2000_LANES_INL_H) == defined(HWY_TARGET_TOGGLE)
#ifdef TAVORINE_JPEG2000_LANES_INL_H
#undef TAVORINE_JPEG2000_LANES_INL_H
#else
#define TAVORINE_JPEG2000_LANES_INL_H
#endif

#include <hwy/highway.h>

HWY_BEFORE_NAMESPACE();
namespace tavorine_jpeg2000::HWY_NAMESPACE {

namespace hn = hwy::HWY_NAMESPACE;

// Covers `count` values with calls of `step(tag, index)`: whole vectors, then single values.
template <typename T = float, typename Step>
HWY_INLINE void for_each_vector(size_t count, Step step) {
  constexpr hn::CappedTag<T, 32 / sizeof(T)> kWhole;
  size_t i = 0;
  for (; i + hn::Lanes(kWhole) <= count; i += hn::Lanes(kWhole)) step(kWhole, i);
  for (; i < count; ++i) step(hn::CappedTag<T, 1>(), i);
}

}  // namespace tavorine_jpeg2000::HWY_NAMESPACE
HWY_AFTER_NAMESPACE();

#endif
