#include "installer/engine/proxy_settings.h"

#include "platform/environment.h"
#include "utility/registry.h"
#include "utility/same_text.h"
#include "utility/split_text.h"

#include <cerrno>
#include <mutex>

using TUtils::ErrorCode;
using TUtils::RegistryKey;

namespace {

constexpr const char* keyPath = R"(SOFTWARE\Microsoft\Windows\CurrentVersion\Internet Settings)";

std::string readText(const RegistryKey& key, const char* name)
{
    TUtils::RegistryValue value;
    TUtils::CharString text;
    if (readRegistryValue(key, name, value) || value.getString(text) != 0) return {};
    return std::string(text.view());
}

// "host:8080" for all protocols, or "http=host:8080;https=other:8080".
void readServers(const std::string& text, ProxySettings& settings)
{
    const std::string prefix = "http://";
    if (text.empty()) return;
    if (text.find(';') == text.npos) {
        settings.http = settings.https = settings.ftp = prefix + text;
        return;
    }
    TUtils::StringPairArray servers;
    TUtils::splitPairs(text.c_str(), servers, ";", '=');
    for (const auto& [protocol, server] : servers) {
        if (server.empty()) continue;
        const std::string address = prefix + server.c_str();
        if (TUtils::sameIgnoringCase(protocol.view(), "http")) settings.http = address;
        if (TUtils::sameIgnoringCase(protocol.view(), "https")) settings.https = address;
        if (TUtils::sameIgnoringCase(protocol.view(), "ftp")) settings.ftp = address;
    }
}

ProxySettings fromEnvironment()
{
    ProxySettings settings;
    settings.http = platform::get_environment("http_proxy").value_or("");
    settings.https = platform::get_environment("https_proxy").value_or("");
    settings.enabled = !settings.http.empty() || !settings.https.empty();
    return settings;
}

ErrorCode read(ProxySettings& settings)
{
    const RegistryKey user(platform::registry_root::user);
    if (platform::find_registry_key({platform::registry_root::user, keyPath}) == ENOENT) {
        settings = fromEnvironment();
        return {};
    }
    RegistryKey key;
    TUtils::RegistryValue enabled;
    if (auto error = key.open(user, keyPath, RegistryKey::readAccess)) return error;
    if (auto error = readRegistryValue(key, "ProxyEnable", enabled)) return error;
    int number = 0;
    if (enabled.getDword(&number) != 0 || number == 0) return {};
    settings.enabled = true;
    readServers(readText(key, "ProxyServer"), settings);
    settings.bypassText = readText(key, "ProxyOverride");
    TUtils::CharStringArray bypass;
    TUtils::splitString(settings.bypassText.c_str(), ';', bypass);
    for (const TUtils::CharString& address : bypass)
        settings.bypass.emplace_back(address.view());
    return {};
}

} // namespace

ErrorCode getSystemProxySettings(ProxySettings& settings, bool reload)
{
    static std::mutex lock;
    static ProxySettings known;
    static bool isRead = false;
    const std::lock_guard guard(lock);
    ErrorCode error;
    if (!isRead || reload) {
        isRead = true;
        known = {};
        error = read(known);
    }
    settings = known;
    return error;
}
