#pragma once

#include "installer/engine/installer.h"
#include "utility/buffer_stream.h"

#include <string>

// For tests: an engine that gets its description as a text, and keeps its log.

struct TextLog : PConsole {
    bool has(std::string_view words) const { return text.find(words) != std::string::npos; }
    void write(const char* bytes, int length) override
    {
        text.append(bytes, static_cast<std::size_t>(length));
    }
    std::string text;
};

class DescribedInstaller : public Installer
{
  public:
    // What stands below the root element.
    explicit DescribedInstaller(const std::string& description)
    {
        std::string text = "<ZantorGroupInstallation>" + description + "</ZantorGroupInstallation>";
        PBufStream stream(text.data(), static_cast<std::int64_t>(text.size()));
        if (auto error = description_.ParseStreamStrict(stream, 127)) logged.text = error.toString().c_str();
        setLog(&logged, 2);
        variables_.init("HostInstallation", this, &logged).release();
    }

    std::string value(const char* name)
    {
        std::string text;
        variables_.getValue(name, text);
        return text;
    }
    void startUninstalling() { actionLogParsed_ = true; }

    using Installer::dialogs_;
    using Installer::files_;
    using Installer::theme_;
    using Installer::uiConfiguration_;
    TextLog logged;
};
