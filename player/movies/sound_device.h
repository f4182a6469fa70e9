#pragma once

#include <cstdint>
#include <memory>
#include <span>

// Plays what take_sound() gives it on a thread of its own, for as long as it lives.
class sound_device
{
  public:
    virtual ~sound_device() = default;
    virtual bool is_lost() = 0; // its server has gone, or its card was unplugged
    virtual void wake() {}      // take_sound() has more again
};

// Each is null when there is none. A server counts when it has a card.
std::unique_ptr<sound_device> open_sound_server();
std::unique_ptr<sound_device> open_sound_card();

// Left and right, to be heard from this moment of platform::clock_ns() on, as far as the device can tell.
// False when there will be silence until wake().
bool take_sound(std::int64_t heard, std::span<std::int16_t> out);
