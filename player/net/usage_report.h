#pragma once

#include "platform/file.h"
#include "player/base/usage.h"
#include "player/document/state.h"

#include <string>

namespace zantorgroup::telemetrics {
class TelemetricsMessage;
}

// Users who have agreed to it send a short report of what they work with each time that they close a
// composition. Without their consent there is no connection, no look-up of a name, no thread and no file.
bool has_usage_consent();

// What a report says; the time and the session's id are new each time. File types are those that the player
// knows: anything else behind a dot may be part of a name.
zantorgroup::telemetrics::TelemetricsMessage make_usage_report(const jiv::state& document,
                                                               const usage_statistics& used);

namespace detail {
class telemetry_worker;
}

// For the interface thread.
class player_telemetry
{
  public:
    // The first call asks for consent.
    static player_telemetry& instance();

    // Tells what `usage` has collected, which begins anew then. Returns the report's number, or -1 without
    // consent or layers.
    int send_usage_report(const jiv::state& document);
    // Whether all reports have left. 0 waits for as long as it takes.
    bool wait_idle(int milliseconds);
    // Before the program ends. False when a report hangs in the network: no destructor may run then, since
    // its thread is left alone.
    bool stop(int milliseconds);

  private:
    player_telemetry();
    int log_and_queue(const zantorgroup::telemetrics::TelemetricsMessage& message);
    void write_log(const std::string& text);

    bool enabled_;
    int counter_ = 0;
    platform::file log_;
    bool log_failed_ = false;
    detail::telemetry_worker* worker_ = nullptr; // from the first report on
};
