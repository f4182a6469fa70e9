#pragma once

#include <algorithm>
#include <string>
#include <vector>

// What its user has worked with since the last usage report. Everybody may switch a flag on; only the report
// switches them off again. For the interface's thread.
struct usage_statistics {
    bool stereo_mode_used = false;
    bool http_broadcast_used = false;
    bool text_layer_used = false;
    bool brush_layer_used = false;
    bool color_corrections_used = false;
    bool color_keys_used = false;
    bool lut_files_used = false;
    bool ocio_files_used = false;
    bool ab_wipe_compare_used = false;
    bool layer_transformations_used = false;
    std::vector<std::string> file_types_imported; // extensions with their dot, each once
    std::vector<std::string> file_types_exported;
    std::string workspace_mode;
};
inline usage_statistics usage;

inline void note_file_type(std::vector<std::string>& types, const std::string& extension)
{
    if (!extension.empty() && std::ranges::find(types, extension) == types.end()) types.push_back(extension);
}
inline void note_imported_file_type(const std::string& extension)
{
    note_file_type(usage.file_types_imported, extension);
}
inline void note_exported_file_type(const std::string& extension)
{
    note_file_type(usage.file_types_exported, extension);
}
