#pragma once

#include "installer/payload/archive_writer.h"

#include <string>
#include <vector>

class Pages;

struct ShownFile {
    std::string alias;
    std::string page;
    bool isPicture = false;
};

// The texts and pictures of all pages to install with.
std::vector<ShownFile> findShownFiles(Pages& pages);

// Refuses pages that lack theirs: "I accept the licence" needs one.
void checkShownFiles(const std::vector<ShownFile>& files, const ArchiveContents& contents);
