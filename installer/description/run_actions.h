#pragma once

#include <string_view>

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
    bool needsText = true; // without one it does nothing
};

inline constexpr NamedRunAction runActions[] = {
    {"OpenDocument", RunAction::openDocument}, {"OpenURL", RunAction::openUrl},
    {"RunProgram", RunAction::runProgram},     {"RunProgramEx", RunAction::runProgramEx, false},
    {"CopyFile", RunAction::copyFile},         {"Registry", RunAction::registry, false},
    {"RemoveFile", RunAction::removeFile},     {"RemoveDir", RunAction::removeFolder},
    {"CreateFile", RunAction::createFile},     {"ChangeOwner", RunAction::changeOwner},
};
