#include "installer/product/other_descriptions.h"

using TUtils::ErrorCode;

ErrorCode getAppXMLData(Product& product, const char* application, const char* path, std::string& text)
{
    constexpr const char* here = "Installer::getAppXMLData";
    text.clear();
    if (!product.otherDescriptions.find(application)) {
        std::string log;
        ParsedActionLog records;
        if (!product.system.getApplicationInstallLog(application, log) || log.empty()) return {};
        if (auto error = readActionLog(log.c_str(), records)) return error;
        if (auto error =
                product.otherDescriptions.parseAndStore(application, records.descriptionPath.c_str())) {
            const int code = error.getCode();
            return ErrorCode::wrap(std::move(error), here, code, "Failed parsing installation XML file");
        }
    }
    const PXML& tree = *product.otherDescriptions.find(application);
    const int element = tree.findPath(path);
    if (element < 0)
        return ErrorCode::make(here, element,
                               "Could not find the requested data in the installation XML file (%s)", path);
    if (const char* found = tree.text(element)) text = found;
    return {};
}
