#pragma once

#include "player/image/image_fp.h"

#include <string>

// Hand a picture to the user's mail program, attached to a new mail. It stays in the user's folder of sent
// pictures under a name such as "zantorplayer_frame_20240131_154502.png". Whatever prevents it is thrown.

void mail_image(const img::image& image, const std::string& kind, const std::string& extension);
void mail_image_fp(const img::image_fp& image, const std::string& kind, const std::string& extension);
