#pragma once

#include "player/formats/format.h"

namespace img {

// Reads DPX and Cineon files; writes DPX, whatever the extension.
class dpx_fmt : public format
{
  public:
    const char* name() const override { return "dpx"; }
    void load(image& out, const std::string& path, const layer& which) const override;
    void save(const image& in, const std::string& path, const export_options& options) const override;
    void save_fp(const image_fp& in, const std::string& path, const export_options& options) const override;
    bool capability_flag() const override { return true; }
};

} // namespace img
