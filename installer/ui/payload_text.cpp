#include "installer/ui/payload_text.h"

#include "installer/markup/readable_text.h"

std::string loadPayloadText(Installer& installer, const char* alias)
{
    FileBytes file;
    if (const auto error = installer.GetAliasData(alias, file)) {
        PConsole::print(installer.log(), "WARNING: A page lacks its text: %s", error.toString().c_str());
        return {};
    }
    return readableText(file.view());
}
