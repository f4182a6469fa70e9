#include "tools/pack_installer/description_reader.h"

#include "tools/pack_installer/refusal.h"

#include <cstdio>

DescriptionReader::DescriptionReader(const std::string& path)
{
    constexpr int everything = 127;
    refuseOn(description.tree.ParseFileStrict(path.c_str(), everything), path);
    warnings_.setPrefix(0);
    description.variables.init("HostInstallation", nullptr, nullptr).release();
    files.readFileSets();
    for (Pages* some : {&pages, &uninstallPages}) {
        some->readColourTheme();
        some->readUIConfiguration();
    }
    hasPages = pages.readDialogs(false) == 0;
    uninstallPages.readDialogs(true);
}

void DescriptionReader::Warnings::write(const char* bytes, int length)
{
    const std::string line(bytes, static_cast<std::size_t>(length));
    const bool isTaste = line.find("RichEditText could be very slow") != line.npos;
    if (!line.starts_with("WARNING: ") || isTaste || !shown.insert(line).second) return;
    std::fprintf(stderr, "pack_installer: %s\n", line.substr(0, line.find_last_not_of("\r\n") + 1).c_str());
}
