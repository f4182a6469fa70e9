#pragma once

#include "installer/engine/limited_text.h"
#include "utility/grow_array.h"

class InstallerUI;

// The failures of a run, line by line, for the report at its end.
class TextLineList
{
  public:
    void add(const char* text); // nothing for a null text
    int getCount() const { return lines_.length(); }
    const char* line(int index) const { return lines_[index].c_str(); }
    // Gives every line to the interface's report area, under a heading if there is one.
    void fillListControl(InstallerUI* ui, const char* heading) const;

  private:
    TUtils::GrowArray<PathText> lines_{-1};
};
