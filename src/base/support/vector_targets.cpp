// What Highway's headers want to know of the processor. Its shared library tells that too, but each
// time it is loaded it spends 3 ms on the resolution of a timer that nobody here reads.
#include <hwy/targets.h>

namespace hwy {
namespace {

int64_t targets_for_test = 0;

int64_t detect_targets() {
  int64_t targets = HWY_STATIC_TARGET;
#if HWY_ARCH_X86
  __builtin_cpu_init();
  const auto add = [&](int64_t target, bool is_supported) {
    if (is_supported) targets |= target;
  };
  // Every processor with these has the rest of its level as well.
  add(HWY_SSSE3, __builtin_cpu_supports("ssse3"));
  add(HWY_SSE4, __builtin_cpu_supports("sse4.2") && __builtin_cpu_supports("aes") &&
                    __builtin_cpu_supports("pclmul"));
  add(HWY_AVX2, __builtin_cpu_supports("avx2") && __builtin_cpu_supports("fma") &&
                    __builtin_cpu_supports("bmi") && __builtin_cpu_supports("bmi2"));
  add(HWY_AVX3, __builtin_cpu_supports("avx512vl") && __builtin_cpu_supports("avx512bw") &&
                    __builtin_cpu_supports("avx512dq") && __builtin_cpu_supports("avx512cd"));
#endif
  return targets;
}

}  // namespace

int64_t SupportedTargets() { return targets_for_test != 0 ? targets_for_test : detect_targets(); }

void SetSupportedTargetsForTest(int64_t targets) {
  targets_for_test = targets;
  GetChosenTarget().DeInit();
}

ChosenTarget& GetChosenTarget() {
  static constinit ChosenTarget chosen;
  return chosen;
}

}  // namespace hwy
