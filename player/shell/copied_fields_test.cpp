#include "player/document/state.h"
#include "player/export/command_file.h"
#include "player/fields/layer_fields.h"
#include "player/formats/format.h"
#include "player/shell/application.h"
#include "player/shell/command_line.h"
#include "player/shell/commands.h"
#include "player/shell/document_hooks.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <map>

namespace {

// Fields that don't come back, and why.
const std::map<std::string, std::string> exceptions = {
    {"r3d_color_space", "written for R3D movies alone, which nothing here opens"},
    {"r3d_flut", "the same"},
    {"r3d_gamma_curve", "the same"},
    {"r3d_iso", "the same"},
    {"r3d_kelvin", "the same"},
    {"r3d_preset", "the same"},
    {"r3d_resolution", "the same"},
    {"r3d_tint", "the same"},
    {"r3d_track", "the same"},
};

std::string read(const std::string& field)
{
    std::string text;
    get_layer_field_text(jiv::document(), jiv::document().layer_at(0), field, text);
    return text;
}

void run_in_new_composition(const std::string& text)
{
    jiv::document().clear_composition();
    run_command_text("zantorplayer\n" + text);
}

// Whoever adds a field to layers sees here that command files and copies have to write it, too.
TEST(CopiedFields, EveryFieldThatCanBeSetSurvivesTheCommandText)
{
    application_object();
    connect_document();
    register_player_commands();
    const scratch_folder folder;
    for (const char* const name : {"s_v001.png", "s_v002.png"})
        img::save_image(img::construct_image("BGR", 8, 160, 90), folder / name);
    const std::string still = folder / "s_v002.png" + " --still_image ";
    const std::string parts = folder / "parts.exr", sound = folder / "sound.wav";
    const std::string channels = "oiiotool --create 16x8 6 --chnames R,G,B,left.R,left.G,left.B -o ";
    ASSERT_EQ(std::system((channels + parts).c_str()), 0);
    ASSERT_EQ(std::system(("ffmpeg -v error -f lavfi -i sine=d=1 " + sound).c_str()), 0);

    // Each field means something to one of these layers, and one of the values isn't what it has.
    const std::string layers[] = {still + still + "--alpha_source=2",
                                  "--new_text_layer=90,60,25 --text=title", parts, sound};
    const std::string values[] = {"1",
                                  "0",
                                  "7",
                                  "0.5",
                                  "3,4",
                                  "1,2,3",
                                  "1,2,3,4",
                                  "3,4,50,40",
                                  "10,20,30,4,5",
                                  "mask",
                                  "replace",
                                  "luma",
                                  "multiply",
                                  "left",
                                  "right",
                                  "top",
                                  "srgb",
                                  "red",
                                  "shadows",
                                  "b_color",
                                  "v001",
                                  "Some %{x} \"text\" \\",
                                  folder.write("a.cube", "LUT_1D_SIZE 2\n0 0 0\n1 1 1\n")};
    const auto survives = [&](const std::string& field, const std::string& words) {
        run_in_new_composition(words);
        jiv::state& document = jiv::document();
        const std::string before = read(field);
        const bool changed = std::ranges::any_of(values, [&](const std::string& value) {
            return set_layer_field_text(document, document.layer_at(0), field, value) &&
                   read(field) != before;
        });
        const std::string wanted = read(field);
        std::string text;
        write_command_file(text, document);
        run_in_new_composition(text);
        return changed && read(field) == wanted;
    };

    const command_messages_kept quiet;
    for (const std::string& field : list_layer_field_names()) {
        if (!is_settable_layer_field(field) || exceptions.contains(field)) continue;
        EXPECT_TRUE(std::ranges::any_of(layers, [&](const auto& words) { return survives(field, words); }))
            << field << " isn't written by export/command_file.cpp, or takes none of these values";
    }
    jiv::document().clear_composition();
}

} // namespace
