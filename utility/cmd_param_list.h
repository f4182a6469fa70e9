#pragma once

#include "utility/grow_array.h"

#include <cstdint>

namespace TUtils {

class ProgressCallback;

// One option of the command line. Its value is null when there was none.
class CmdParam
{
  public:
    CharString name;
    CharString value;

    bool nameIs(const char* other) const; // without regard to case
    // 1 when the parameter has this name; its value is copied then, cut to fit.
    int getString(const char* name, char* buffer, int capacity) const;
    // 1 when the value is a whole decimal number. Otherwise the reporter, if there is one, is told.
    int getInt(std::int32_t* output, ProgressCallback* reporter = nullptr) const;
};

// The options in their order: -a=1 --b 2 -c.
class CmdParamList : public GrowArray<CmdParam>
{
  public:
    // 0, or -1 at a value that no option waits for; what was read before it stays.
    int parse(const CharStringArray& arguments);
    // The first parameter of this name behind index `after`, or -1. Case doesn't matter.
    int find(const char* name, int after = -1) const;
};

} // namespace TUtils
