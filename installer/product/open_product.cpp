#include "installer/product/open_product.h"

#include "installer/product/installed_product.h"
#include "installer/records/own_records.h"
#include "utility/buffer_stream.h"

#include <climits>

using TUtils::ErrorCode;

ErrorCode openProduct(Product& product, const char* path, std::int64_t offset, int flags, PayloadKind kind)
{
    constexpr const char* here = "Installer::init";
    product.uninstalls = (flags & initUninstall) != 0;
    product.savesEarlier = (flags & initMakeBackup) != 0;
    if (kind == PayloadKind::actionLog) return parseInstallationLog(product, path);
    if (kind != PayloadKind::archive)
        return ErrorCode::make(here, -1, "The file tree manager is supported only on MacOS");
    const int parts = payloadDescription | (flags & initWithFileData ? payloadFileData : 0);
    if (auto error = product.payload.open(path, offset, parts, product.settings.log))
        return ErrorCode::wrap(std::move(error), here, -1, "Failed to initialize decompression.");
    return unpackAndParseXML(product);
}

ErrorCode unpackAndParseXML(Product& product)
{
    constexpr const char* here = "Installer::unpackAndParseXML";
    if (product.description.tree.count() > 0) return {};
    if (product.isInstalled) {
        PConsole::print(product.settings.log, "Parsing installation file");
        if (auto error = parseOwnXml(product.description.tree, product.log.descriptionPath.c_str(), 0))
            return ErrorCode::wrap(std::move(error), here, -1, "Failed parsing the installation file!");
        return {};
    }
    PConsole::print(product.settings.log, "Decompressing installation file");
    FileBytes file;
    if (auto error = product.payload.read("install.xml", file)) return error;
    PConsole::print(product.settings.log, "Parsing installation file");
    if (file.size > INT_MAX)
        return ErrorCode::make(here, -1, "Installation file too big for parsing. (size: %lld)",
                               static_cast<long long>(file.size));
    PBufStream stream(file.data.get(), file.size);
    if (auto error = product.description.tree.ParseStreamStrict(stream, 127))
        return ErrorCode::wrap(std::move(error), here, -1, "Failed parsing the installation file!");
    return {};
}
