#pragma once

#include "installer/description/vocabulary.h"

// What a description may have done beside its files, in an element of its own or on a page.
enum class RunAction {
    openDocument,
    openUrl,
    runProgram,
    runProgramEx,
    copyFile,
    registry,
    removeFile,
    removeFolder,
    createFile,
    changeOwner
};

struct NamedRunAction {
    std::string_view name;
    RunAction action;
    std::string_view attributes; // besides those of all, written as in vocabulary.h
    bool needsText = true;       // without one it does nothing
};

namespace vocabulary {
constexpr std::string_view program =
    "Arguments WorkDir/ Wait? Asynchronous? AsRoot? ErrorOutput? ProgressUpdate ./";
}

inline constexpr NamedRunAction runActions[] = {
    {"OpenDocument", RunAction::openDocument, vocabulary::program},
    {"OpenURL", RunAction::openUrl, vocabulary::program},
    {"RunProgram", RunAction::runProgram, vocabulary::program},
    {"RunProgramEx", RunAction::runProgramEx, vocabulary::program, false},
    {"CopyFile", RunAction::copyFile, "Dest/ ./"},
    {"Registry", RunAction::registry, "", false},
    {"RemoveFile", RunAction::removeFile, "./"},
    {"RemoveDir", RunAction::removeFolder, "./"},
    {"CreateFile", RunAction::createFile, "Dest/ FileMod ExpandVarsInFile? StripExeExt?"},
    {"ChangeOwner", RunAction::changeOwner, ""},
};

// What the readers of actions ask for: names from here, or those that all readers may use. It isn't in
// vocabulary.h, on which the whole installer depends: a new action builds a few files.
template <vocabulary::Kind kind>
class ActionName : public vocabulary::Name<kind>
{
  public:
    consteval ActionName(const char* name) : vocabulary::Name<kind>(name, isKnown(name)) {}

  private:
    static consteval bool isKnown(std::string_view name)
    {
        const auto has = [&](const NamedRunAction& known) {
            return kind == vocabulary::Kind::element
                       ? known.name == name
                       : vocabulary::has(known.attributes, name, " ", vocabulary::attributeEnds);
        };
        return vocabulary::knows(kind, name) || std::ranges::any_of(runActions, has);
    }
};
using ActionElement = ActionName<vocabulary::Kind::element>;
using ActionAttribute = ActionName<vocabulary::Kind::attribute>;
