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
    std::string_view attributes; // besides those of all; see vocabulary.h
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
