#include "installer/product/product.h"
#include "installer/system/proxy_settings.h"
#include "installer/system/system_directories.h"
#include "platform/path.h"
#include "utility/ascii.h"
#include "utility/path.h"

using TUtils::sameIgnoringCase;

namespace {

// What follows "XML/" or "SHELL\".
const char* behindPrefix(const char* name, std::string_view prefix)
{
    const std::string_view text = name;
    if (text.size() <= prefix.size() || !sameIgnoringCase(text.substr(0, prefix.size()), prefix))
        return nullptr;
    const char separator = text[prefix.size()];
    return separator == '/' || separator == '\\' ? name + prefix.size() + 1 : nullptr;
}

std::string fileNameOf(const std::string& path)
{
    return std::string(TUtils::getFileName(path.c_str()).view());
}

ProxySettings proxySettings(PConsole* log)
{
    ProxySettings settings;
    if (const auto error = getSystemProxySettings(settings))
        PConsole::print(log, "WARNING: Failed to obtain system proxy settings: ErrorCode(%d): %s",
                        error.getCode(), error.toString().c_str());
    return settings;
}

} // namespace

bool Product::getPredefinedVariable(const char* name, std::string* value)
{
    struct Variable {
        PredefinedName name;
        std::string (*value)(Product& product);
    };
    // Descriptions test for "win", whatever the system.
    static constexpr Variable variables[] = {
        {"GUI_INSTALL",
         [](Product& product) -> std::string { return product.settings.windowed ? "1" : "0"; }},
        {"INSTALLER_DIR",
         [](Product&) {
             const std::string path = platform::program_path();
             return path.substr(0, path.rfind('/') + 1);
         }},
        {"INSTALLER_FILE_NAME", [](Product&) { return fileNameOf(platform::program_path()); }},
        {"INSTALLER_BINARY_NAME",
         [](Product& product) { return fileNameOf(product.payload.path().c_str()); }},
        {"TEMP_DIR", [](Product&) { return platform::temporary_directory(); }},
        {"WX_PORT", [](Product&) -> std::string { return "win"; }},
        {"OPERATING_SYSTEM", [](Product&) -> std::string { return "win"; }},
        {"OS_HTTP_PROXY", [](Product& product) { return proxySettings(product.settings.log).http; }},
        {"OS_HTTPS_PROXY", [](Product& product) { return proxySettings(product.settings.log).https; }},
    };
    for (const Variable& variable : variables)
        if (sameIgnoringCase(name, variable.name)) {
            if (value) *value = variable.value(*this);
            return true;
        }

    if (const char* path = behindPrefix(name, "XML")) {
        const int element = description.findReferred(path);
        if (element < 0) return false;
        const char* text = description.tree.text(element);
        if (value) *value = text ? text : "";
        return true;
    }
    if (const char* directory = behindPrefix(name, "SHELL")) {
        std::string path;
        if (auto error = SystemDirsCollection::getDirectory(directory, path)) {
            PConsole::print(settings.log, "WARNING: Could not obtain system directory %s : %s", directory,
                            error.toString().c_str());
            return false;
        }
        if (value) *value = path;
        return true;
    }
    if (std::string_view(name) != "INSTALLER_STATE") return false;
    if (value) *value = std::to_string(static_cast<int>(state.load()));
    return true;
}
