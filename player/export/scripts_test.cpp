#include "player/export/after_effects_script.h"
#include "player/export/layer_texts.h"
#include "player/export/left_out.h"
#include "player/export/nuke_script.h"
#include "player/movies/wave_context.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Not;

namespace {

track_info sequence(const char* mask, std::vector<std::string> names)
{
    track_info layer;
    layer.source_type = ti_source_type::sequence;
    layer.path = "/s/";
    layer.name = "s";
    layer.mask = mask;
    layer.frames = static_cast<int>(names.size());
    layer.names = std::move(names);
    layer.width = 960;
    layer.height = 540;
    layer.visible = true;
    return layer;
}

std::string nuke_script(const jiv::state& state)
{
    std::string text;
    write_nuke_script(text, state);
    return text;
}

std::string after_effects_script(const jiv::state& state)
{
    std::string text;
    write_after_effects_script(text, state, "a \"b\".zplcomp");
    return text;
}

TEST(NukeScript, NamesSequencesByTheirNumber)
{
    struct {
        const char* mask;
        std::vector<std::string> names;
        const char* pattern;
        int first, last;
    } const cases[] = {
        {"s.????.exr", {"s.0099.exr", "s.0100.exr"}, "s.%04d.exr", 99, 100},
        {"s.????.exr", {"s.9999.exr", "s.10000.exr"}, "s.%04d.exr", 9999, 10000},
        {"s.*.exr", {"s.1001.exr", "s.1002.exr"}, "s.%04d.exr", 1001, 1002},
        {"s.*.exr", {"s.9.exr", "s.10.exr"}, "s.%d.exr", 9, 10},
        {"*", {"a12_left.rgb16", "a13_left.rgb16"}, "a%02d_left.rgb16", 12, 13},
        {"*", {"a.png", "b.png"}, "a.png", -1, -1},
    };
    for (const auto& [mask, names, pattern, first, last] : cases) {
        const nuke_frames frames = nuke_file_pattern(sequence(mask, names));
        EXPECT_EQ(frames.pattern, pattern);
        EXPECT_EQ(std::pair(frames.first, frames.last), std::pair(first, last)) << pattern;
    }
}

TEST(NukeScript, StacksWhatHasNodes)
{
    jiv::state state;
    EXPECT_THAT(nuke_script(state), HasSubstr(" first_frame 0\n last_frame 249\n"));
    state.add_text_layer(64, 64, 10); // no node can show it
    EXPECT_THAT(nuke_script(state), Not(HasSubstr("Merge2")));
    state.clear_composition();

    state.insert_layer_at(0, sequence("s.???.exr", {"s.101.exr", "s.102.exr"}));
    EXPECT_THAT(nuke_script(state), Not(testing::AnyOf(HasSubstr("Merge2"), HasSubstr("TimeOffset"),
                                                       HasSubstr("Transform"), HasSubstr("Constant"))));
    state.insert_layer_at(0, sequence("t.???.exr", {"t.201.exr", "t.202.exr"}));
    track_info& top = state.layer_at(0);
    top.path = "/[a]$/";
    top.opacity = 0;
    top.alpha_type = img::alpha_type::ignore;
    top.tf.set_hue(1, 10);
    top.layer = {2, 1, "diffuse"};
    const std::string text = nuke_script(state);
    for (const char* const part :
         {" first_frame 101\n", " file \"/\\\\\\[a\\\\\\]\\\\\\$/t.%03d.exr\"\n", " first 201\n last 202\n",
          "Shuffle {\n in \"diffuse\"\n}\n\nGroup {\n", "\"frame >= 201 && frame <= 202\"",
          " time_offset -100\n", "ColorMatrix {\n matrix {\n  { ", " last 102\n}\n\nAddChannels {\n",
          "Merge2 {\n inputs 2\n operation over\n mix 0.000000\n}\n"})
        EXPECT_THAT(text, HasSubstr(part));

    top.alpha_type = img::alpha_type::pm;
    top.held.decoded_frame = std::make_shared<img::image>(img::construct_image("BGR", 8, 1, 1));
    EXPECT_THAT(nuke_script(state), HasSubstr("Shuffle {\n in \"diffuse\"\n}\n\nGroup {\n"));

    state.layer_at(0).visible = state.layer_at(1).visible = false;
    EXPECT_THAT(nuke_script(state),
                HasSubstr("}\n\nMerge2 {\n inputs 2\n operation over\n disable true\n}\n\nMerge2 {"));

    state.layer_at(0).blend_type = img::blend_type::multiply;
    EXPECT_THAT(nuke_script(state), HasSubstr(" color {1 1 1 1}\n"));
    state.layer_at(0).visible = true;
    state.layer_at(0).begin = 1;
    state.layer_at(0).tf.set_lift(1, 10); // that of the black outside its frames, too
    EXPECT_THAT(nuke_script(state), HasSubstr(" disable {{\"frame < 102 || frame > 103\"}}\n"));

    state.layer_at(0).pos = {3, 4};
    EXPECT_THAT(layer_as_nuke_text(state), HasSubstr(" translate {3 -4}\n"));
    state.clear_selection();
    EXPECT_EQ(layer_as_nuke_text(state), "");
    EXPECT_EQ(layer_as_command_text(state), "");
}

TEST(AfterEffectsScript, ImportsFilesAndMakesPlaceholders)
{
    jiv::state state;
    EXPECT_THAT(
        after_effects_script(state),
        testing::AllOf(testing::StartsWith("{\n   app.beginUndoGroup( \"Import a \\\"b\\\".zplcomp\" );\n"),
                       Not(HasSubstr("workAreaDuration")),
                       testing::EndsWith("   var layers = comp.layers;\n\n   app.endUndoGroup();\n}\n")));
    state.insert_layer_at(0, sequence("s.???.exr", {"s.101.exr", "s.102.exr"}));
    state.layer_at(0).visible = false;
    state.layer_at(0).opacity = 80;
    state.layer_at(0).tf.set_gamma(2, 50);
    state.add_adjustment_layer(64, 32, 50);
    state.set_work_area_end(50);
    const std::string text = after_effects_script(state);
    for (const char* const part :
         {"File( \"/s/s.101.exr\" );\n      io.sequence = true;\n", "layer.enabled = false;\n",
          "opacity.setValue( 80 );\n", "\"Red Gamma\" ).setValue( 0.909091 );\n",
          ", 64, 32, 25.000000, 2.000000 );\n", "layer.adjustmentLayer = true;\n",
          "comp.workAreaDuration = 2.000000;\n"})
        EXPECT_THAT(text, HasSubstr(part));
}

TEST(BothScripts, LeaveABypassedGradeOff)
{
    jiv::state state;
    state.insert_layer_at(0, sequence("s.???.exr", {"s.101.exr", "s.102.exr"}));
    img::transfer& grade = state.layer_at(0).tf;
    grade.set_exposure(1, 100);
    grade.set_disable_cc(true);
    EXPECT_THAT(after_effects_script(state), HasSubstr("layer.effectsActive = false;\n"));
    EXPECT_THAT(nuke_script(state), HasSubstr(" disable true\n}\n"));
}

TEST(AfterEffectsScript, PlaysMoviesAsFastAsTheComposition)
{
    using kind = ti_source_type;
    struct {
        kind type;
        int own_rate;
        double rate;
        const char* told; // the rate that After Effects has to be told
        const char* lost;
    } const cases[] = {
        {kind::ffmpeg, 3000, 30, "", ""},
        {kind::ffmpeg, 3000, 25, "25.000000", "synchronous sound of \"s\""},
        {kind::ffmpeg, 2997, 30, "30.000000", "synchronous sound of \"s\""},
        {kind::ffmpeg, 12000, 120, "", ""},
        {kind::ffmpeg, 2500, 120, "", "speed of \"s\""}, // faster than scripts may ask for
        {kind::sequence, 0, 24, "25.000000", "speed of \"s\""},
    };
    for (const auto& [type, own_rate, rate, told, lost] : cases) {
        jiv::state state;
        track_info layer = sequence("s.??.exr", {"s.01.exr", "s.02.exr", "s.03.exr", "s.04.exr"});
        layer.source_type = type;
        layer.fpcs2 = own_rate;
        layer.retime = 25 / rate;
        layer.audible = true;
        if (type == kind::ffmpeg) layer.audio_clip = make_wave_context({44100, 8, 1}, {});
        state.insert_layer_at(0, std::move(layer));
        const std::string text = after_effects_script(state), line = "source.conformFrameRate = ";
        const std::size_t found = text.find(line);
        EXPECT_EQ(found == text.npos ? "" : text.substr(found + line.size(), 9), told) << rate;
        EXPECT_EQ(left_out_of_after_effects_script(state), lost) << rate;
    }
}

TEST(LeftOut, IsWhatAProgramHasNoPlaceFor)
{
    jiv::state state;
    state.insert_layer_at(0, sequence("*", {"s1.exr", "s2.exr", "s9.exr"})); // a folder without gaps
    state.layer_at(0).layer = {2, 1, "diffuse"};
    state.layer_at(0).tf.set_saturation(0, 50);
    EXPECT_EQ(left_out_of_nuke_script(state), "frames of \"s\"");
    EXPECT_EQ(left_out_of_after_effects_script(state),
              "frames, image layer, colours of single channels of \"s\"");
}

} // namespace
