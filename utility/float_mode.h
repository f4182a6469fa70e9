#pragma once

#ifdef __SSE__
#include <xmmintrin.h>
#endif

namespace TUtils {

// Numbers too small for full precision count as 0, which spares pixel loops their slow path, and no operation
// traps. Holds for the calling thread until somebody changes it.
inline void useFastFloats()
{
#ifdef __SSE__
    constexpr unsigned int seen_exceptions = 0x3f;
    constexpr unsigned int flush_and_mask_all = 0x9fc0;
    const unsigned int mode = _mm_getcsr();
    const unsigned int fast = (mode & ~seen_exceptions) | flush_and_mask_all;
    if (mode != fast) _mm_setcsr(fast);
#endif
}

// The same until the end of the scope.
class FastFloatScope
{
  public:
    FastFloatScope() { useFastFloats(); }
    FastFloatScope(const FastFloatScope&) = delete;
    FastFloatScope& operator=(const FastFloatScope&) = delete;
#ifdef __SSE__
    ~FastFloatScope()
    {
        if (_mm_getcsr() != before_) _mm_setcsr(before_);
    }

  private:
    unsigned int before_ = _mm_getcsr();
#endif
};

} // namespace TUtils
