#pragma once

#include "utility/error_code.h"

#include <stdexcept>
#include <string>

// Why nothing is packed.
struct Refusal : std::runtime_error {
    using std::runtime_error::runtime_error;
};

inline void refuseOn(const TUtils::ErrorCode& error, const std::string& subject)
{
    if (!error) return;
    std::string text = subject;
    for (const TUtils::ErrorRecord* record = error.newest(); record; record = record->cause.get()) {
        if (*record->message) text += std::string(": ") + record->message;
    }
    throw Refusal(text);
}
