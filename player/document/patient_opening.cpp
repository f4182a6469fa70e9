#include "player/document/patient_opening.h"

#include "player/base/command_messages.h"
#include "player/base/thread.h"
#include "player/document/shell_services.h"

#include <chrono>
#include <future>
#include <optional>
#include <utility>

namespace {

struct opening_result {
    std::optional<track_info> layer; // when it could be opened
    message_lines messages;
};

opening_result open_aside(track_info layer, const std::function<bool(track_info&)>& open)
{
    const command_messages_kept told;
    opening_result result;
    if (open(layer)) result.layer = std::move(layer);
    result.messages = told.lines;
    return result;
}

} // namespace

bool open_patiently(track_info& layer, const std::string& path, std::function<bool(track_info&)> open)
{
    if (!jiv::shell.await_disk) return open(layer);
    std::packaged_task<opening_result()> work(
        [layer, open = std::move(open)] { return open_aside(layer, open); });
    std::future<opening_result> coming = work.get_future();
    lib::thread(std::move(work)).detach();
    const auto wait = [&](int ms) {
        return coming.wait_for(std::chrono::milliseconds(ms)) == std::future_status::ready;
    };
    if (!jiv::shell.await_disk(path, wait)) return false;

    opening_result result = coming.get();
    if (!result.messages.empty()) report_lines(result.messages);
    if (!result.layer) return false;
    layer = std::move(*result.layer);
    return true;
}
