#pragma once

#include "installer/description/file_list.h"
#include "installer/description/pages.h"
#include "tests/text_log.h"
#include "utility/buffer_stream.h"

// For tests: descriptions that are written down there.

// The text is what stands below the root element.
inline void describe(Description& description, const std::string& text)
{
    std::string whole = "<ZantorGroupInstallation>" + text + "</ZantorGroupInstallation>";
    PBufStream stream(whole.data(), static_cast<std::int64_t>(whole.size()));
    if (auto error = description.tree.ParseStreamStrict(stream, 127))
        PConsole::print(description.log(), "%s", error.toString().c_str());
}

inline std::string valueOf(Description& description, const char* variable)
{
    std::string value;
    description.variables.getValue(variable, value);
    return value;
}

struct DescribedPages {
    explicit DescribedPages(const std::string& text)
    {
        describe(description, text);
        description.variables.init("HostInstallation", nullptr, &logged).release();
    }

    TextLog logged;
    RunSettings settings{.log = &logged, .logLevel = 2};
    Description description{settings};
    PayloadSource payload;
    FileList files{description, payload};
    Pages pages{description};
};
