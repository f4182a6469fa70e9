#pragma once

#include "installer/description/description.h"
#include "tools/pack_installer/described_names.h"

// Whether a variable is computed anew when those in its text change.
bool followsOthers(const DescriptionElement& value);

// Why a text of a description leads nowhere.
struct PlaceFault {
    std::string text;        // empty for a place, and where only the machine tells
    bool isNotation = false; // it has [NAME] where variables are $NAME, or the other way round
    bool isSure = true;      // nothing else gives the variable a value
    bool isValue = false;    // of a variable; "none" may stand for one that isn't there
};

// A place begins with "/", a drive, or a variable that does so.
class Places
{
  public:
    // Another installer may set the variables of a part.
    Places(const Description& description, const DescribedNames& names, bool isPart)
        : description_(description), names_(names), isPart_(isPart)
    {
    }
    PlaceFault faultOf(std::string_view text) const { return faultOf(text, '[', "", deepest); }
    PlaceFault faultOfValue(const DescriptionElement& value) const { return faultOfValue(value, deepest); }

  private:
    static constexpr int deepest = 5; // variables may name each other in a circle

    // `sign` is that of variables here, `owner` the one whose text this is.
    PlaceFault faultOf(std::string_view text, char sign, std::string_view owner, int depth) const;
    PlaceFault faultOfVariable(std::string_view name, int depth) const;
    PlaceFault faultOfValue(const DescriptionElement& value, int depth) const;

    const Description& description_;
    const DescribedNames& names_;
    const bool isPart_;
};
