#pragma once

namespace TUtils {

// Bits for SSE, SSE2, SSE3, SSSE3, SSE4.1, SSE4.2, POPCNT, SSE4a, AVX, AVX2 and BMI, in this order.
int cpuFeatureMask(int wanted);

// 0 when the processor has all that our programs need, SSE to SSE4.2. Else -2, and the message says what is
// missing; it may be null.
int checkCpuFeatures(char* message, int size);
int checkCpuFeatures(int supported, char* message, int size); // for a processor with these bits

} // namespace TUtils
