#include "installer/product/other_descriptions.h"

#include "utility/edit_text.h"
#include "utility/error_text.h"
#include "utility/files.h"

#include <cerrno>
#include <fstream>

using TUtils::ErrorCode;

namespace {

constexpr const char* here = "Installer::getAppXMLData";

// An action log begins with the path of the description that its product was installed with.
ErrorCode readDescriptionPath(const std::string& log, TUtils::CharString& path)
{
    std::ifstream file(log, std::ios::binary);
    if (!file)
        return ErrorCode::make(here, errno, "Failed opening %s for reading: %s", log.c_str(),
                               TUtils::getCrtErrorText(errno).c_str());
    std::string line;
    if (!std::getline(file, line))
        return ErrorCode::make(here, -1, "Could not read the installation log file");
    path = line;
    path.edit(TUtils::trim);
    return {};
}

} // namespace

ErrorCode getAppXMLData(Product& product, const char* application, const char* path, std::string& text)
{
    text.clear();
    if (!product.otherDescriptions.find(application)) {
        std::string log;
        TUtils::CharString description;
        if (!product.system.getApplicationInstallLog(application, log) || log.empty()) return {};
        if (auto error = readDescriptionPath(log, description)) return error;
        if (auto error = product.otherDescriptions.parseAndStore(application, description.c_str())) {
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
