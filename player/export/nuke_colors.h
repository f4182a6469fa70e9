#pragma once

#include "player/image/transfer.h"

#include <string>

// Nuke's nodes for a layer's colour correction: as many as it needs, disabled while it is switched off.
void write_nuke_color_nodes(std::string& out, const img::transfer& tf);
