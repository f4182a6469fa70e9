#include "player/export/after_effects_script.h"

#include "player/base/paths.h"
#include "player/export/left_out.h"
#include "player/export/script_text.h"

#include <algorithm>
#include <cmath>

namespace {

std::string literal(std::string_view text)
{
    std::string result;
    for (const char c : escape_characters(text, "\\\"")) {
        if (c == '\n')
            result += "\\n";
        else if (c == '\r')
            result += "\\r";
        else
            result += c;
    }
    return result;
}

const char* truth(bool value)
{
    return value ? "true" : "false";
}

const char* blending_mode(img::blend_type type)
{
    switch (type) {
    case img::blend_type::add:
        return "ADD";
    case img::blend_type::multiply:
        return "MULTIPLY";
    case img::blend_type::screen:
        return "SCREEN";
    case img::blend_type::difference:
        return "DIFFERENCE";
    default:
        return "NORMAL";
    }
}

const char* alpha_mode(img::alpha_type type)
{
    switch (type) {
    case img::alpha_type::ignore:
        return "IGNORE";
    case img::alpha_type::normal:
        return "STRAIGHT";
    default:
        return "PREMULTIPLIED";
    }
}

void write_jsx_import(std::string& out, const track_info& layer, double fps)
{
    const bool sequence = layer.source_type == ti_source_type::sequence;
    script_printf(out,
                  "      var io = new ImportOptions;\n\n"
                  "      io.file = new File( \"%s\" );\n"
                  "      io.sequence = %s;\n\n"
                  "      var item = project.importFile( io );\n"
                  "      var source = item.mainSource;\n\n",
                  literal(to_forward_slashes(layer.source_file())).c_str(), truth(sequence));
    if (sequence || (is_reader_kind(layer.source_type) && !plays_at_own_rate(layer, fps)))
        script_printf(out, "      source.conformFrameRate = %f;\n", fps / layer.retime);
    if (sequence) script_printf(out, "      source.loop = %d;\n", layer.loop_count());
    script_printf(out, "      source.alphaMode = AlphaMode.%s;\n\n", alpha_mode(layer.alpha_type));
}

void add_effect(std::string& out, const char* variable, const char* effect)
{
    script_printf(out, "      var %s = layer.property( \"Effects\" ).addProperty( \"%s\" );\n", variable,
                  effect);
}

// The first effect has the layer's values for the encoding in which it works, the second one decodes again.
void write_jsx_levels(std::string& out, const img::transfer& tf)
{
    const struct {
        const char* name;
        int number;
    } channels[] = {{"Red", 2}, {"Green", 1}, {"Blue", 0}};
    const bool neutral = std::ranges::all_of(channels, [&](const auto& channel) {
        return tf.lift(channel.number) == 0 && tf.gamma(channel.number) == 100 &&
               tf.gain(channel.number) == 100;
    });
    if (neutral) return;

    const auto set = [&](const char* variable, const char* name, const char* what, double value) {
        script_printf(out, "      %s.property( \"%s %s\" ).setValue( %f );\n", variable, name, what, value);
    };
    add_effect(out, "cc_lgg", "Gamma/Pedestal/Gain");
    out += '\n';
    for (const auto& [name, channel] : channels) {
        set("cc_lgg", name, "Pedestal", tf.lift(channel) / 1000.0);
        if (tf.gamma(channel) != 0) set("cc_lgg", name, "Gamma", 100.0 / tf.gamma(channel) / 2.2);
        set("cc_lgg", name, "Gain", tf.gain(channel) / 100.0);
        out += '\n';
    }
    add_effect(out, "cc_lgg2", "Gamma/Pedestal/Gain");
    out += '\n';
    for (const auto& channel : channels)
        set("cc_lgg2", channel.name, "Gamma", 2.2);
    out += '\n';
}

// Where After Effects has one value for all channels, it is that of green.
void write_jsx_color_effects(std::string& out, const img::transfer& tf)
{
    constexpr int green = 1;
    if (tf.exposure(green) != 0) {
        add_effect(out, "cc_exp", "Exposure");
        script_printf(out, "      cc_exp.property( \"Exposure\" ).setValue( %.2f );\n\n",
                      tf.exposure(green) / 100.0);
    }
    write_jsx_levels(out, tf);
    if (tf.contrast(green) != 0 || tf.brightness(green) != 0) {
        add_effect(out, "cc_bnc", "Brightness & Contrast");
        script_printf(out,
                      "      cc_bnc.property( \"Brightness\" ).setValue( %.1f );\n"
                      "      cc_bnc.property( \"Contrast\" ).setValue( %f );\n\n",
                      tf.brightness(green) / 10.0, std::pow(2.0, tf.contrast(green) / 100.0));
    }
    if (tf.hue(green) != 0 || tf.saturation(green) != 100) {
        add_effect(out, "cc_hst", "Hue/Saturation");
        script_printf(out,
                      "      cc_hst.property( \"Master Hue\" ).setValue( %d );\n"
                      "      cc_hst.property( \"Master Saturation\" ).setValue( %d );\n\n",
                      tf.hue(green), tf.saturation(green) - 100);
    }
    if (tf.disable_cc()) out += "      layer.effectsActive = false;\n";
}

void write_jsx_layer(std::string& out, const track_info& layer, double fps, jiv::state::size half_mask,
                     double aspect)
{
    out += "   {\n";
    if (is_image_like(layer.source_type) || layer.source_type == ti_source_type::wave)
        write_jsx_import(out, layer, fps);
    else
        script_printf(out, "      var item = project.importPlaceholder( \"%s\", %d, %d, %f, %f );\n\n",
                      literal(layer.name).c_str(), layer.width, layer.height, fps, layer.length() / fps);
    script_printf(out,
                  "      item.pixelAspect = %f;\n"
                  "      item.parentFolder = folder;\n\n"
                  "      var layer = layers.add( item );\n\n"
                  "      layer.startTime = %f;\n"
                  "      layer.inPoint = %f;\n"
                  "      layer.outPoint = %f;\n"
                  "      layer.enabled = %s;\n"
                  "      layer.blendingMode = BlendingMode.%s;\n\n",
                  aspect * layer.aspect, layer.begin / fps, layer.timeline_in_point() / fps,
                  layer.timeline_out_point() / fps, truth(layer.visible), blending_mode(layer.blend_type));
    if (layer.source_type == ti_source_type::adjustment) out += "      layer.adjustmentLayer = true;\n\n";
    if (layer.source_type != ti_source_type::wave) {
        const auto set = [&](const char* variable, const char* name, const std::string& value) {
            script_printf(out,
                          "      var %s = layer.property( \"Transform\" ).property( \"%s\" );\n"
                          "      %s.setValue( %s );\n\n",
                          variable, name, variable, value.c_str());
        };
        const auto pair = [](std::int64_t x, std::int64_t y) {
            return "[ " + std::to_string(x) + ", " + std::to_string(y) + " ]";
        };
        set("position", "Position",
            pair(std::int64_t{half_mask.width} + layer.pos.x, std::int64_t{half_mask.height} + layer.pos.y));
        set("scale", "Scale",
            pair(layer.flip_x ? -layer.scale_x : layer.scale_x,
                 layer.flip_y ? -layer.scale_y : layer.scale_y));
        set("opacity", "Opacity", std::to_string(layer.opacity));
        write_jsx_color_effects(out, layer.tf);
    }
    out += "   }\n\n";
}

} // namespace

