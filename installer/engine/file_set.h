#pragma once

#include "installer/engine/limited_text.h"
#include "utility/char_string.h"

#include <cstdint>

// What the product description says about the files to install.

struct FileSetRecord {
    LimitedText<199> name;
    LimitedText<1023> description;
    LimitedText<511> condition;
};

enum LogKinds { logUninstall = 1, logCleanup = 2 };

struct FileRecord {
    int fileSet = 0;        // its number
    LimitedText<1559> dest; // the folder, not yet expanded
    LimitedText<259> alias; // by which the payload knows the file
    LimitedText<259> fileName;
    std::int32_t size = 0; // at most 2,147,483,647, also when the file is larger
    bool expandVarsInFile = false;
    bool executable = false;
    bool okIfMissing = false;
    bool stripExeExt = false;
    bool backupExisting = false;
    int logKinds = logUninstall;
    LimitedText<511> condition;
};

// A variable that isn't written to the action log (1) or to the answers file (2).
enum ExcludeFrom { excludeFromLog = 1, excludeFromAnswers = 2 };

struct ExcludedVariable {
    TUtils::CharString name;
    int mask = 0;
};
