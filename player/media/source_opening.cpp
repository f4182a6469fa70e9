#include "player/media/source_opening.h"

#include "platform/file.h"
#include "player/base/command_messages.h"
#include "player/base/paths.h"

#include <algorithm>

namespace {

// What users are told of a kind that nothing here can read.
constexpr auto no_reader = static_cast<std::int32_t>(0xA0000001);

} // namespace

bool open_reader_source(track_info&, ti_source_type, const std::string& path, std::int32_t)
{
    if (path.starts_with("shm:/") || platform::examine(path))
        report_open_error_code(path, no_reader);
    else
        report_open_error_text(path, "No such file or directory");
    return false;
}

void begin_source(track_info& layer, ti_source_type kind, const std::string& path, std::int32_t frames)
{
    layer.source_type = kind;
    layer.path = path;
    layer.name = path_filename(path);
    layer.frames = frames;
    layer.held.frame_states.assign(static_cast<std::size_t>(std::max(frames, 0)), frame_state_type::unknown);
    layer.held.waveform_peaks.clear();
    layer.begin = 0;
    layer.retime = 1;
    layer.sbegin_f = 0;
    layer.send_f = 1;
    layer.alpha_type = img::alpha_type::pm;
    layer.blend_type = img::blend_type::normal;
    layer.visible = true;
    layer.find_versions();
}
