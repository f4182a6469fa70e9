#include "installer/ui/input_provider.h"
#include "platform/file.h"
#include "utility/files.h"
#include "utility/xml.h"

#include <algorithm>
#include <cstdio>

bool Automated::init()
{
    const char* path = answersFile_.c_str();
    if (answersFile_.empty()) return true;
    if (!TUtils::fileExists(path)) {
        std::printf("The file \"%s\" does not exist! Please specify existing file!\n", path);
        return false;
    }
    // The product has read them already, and a pipe gives them only once.
    if (const auto info = platform::examine(path); info && !info->regular && !info->directory) return true;
    PXML answers;
    const auto error = answers.ParseFileStrict(path, 127);
    if (error) {
        const TUtils::ErrorRecord* reason = error.newest();
        while (reason->cause)
            reason = reason->cause.get();
        std::printf("Error parsing %s: %s\n", path, reason->message);
    }
    if (!error && answers.findNext("DefValues") >= 0) return true;
    std::printf("The file \"%s\" is not a propper XML installation config file. The installation can not "
                "continue!\n",
                path);
    return false;
}

bool Automated::askText(const TextQuestion& question, std::string& answer)
{
    answer = question.usual;
    return true;
}

// As a window shows them: a box without a value is clear, and a disabled option isn't chosen.
int Automated::askChoice(const char*, int usual, const char*, const char*, AnswerMatch)
{
    return usual == 1 ? 1 : 0;
}

int Automated::askRadio(const char*, int usual, const std::vector<Option>& options, bool allowsNone)
{
    const int count = static_cast<int>(options.size());
    if (allowsNone && (usual < 0 || usual >= count)) return -1;
    if (usual >= 0 && usual < count && options[static_cast<std::size_t>(usual)].enabled) return usual;
    const auto first = std::ranges::find(options, true, &Option::enabled);
    return first == options.end() ? -1 : static_cast<int>(first - options.begin());
}

void Automated::showText(const char* text)
{
    std::printf("%s\n", text);
}

void Automated::finish(bool failed)
{
    const char* kind = uninstall_ ? "un" : "";
    if (failed)
        std::printf("The automatic %sinstaller has encountered an ERROR!\n", kind);
    else
        std::printf("Automatic %sinstallation was successful!\n", kind);
    std::fflush(stdout);
}
