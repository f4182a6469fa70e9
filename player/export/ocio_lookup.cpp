#include "player/export/ocio_lookup.h"

#include "platform/path.h"
#include "player/base/usage.h"
#include "player/export/resample_lookup.h"
#include "player/image/color_encoding.h"

#include <OpenColorIO/OpenColorIO.h>

namespace ocio = OCIO_NAMESPACE;
using img::lookup_table;

static std::string usual_color_space(const ocio::Config& config, bool logarithmic)
{
    const auto space = config.getColorSpace(logarithmic ? "compositing_log" : "scene_linear");
    if (space) return space->getName();
    return config.getNumColorSpaces() > 0 ? config.getColorSpaceNameByIndex(0) : "";
}

static ocio::ConstCPUProcessorRcPtr make_processor(const ocio_lookup_name& name)
{
    const auto config = ocio::Config::CreateFromFile(platform::native_path(name.configuration).c_str());
    const std::string space =
        name.color_space.empty() ? usual_color_space(*config, name.logarithmic) : name.color_space;
    const std::string display = name.display.empty() ? config->getDefaultDisplay() : name.display;
    const std::string view = name.view.empty() ? config->getDefaultView(display.c_str()) : name.view;
    // Two views may end in the same colour space and differ in their looks: name the view itself.
    const auto shown = ocio::DisplayViewTransform::Create();
    shown->setSrc(space.c_str());
    shown->setDisplay(display.c_str());
    shown->setView(view.c_str());
    return config->getProcessor(shown)->getDefaultCPUProcessor();
}

void bake_ocio_lookup(const ocio_lookup_name& name, lookup_table& table)
{
    usage.ocio_files_used = true;
    const auto processor = make_processor(name);
    constexpr int nodes = lookup_table::nodes;
    float axis[nodes];
    for (int i = 0; i < nodes; i++) {
        const double code = lookup_node_code(i);
        axis[i] =
            static_cast<float>(name.logarithmic ? code / 1023 : img::cineon_code_to_linear_double(code));
    }
    std::vector<std::uint16_t> values(lookup_table::size_3d);
    for (int i = 0; i < nodes * nodes * nodes; i++) {
        float color[] = {axis[i / nodes / nodes], axis[i / nodes % nodes], axis[i % nodes]};
        processor->applyRGB(color);
        set_lookup_node(values, i, {color[0], color[1], color[2]});
    }
    table.set_3d(std::move(values), true);
}
