#include "installer/front/usage.h"

#include "installer/product/installer_ui.h"

#include <string>

namespace {

constexpr const char* usual[] = {
    "    -help - prints this help and exit.",
    "    -configFile - specifies path to a installation configuration file.",
    "    -gui=0/1 - specifies if a Graphic User Interface will be used or a command\r\n"
    "         line one. (default is 1 - use GUI)",
    "    -debug=<level> - specifies level of debug logging by installer. (defaults\r\n"
    "         to 0, and assumes value of 1 if argument is provided with no value",
    "    -auto - specifies if the installation will be automatic and forces -quiet",
    "    -quiet=0/1 - specifies whether the automatic installation will be quiet.\r\n"
    "         (defaults to 1, when -auto is present, 0 otherwise)",
    "    -sharedFolder=0/1 - installs also where others than root can change what\r\n"
    "         runs as root, without a question (defaults to 0)",
    "    -backup=0/1 - specifies whether the installer will perform backup on\r\n"
    "         previous installations (defaults to 1)",
};

constexpr const char* detailed[] = {
    "    -bin=<filename> - binary image containing compressed installation data\r\n"
    "         to be used for the current installation run.",
    "    -fileTree=<directory_path> - directory containing all installation files\r\n"
    "         with relative paths corresponding to the ones in the installation XML\r\n"
    "         to be used for the current installation run",
    "    -binaryOffset=<offset> - offset in bytes of the binary image - to be\r\n"
    "         used with packed installation executables.",
    "    -log=<filename> or -uninstall=<filename> - filename of an install log\r\n"
    "         to be used for performing uninstallation - uninstallApp required",
    "    -uninstallApp=<name_of_application> - name of an application to be\r\n"
    "         uninstalled by the installer - uninstall required",
    "    -ignoreErrors=0/1 - the installation process will ignore errors during\r\n"
    "         installation and behave as if the process completed successfully",
};

} // namespace

void printUsage(InstallerUI& ui, int detail)
{
    std::string text = "Usage:\r\n    <installation_file> {<option>}\r\n"
                       "where option (case-insensitive) is one of the following:\r\n\r\n";
    for (const char* option : usual)
        text.append(option).append("\r\n\r\n");
    if (detail > 1) {
        for (const char* option : detailed)
            text.append(option).append("\r\n\r\n");
    }
    if (!ui.isWindowed()) std::erase(text, '\r');
    ui.showMessage(text.c_str(), nullptr, MessageKind::information);
}
