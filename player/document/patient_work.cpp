#include "player/document/patient_work.h"

#include "player/base/command_messages.h"
#include "player/base/thread.h"
#include "player/document/sequence_pattern.h"
#include "player/document/shell_services.h"

#include <memory>
#include <utility>

bool work_patiently(const std::string& path, std::function<bool()> work, int computing)
{
    if (!jiv::shell.await_disk) return work();
    struct outcome {
        bool is_done;
        message_lines messages;
    };
    std::future<outcome> coming = lib::begin_aside([work = std::move(work)]() -> outcome {
        const command_messages_kept told;
        const bool is_done = work();
        return {is_done, told.lines};
    });
    const auto wait = [&](int ms) { return lib::is_there(coming, ms); };
    if (!wait(computing) && !jiv::shell.await_disk(path, wait)) return false;

    const outcome result = coming.get();
    if (!result.messages.empty()) report_lines(result.messages);
    return result.is_done;
}

bool open_patiently(track_info& layer, const std::string& path, std::function<bool(track_info&)> open)
{
    if (!jiv::shell.await_disk) return open(layer);
    const auto opened = std::make_shared<track_info>(layer);
    if (!work_patiently(path, [opened, open = std::move(open)] { return open(*opened); })) return false;
    layer = std::move(*opened);
    return true;
}

static bool layer_changing = false;

bool is_layer_changing()
{
    return layer_changing;
}

void change_patiently(track_info& layer, std::function<void(track_info&)> change)
{
    const struct changing {
        changing() { layer_changing = true; }
        ~changing() { layer_changing = false; }
    } now;
    open_patiently(layer, layer.path, [change = std::move(change)](track_info& changed) {
        change(changed);
        return true;
    });
}

std::string find_pattern_patiently(const std::string& path)
{
    const auto pattern = std::make_shared<std::string>();
    const auto find = [path, pattern] {
        *pattern = make_sequence_pattern(path);
        return true;
    };
    return work_patiently(path, find) ? *pattern : path;
}
