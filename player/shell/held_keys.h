#pragma once

#include "player/document/shell_services.h"

// Which keys were held when the event happened that is being handled: by the time a busy window comes to a
// click, its Ctrl key may be up again.
bool is_key_held(jiv::modifier_key key);
// Whether the key that was pressed last has been held since an earlier press.
bool is_key_repetition();
// Whether that key is still down now: a busy window comes to its repetitions when it may long be up.
bool is_last_key_down();
// Once, before there is a window.
void watch_keys();
