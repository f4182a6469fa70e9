#include "tools/pack_installer/installed_files.h"

#include "tools/pack_installer/description_reader.h"
#include "tools/pack_installer/refusal.h"
#include "utility/edit_text.h"
#include "utility/path.h"

#include <map>

namespace {

// Where a condition chooses, two files may have one place.
void refuseOverwrittenFiles(const FileList& list, const ArchiveContents& contents)
{
    std::map<std::string_view, const ArchiveFile*> files;
    for (const ArchiveFile& file : contents.files)
        files[file.alias] = &file;
    std::map<std::string, const ArchiveFile*> places;
    for (const FileRecord& record : list.files) {
        const auto found = files.find(record.alias.view());
        if (found == files.end() || record.dest.empty() || !record.condition.empty() ||
            !list.sets[record.fileSet].condition.empty())
            continue;
        const ArchiveFile* file = found->second;
        std::string place = record.dest.c_str() + std::string("/") + record.fileName.c_str();
        TUtils::editText(place, TUtils::cleanPath);
        const auto [other, isNew] = places.try_emplace(place, file);
        if (!isNew && other->second->digest != file->digest)
            throw Refusal("Two files become " + place + ": " + file->path + " and " + other->second->path +
                          ". Give one of them another Dest, or a Condition");
    }
}

} // namespace

void checkInstalledFiles(const DescriptionReader& description, const ArchiveContents& contents)
{
    refuseOverwrittenFiles(description.files, contents);
}
