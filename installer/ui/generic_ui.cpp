#include "installer/ui/generic_ui.h"

#include "installer/system/change_lock.h"

GenericUI::GenericUI(bool uninstall, bool ignoreErrors) : uninstall_(uninstall), ignoreErrors_(ignoreErrors)
{
    tellOfWaiting = [this](const char* text) { // also to who wants no other texts
        if (hasDialogWindows())
            setStatusText(text);
        else
            showMessage(text, nullptr, MessageKind::information);
    };
}

GenericUI::~GenericUI()
{
    tellOfWaiting = nullptr;
}

int GenericUI::initInputProvider(const char* mode)
{
    const std::string_view key = mode ? mode : "";
    if (key == "uninstall") {
        input_ = std::make_unique<User>();
    } else if (key == "autoUninstall" || key == "autoInstall") {
        input_ = std::make_unique<Automated>("", key == "autoUninstall");
    } else {
        if (!key.empty()) {
            input_ = std::make_unique<Automated>(mode, uninstall_);
            if (input_->init()) return 0;
        }
        input_ = std::make_unique<User>();
    }
    return input_->init() ? 0 : 1;
}

std::string formatErrorChain(const TUtils::ErrorCode& error, bool detailed)
{
    std::string text;
    for (const TUtils::ErrorRecord* record = error.newest(); record; record = record->cause.get()) {
        if (!text.empty()) text += "\r\n";
        if (detailed) {
            text += std::string("[") + (record->location ? record->location : "<unknown>") + "] (" +
                    std::to_string(record->code) + "): ";
        }
        text += record->message;
    }
    return text;
}
