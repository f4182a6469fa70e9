#pragma once

#include "installer/description/file_list.h"
#include "installer/description/pages.h"

#include <set>
#include <string>

// A product's description, as the installer reads it. What the installer would warn of in its log, nobody
// looks at there: the packer's user sees it.
class DescriptionReader
{
  public:
    explicit DescriptionReader(const std::string& path);

  private:
    // Shows each warning once, and keeps the first error.
    struct Warnings : PConsole {
        void write(const char* bytes, int length) override;
        std::set<std::string> shown;
        std::string fault;
    };
    Warnings warnings_;
    RunSettings settings_{.log = &warnings_};
    PayloadSource payload_; // stays closed

  public:
    Description description{settings_};
    FileList files{description, payload_};
    Pages pages{description};
    Pages uninstallPages{description};
    bool hasPages = false;

    // In the same way as the installer's own warnings.
    void warn(const std::string& text) { PConsole::print(&warnings_, "WARNING: %s", text.c_str()); }
};

struct PlacedPage {
    const DialogRecord* record;
    std::string conditions; // its own, and that of the dialog around it
};
// Both look at sub-pages, too.
std::vector<PlacedPage> allPages(Pages& pages);
bool hasPage(Pages& pages, std::string_view name);
