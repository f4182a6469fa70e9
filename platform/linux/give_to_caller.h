#pragma once

#include "platform/linux/place.h"

namespace platform {

// As those in caller.h. The first takes what we have made and hold open since then; whatever else lies at a
// name may have been put there by the caller.
void give_to_caller(const file& made, const place& at);
void give_to_caller(const place& at);

} // namespace platform
