#pragma once

#include "installer/payload/archive_writer.h"

#include <string>
#include <vector>

class DescriptionReader;

struct ShownFile {
    std::string alias;
    std::string page;
    bool isPicture = false;
    bool isText = false;
};

// The texts and pictures of all pages to install with. It warns of those to remove with, which have none.
std::vector<ShownFile> findShownFiles(DescriptionReader& reader);

// Refuses pages that lack theirs, since "I accept the licence" needs one, or the product that they install.
// It warns of pictures that stay holes.
void checkShownFiles(DescriptionReader& reader, const std::vector<ShownFile>& files,
                     const ArchiveContents& contents);
