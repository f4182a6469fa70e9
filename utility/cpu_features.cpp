/*
 * Asks the processor through CPUID which instruction sets it has and packs the answers into a
 * mask. An entry's index in the table is its bit in that mask, so the table's order, the required
 * mask and the callers' bits depend on one another. The check compares a mask with the required
 * one and words a message about what is missing.
 */
#include "utility/cpu_features.h"

#include "utility/text_buffer.h"

#include <cpuid.h>

#include <iterator>

namespace TUtils {

namespace {

struct Registers {
    unsigned eax = 0, ebx = 0, ecx = 0, edx = 0;
};

struct Feature {
    const char* name;
    unsigned leaf;
    unsigned Registers::*place;
    unsigned bits;
};

constexpr Feature features[] = {
    {"SSE", 1, &Registers::edx, 1 << 25},         {"SSE2", 1, &Registers::edx, 1 << 26},
    {"SSE3", 1, &Registers::ecx, 1 << 0},         {"SSSE3", 1, &Registers::ecx, 1 << 9},
    {"SSE4.1", 1, &Registers::ecx, 1 << 19},      {"SSE4.2", 1, &Registers::ecx, 1 << 20},
    {"POPCNT", 1, &Registers::ecx, 1 << 23},      {"SSE4a", 0x80000001, &Registers::ecx, 1 << 6},
    {"AVX", 1, &Registers::ecx, 1 << 28},         {"AVX2", 7, &Registers::ebx, 1 << 5},
    {"BMI", 7, &Registers::ebx, 1 << 3 | 1 << 8},
};
constexpr int required = 0x3f;

} // namespace

int cpuFeatureMask(int wanted)
{
    int found = 0;
    for (int bit = 0; bit < static_cast<int>(std::size(features)); bit++) {
        const Feature& feature = features[bit];
        // Fresh zeros for each entry, so one that wasn't wanted is never reported.
        Registers r;
        // Fails, and leaves zeros, for leaves that the processor doesn't have.
        if (wanted >> bit & 1) __get_cpuid_count(feature.leaf, 0, &r.eax, &r.ebx, &r.ecx, &r.edx);
        // BMI has two bits, 3 and 8, and counts only when both are set.
        if ((r.*feature.place & feature.bits) == feature.bits) found |= 1 << bit;
    }
    return found;
}

int checkCpuFeatures(char* message, int size)
{
    return checkCpuFeatures(cpuFeatureMask(required), message, size);
}

int checkCpuFeatures(int supported, char* message, int size)
{
    if ((supported & required) == required) return 0;
    // The text with both masks takes 68 characters and a NUL, so it just fits into 69 bytes.
    if (message && size <= 69) {
        formatToBuffer(message, size, "Incompatible CPU detected! (supported: %08x, required: %08x)",
                       supported, required);
    } else if (message) {
        char names[256] = "";
        // Ends above the highest required bit. The required bits must have no gaps, or a feature
        // in a gap would be named too.
        for (int bit = 0; required >> bit; bit++) {
            if (supported >> bit & 1) continue;
            if (*names) appendStringN(names, ", ", sizeof names);
            appendStringN(names, features[bit].name, sizeof names);
        }
        formatToBuffer(message, size, "Incompatible CPU detected! Missing instruction sets: %s", names);
    }
    return -2;
}

} // namespace TUtils
