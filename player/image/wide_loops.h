#pragma once

#include <cstddef>

// Stands before a function whose loops are worth wider registers: the function is compiled a second time for
// AVX2, and the program picks one when it starts. Both give the same results, to the last bit.
#if defined(ZANTOR_SANITIZED)
#define WIDE_LOOPS // the choice happens before the sanitizers are ready
#else
#define WIDE_LOOPS __attribute__((target_clones("avx2", "default")))
#endif

namespace img {

// body(i) for 0 to count - 1, several at a time: what it writes at i may only depend on what stands at i. A
// destination may thus be the very same run as a source, but not one that is shifted against it.
template <class Body>
[[gnu::always_inline]] inline void each_value(std::size_t count, Body body)
{
#pragma GCC ivdep
    for (std::size_t i = 0; i < count; ++i)
        body(i);
}

} // namespace img
