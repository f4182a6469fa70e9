#include "installer/engine/installer.h"
#include "utility/buffer_stream.h"

#include <climits>

using TUtils::ErrorCode;

ErrorCode Installer::init(const char* path, std::int64_t offset, int flags, PayloadKind kind)
{
    constexpr const char* here = "Installer::init";
    modeFlags_ = flags;
    if (!(flags & initUninstall)) payloadPath_ = path;
    switch (kind) {
    case PayloadKind::actionLog:
        return parseInstallationLog(path);
    case PayloadKind::fileTree:
        return ErrorCode::make(here, -1, "The file tree manager is supported only on MacOS");
    case PayloadKind::archive:
        break;
    default:
        return ErrorCode::make(
            here, -1, "Failed to initialize the file manager, \"%d\" initialization type is not supported",
            static_cast<int>(kind));
    }
    payload_ = createDecompressManager();
    const int parts = payloadDescription | (flags & initWithFileData ? payloadFileData : 0);
    if (auto error = payload_->init(path, offset, parts))
        return ErrorCode::wrap(std::move(error), here, -1, "Failed to initialize decompression.");
    return unpackAndParseXML();
}

ErrorCode Installer::unpackAndParseXML()
{
    constexpr const char* here = "Installer::unpackAndParseXML";
    if (description_.count() > 0) return {};
    if (actionLogParsed_) {
        PConsole::print(log_, "Parsing installation file");
        if (auto error = description_.ParseFileStrict(parsedActionLog_.descriptionPath.c_str(), 0))
            return ErrorCode::wrap(std::move(error), here, -1, "Failed parsing the installation file!");
        return {};
    }
    PConsole::print(log_, "Decompressing installation file");
    FileBytes file;
    if (auto error = GetAliasData("install.xml", file)) return error;
    PConsole::print(log_, "Parsing installation file");
    if (file.size > INT_MAX)
        return ErrorCode::make(here, -1, "Installation file too big for parsing. (size: %lld)",
                               static_cast<long long>(file.size));
    PBufStream stream(file.data.get(), file.size);
    if (auto error = description_.ParseStreamStrict(stream, 127))
        return ErrorCode::wrap(std::move(error), here, -1, "Failed parsing the installation file!");
    return {};
}

ErrorCode Installer::loadRemainingPayload()
{
    return payload_->init(nullptr, -1, payloadFileData | payloadInstallations);
}
