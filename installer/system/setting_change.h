#pragma once

#include "platform/registry.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// A change of something that has one value: an environment variable, a key of an INI file, a value of the
// registry. It is taken back only while the value still is what was written.
//
// Its record is what the action log says of it behind the line's first word. The first line is the one that
// installers have always written, the second one (see undo_record.h) says all:
//
//   REPLACE <tab> HOST <tab> old value
//   WROTE <tab> time <tab> value <tab> HOST <tab> 1:new value <tab> 1:old value
struct SettingChange {
    enum class Kind { variable, ini, registry };
    // What is new. The later ones have the earlier ones in them.
    enum class Created { value, key, section, file };

    // None for other records, such as those of texts that were added to a list.
    static std::optional<SettingChange> read(Kind kind, std::string_view record);
    std::string record() const;
    bool isSamePlace(const SettingChange& other) const;
    bool isInSameFile(const SettingChange& other) const; // of INI files
    std::string name() const;                            // of the place, for people
    // Something that was there already, and is of use to the product.
    bool isNothingNew() const { return old && old == written; }
    bool isInEffect() const;                    // what was written is there
    std::optional<std::string> current() const; // of a variable or the registry: what is there now

    Kind kind = Kind::variable;
    std::vector<std::string> place;     // a name; a file, a section and a key; a root, a path and a name
    std::optional<std::string> old;     // as the INI file has it, else see registryField()
    std::optional<std::string> written; // none in the logs of earlier installers
    Created created = Created::key;     // counts without an old value
    std::int64_t time = 0;

  private:
    std::optional<std::string> valueIn(const platform::registry_key& key) const;
};

// A text in the list that a variable holds: one that was added, or that was there already and is of use.
//
//   ADD <tab> PATH <tab> /opt/tools
//
//   NONE
//   WROTE <tab> time <tab> listed <tab> PATH <tab> /opt/tools
struct ListedText {
    static std::optional<ListedText> read(std::string_view record);
    std::string record() const;

    std::string variable;
    std::string text; // with a ';' at its end if it was put in front of others
    bool isNew = true;
};
