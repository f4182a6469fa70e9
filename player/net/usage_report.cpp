#include "player/net/usage_report.h"

#include "platform/path.h"
#include "platform/registry.h"
#include "platform/system.h"
#include "player/base/paths.h"
#include "player/base/text.h"
#include "player/net/telemetry_worker.h"

#include "telemetrics_message.pb.h"
#include "zantorplayer.pb.h"

#include <QUuid>

#include <cerrno>
#include <ctime>

using zantorgroup::telemetrics::TelemetricsMessage;
using zantorgroup::telemetrics::zantorplayer::ZantorPlayerUsage;

namespace {

const char* const consent_name = "ZANTORPLAYER_SEND_FEEDBACK";

bool is_known_file_type(const std::string& extension)
{
    if (img::is_supported_image(extension)) return true;
    for (const char* const known : {".qivf", ".avi", ".mov", ".mp4", ".m4v", ".webm", ".wmv", ".wav", ".rtv",
                                    ".cine", ".r3d", ".zplcomp", ".jivcomp"})
        if (to_lower(extension) == known) return true;
    return false;
}

ZantorPlayerUsage make_usage_message(const jiv::state& document, const usage_statistics& used)
{
    ZantorPlayerUsage message;
    message.set_session_id(QUuid::createUuid().toString(QUuid::WithoutBraces).toStdString());
    message.set_stereo_mode_used(used.stereo_mode_used);
    message.set_http_broadcast_used(used.http_broadcast_used);
    message.set_text_layer_used(used.text_layer_used);
    message.set_brush_layer_used(used.brush_layer_used);
    message.set_color_corrections_used(used.color_corrections_used);
    message.set_color_keys_used(used.color_keys_used);
    message.set_lut_files_used(used.lut_files_used);
    message.set_ocio_files_used(used.ocio_files_used);
    message.set_ab_wipe_compare_used(used.ab_wipe_compare_used);
    message.set_layer_transformations_used(used.layer_transformations_used);
    for (const std::string& type : used.file_types_imported)
        if (is_known_file_type(type)) message.add_file_types_imported(type);
    for (const std::string& type : used.file_types_exported)
        if (is_known_file_type(type)) message.add_file_types_exported(type);
    message.set_workspace_mode(used.workspace_mode);

    message.set_layers_count(static_cast<std::uint32_t>(document.layer_count()));
    for (int i = 0; i < document.layer_count(); i++) {
        const track_info& layer = document.layer_at(i);
        ZantorPlayerUsage::Track& track = *message.add_tracks();
        track.set_tracks_length(static_cast<std::uint32_t>(layer.length()));
        track.mutable_tracks_resolution()->set_width(static_cast<std::uint32_t>(layer.width));
        track.mutable_tracks_resolution()->set_height(static_cast<std::uint32_t>(layer.height));
    }
    return message;
}

// For nobody but the user to look into; empty when it can't be made.
std::string make_telemetry_folder()
{
    std::string folder;
    if (!get_env("XDG_DATA_HOME", folder) || !folder.starts_with('/'))
        folder = join_path(platform::home_directory(), ".local/share");
    if (platform::make_directories(folder) != 0) return {};
    for (const char* const name : {"ZantorGroup", "telemetry"}) {
        folder = join_path(folder, name);
        const int error = platform::make_private_directory(folder);
        if (error != 0 && error != EEXIST) return {};
    }
    return folder;
}

} // namespace

bool has_usage_consent()
{
    platform::registry_value stored;
    const int error =
        platform::read_registry_value({platform::registry_root::user, "Environment"}, consent_name, stored);
    if (error != 0 && error != ENOENT) return false;
    if (error == 0 && stored.type == platform::registry_value::text && stored.data.starts_with('1'))
        return true;
    std::string value;
    return get_env(consent_name, value) && value.starts_with('1');
}

TelemetricsMessage make_usage_report(const jiv::state& document, const usage_statistics& used)
{
    TelemetricsMessage message;
    zantorgroup::telemetrics::Event& event = *message.add_events();
    event.mutable_timestamp()->set_seconds(std::time(nullptr));
    event.mutable_details()->PackFrom(make_usage_message(document, used));
    return message;
}

player_telemetry& player_telemetry::instance()
{
    static player_telemetry& one = *new player_telemetry; // its thread may outlive static objects
    return one;
}

player_telemetry::player_telemetry() : enabled_(has_usage_consent()) {}

int player_telemetry::send_usage_report(const jiv::state& document)
{
    if (!enabled_ || document.layer_count() == 0) return -1;
    const int number = log_and_queue(make_usage_report(document, usage));
    usage = {};
    return number;
}

int player_telemetry::log_and_queue(const TelemetricsMessage& message)
{
    write_log(message.DebugString());
    if (!worker_) {
        worker_ = new detail::telemetry_worker;
        worker_->start(QThread::InheritPriority);
    }
    const std::string bytes = message.SerializeAsString();
    worker_->post(QByteArray(bytes.data(), static_cast<int>(bytes.size())));
    return ++counter_;
}

// Each run begins the log anew. One that can't be written doesn't keep reports back.
void player_telemetry::write_log(const std::string& text)
{
    if (!log_.is_open() && !log_failed_) {
        const std::string folder = make_telemetry_folder();
        log_failed_ = folder.empty() || log_.open(join_path(folder, "zantorplayer.message.log"),
                                                  platform::open_mode::write) != 0;
    }
    if (log_.is_open()) log_.write(text.data(), static_cast<std::int64_t>(text.size()));
}

bool player_telemetry::wait_idle(int milliseconds)
{
    const std::int64_t begin = platform::clock_ms();
    while (worker_ && worker_->pending() > 0) {
        if (milliseconds > 0 && platform::clock_ms() - begin >= milliseconds) return false;
        platform::sleep_ms(1);
    }
    return true;
}

bool player_telemetry::stop(int milliseconds)
{
    if (!worker_) return true;
    const bool idle = wait_idle(milliseconds);
    worker_->quit();
    if (!idle || !worker_->wait(static_cast<unsigned long>(milliseconds))) return false;
    delete std::exchange(worker_, nullptr);
    enabled_ = false;
    return true;
}
