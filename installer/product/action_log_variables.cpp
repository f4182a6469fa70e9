#include "installer/product/action_log_variables.h"

#include "installer/payload/installer_files.h"
#include "installer/records/action_log_writer.h"
#include "installer/records/own_records.h"
#include "installer/system/change_lock.h"
#include "installer/system/errors.h"

namespace {

std::vector<std::string> variableLines(const std::vector<std::pair<std::string, std::string>>& variables)
{
    std::vector<std::string> lines = {"NUMVARS\t" + std::to_string(variables.size())};
    for (const auto& [name, value] : variables)
        lines.push_back("VAR\t" + name + "\t" + value);
    return lines;
}

std::vector<std::pair<std::string, std::string>> variablesForLog(Product& product)
{
    std::vector<std::pair<std::string, std::string>> variables;
    const VariableManager::Table table = product.description.variables.copyVariables();
    for (const auto& slot : table.slots()) {
        if (!slot.key) continue;
        const VariableRecord& variable = slot.value;
        if (!product.description.isVariableAllowed(variable.name.c_str(), excludeFromLog)) continue;
        // A line break would make a line of its own out of what follows, and root acts on it later.
        if (breaksActionLog(variable.name.view()) || breaksActionLog(variable.value.view())) {
            PConsole::print(product.settings.log,
                            "WARNING: The value of %s has a tab or a line break and isn't kept",
                            variable.name.c_str());
            continue;
        }
        variables.emplace_back(variable.name.view(), variable.value.view());
    }
    return variables;
}

} // namespace

void writeActionLogVariables(Product& product, PConsole& console)
{
    for (const std::string& line : variableLines(variablesForLog(product)))
        console.printLine(line.c_str());
}

void rewriteActionLogVariables(Product& product)
{
    std::string path;
    if (product.description.getInstallLogFile(path) != 0)
        throw InstallerError("ERROR: Obtaining install actionlog filename");
    const ChangeLock lock; // a product that goes may leave something to this one
    FileBytes file;
    if (InstallerFileUtils::readFileBuf(path.c_str(), file, PFileStream::own))
        throw InstallerError("ERROR: Opening action file (%s)", path.c_str());

    std::string text;
    bool found = false, inVariables = false;
    for (std::string_view rest = file.view(); !rest.empty();) {
        const std::string_view line = rest.substr(0, std::min(rest.find('\n'), rest.size() - 1) + 1);
        rest.remove_prefix(line.size());
        const std::string_view word = line.substr(0, line.find_first_of("\t\r\n"));
        if (!found && word == "NUMVARS") {
            found = inVariables = true;
            for (const std::string& variable : variableLines(variablesForLog(product)))
                text += variable + "\r\n";
            continue;
        }
        inVariables = inVariables && word == "VAR";
        if (!inVariables) text += line;
    }
    if (!found) throw InstallerError("ERROR: No variables in action file");

    if (writeRecord(path, text) != 0) throw InstallerError("ERROR: Writing the new log (%s)", path.c_str());
}
