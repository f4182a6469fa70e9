#pragma once

#include "utility/char_string.h"

#include <vector>

enum RunFlags {
    runOpenDocument = 0x01, // a file or an address, with the program that is meant for it
    runWait = 0x02,         // until it ends; its exit code counts
    runAsRoot = 0x04,
    runAsynchronous = 0x08, // the interface stays alive meanwhile
    runUpdateProgress = 0x10,
    runNoErrorOutput = 0x20,
    runVerbatim = 0x40, // the file is a command line of its own
    runReadOutput = 0x80
};

struct EnvironmentEntry {
    enum Flags { keepCurrent = 1, append = 2, prepend = 4 };
    int flags = 0;
    TUtils::CharString name;
    TUtils::CharString value;
};

struct PipeEntry {
    enum class Stream { output = 1, error = 2, input = 3 };
    Stream stream = Stream::output;
    bool toFile = false;
    TUtils::CharString path;
};

struct RunProgramParams {
    std::vector<EnvironmentEntry> environment;
    std::vector<PipeEntry> pipes;
    std::vector<TUtils::CharString> arguments;
    bool hasErrorMode = false;
    int errorMode = 0;
};

struct ProgramStart {
    const char* file = nullptr;
    const char* arguments = nullptr; // may be null, like the rest
    int flags = 0;                   // RunFlags
    const char* folder = nullptr;
    int pollInterval = 100; // milliseconds
    TUtils::CharString* output = nullptr;
    const RunProgramParams* extended = nullptr;
};
