#pragma once

#include "player/formats/format.h"

namespace img {

class exr_fmt : public format
{
  public:
    const char* name() const override { return "exr"; }
    std::vector<layer> layers(const std::string& path) const override;
    void load(image& out, const std::string& path, const layer& which) const override;
    void save(const image& in, const std::string& path, const export_options& options) const override;
    void save_fp(const image_fp& in, const std::string& path, const export_options& options) const override;
    bool capability_flag() const override { return true; }
};

// Threads of the OpenEXR library itself, which decode and encode what we leave to it. Once, at the start.
void exr_set_thread_count(int count);

} // namespace img