void write_after_effects_script(std::string& out, const jiv::state& state, const std::string& name)
{
    const double fps = state.fpcs() / 100.0;
    const jiv::state::size mask = state.mask_size();
    const std::string title = literal(name);
    const lib::color back = state.back_color();

    out += "{\n";
    script_printf(out, "   app.beginUndoGroup( \"Import %s\" );\n\n   var project = app.project;\n",
                  title.c_str());
    script_printf(out, "   var comp = project.items.addComp( \"%s\", %d, %d, %f, %f, %.2f );\n",
                  title.c_str(), mask.width, mask.height, state.aspect(), state.timeline_length() / fps, fps);
    script_printf(out, "   var folder = project.items.addFolder( \"%s\" );\n\n", title.c_str());
    script_printf(out, "   comp.workAreaStart = %f;\n", state.work_area_begin() / fps);
    if (state.work_area_end() != state.timeline_length())
        script_printf(out, "   comp.workAreaDuration = %f;\n",
                      (state.work_area_end() - state.work_area_begin()) / fps);
    script_printf(out, "   comp.bgColor = [ %f, %f, %f ];\n\n   var layers = comp.layers;\n\n",
                  back.red / 255.0, back.green / 255.0, back.blue / 255.0);
    for (int i = state.layer_count() - 1; i >= 0; i--)
        write_jsx_layer(out, played_in_after_effects(state.layer_at(i), fps), fps,
                        {mask.width / 2, mask.height / 2}, state.aspect());
    out += "   app.endUndoGroup();\n}\n";
}

track_info played_in_after_effects(const track_info& layer, double fps)
{
    constexpr double fastest = 99; // beyond that a script ends with an error
    const bool takes_speed =
        is_reader_kind(layer.source_type) && (fps / layer.retime <= fastest || plays_at_own_rate(layer, fps));
    return takes_speed ? layer : at_source_speed(layer);
}

bool plays_at_own_rate(const track_info& layer, double fps)
{
    return std::lround(fps / layer.retime * 100) == layer.fpcs2;
}
