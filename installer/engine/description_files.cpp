#include "installer/description/description_element.h"
#include "installer/engine/installer.h"
#include "utility/split_text.h"

#include <climits>

// The files that the description wants installed.

int Installer::logFlagsOf(const char* text)
{
    if (!text || !*text) return logUninstall;
    constexpr NamedValue kinds[] = {{"Uninstall", logUninstall}, {"Cleanup", logCleanup}, {"None", -1}};
    TUtils::CharStringArray words;
    TUtils::splitString(text, ';', words);
    int flags = 0;
    for (const TUtils::CharString& word : words) {
        const int flag = valueOf(kinds, word.c_str());
        if (flag < 0) return 0;
        flags |= flag;
    }
    return flags;
}

namespace {

// Files without an alias are packed under their path, without what separates its parts.
std::string aliasOf(const DescriptionElement& file)
{
    if (const char* alias = file.get("Alias")) return alias;
    std::string alias = file.text();
    std::erase_if(alias, [](char c) { return c == '/' || c == '\\' || c == ':'; });
    return alias;
}

} // namespace

int Installer::readFileSets()
{
    for (int i = -1; (i = description_.findNext("FileSet", i)) >= 0;) {
        const DescriptionElement set(description_, i, log_);
        if (!set.get("Name")) continue;
        fileSets_.append(
            {.name = set.get("Name"), .description = set.get("Desc"), .condition = set.get("Condition")});
        diskSpace_.addFileSetCondition(fileSets_.end()[-1].condition.c_str());

        // Where two files have one destination, the first in the description wins: it is written last.
        const std::vector<DescriptionElement> children = set.children();
        for (auto element = children.rbegin(); element != children.rend(); ++element)
            if (std::string_view(element->name()) == "FN" && *element->text()) readFile(*element);
    }
    return 0;
}

void Installer::readFile(const DescriptionElement& element)
{
    const std::string_view path = element.text();
    FileRecord file;
    file.fileSet = fileSets_.length() - 1;
    file.dest = element.get("Dest");
    file.alias = aliasOf(element);
    file.fileName = path.substr(path.find_last_of("/\\") + 1);
    file.expandVarsInFile = element.get("ExpandVarsInFile") != nullptr;
    file.executable = element.get("Executable") != nullptr;
    file.okIfMissing = element.get("OkIfMissing") != nullptr;
    file.stripExeExt = file.executable && variables_.evaluateCondition(element.get("StripExeExt")) != 0;
    file.backupExisting = element.get("BackupExisting") != nullptr;
    file.logKinds = logFlagsOf(element.get("Log"));
    file.condition = element.get("Condition");

    if (payload_ && !isUninstallMode()) {
        CompressedFileEntry entry;
        if (auto error = payload_->getFileInfo(file.alias.c_str(), entry))
            PConsole::print(log_, "ERROR: Could not find info for file: %s", error.toString().c_str());
        if (entry.size >= INT_MAX)
            PConsole::print(log_, "WARNING: Unsupported file size encountered with alias %s",
                            file.alias.c_str());
        file.size = static_cast<std::int32_t>(std::min<std::int64_t>(entry.size, INT_MAX));
    }
    diskSpace_.addFile(file.dest.c_str(), file.size, file.condition.c_str(), file.fileSet);
    files_.append(std::move(file));
}
