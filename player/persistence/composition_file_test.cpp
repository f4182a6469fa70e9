#include "player/persistence/composition_file.h"

#include "player/base/memory_load.h"
#include "player/base/packer.h"
#include "player/movies/wave_context.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

namespace {

using jiv::state;
const char* const root = "zantorplayer.composition";

// One layer of each kind that needs no file.
void fill(state& document)
{
    document.add_text_layer(100, 100, 25);
    document.add_brush_layer(20, 10, 25);
    document.add_brush_sequence_layer(20, 10, 25);
    document.layer_at(0).set_painting(3, blank_canvas(20, 10));
    document.layer_at(0).set_painting(9, blank_canvas(20, 10));
    document.add_image_layer(std::make_shared<img::image>(img::construct_image("BGR", 8, 5, 5)));
    track_info sound;
    sound.source_type = ti_source_type::embedded_audio;
    sound.audio_clip = make_wave_context({44100, 8, 1}, std::vector<unsigned char>(1000, 77));
    document.add_layer(sound, false);
    document.layer_at(3).tf.set_gain(1, 120);
    document.layer_at(3).alpha_source_id = document.layer_at(2).id;
    document.set_lookup_table("film", img::make_lookup_table_1d(std::vector<double>(3072, 0.5), true));
    document.layer_at(2).tf.set_lookup_table("film", document.lookup_tables().at("film"));
    document.vars_["shot"] = "A & B";
    document.set_selection({1, 3});
    document.set_time(7);
}

std::string unpacked(const std::string& path)
{
    io::file file(path, "rb");
    io::unpacker bytes(file);
    std::string all(1 << 20, 0);
    all.resize(static_cast<std::size_t>(bytes.read(all.data(), std::ssize(all))));
    return all;
}

void pack(const std::string& path, const std::string& bytes)
{
    io::file file(path, "wb");
    io::packer packer(file);
    packer.write(bytes.data(), std::ssize(bytes));
    packer.flush();
}

TEST(composition_file, comes_back_as_it_was)
{
    const scratch_folder folder;
    for (const std::string name : {".zplcomp", ".xml"}) {
        state document;
        fill(document);
        if (name == ".xml") {
            document.set_selection({0, 1, 2, 3});
            document.layer_delete_selected();
        }
        write_composition_stream(folder / ("a" + name), {&document}, root);
        state copy;
        read_composition_stream(folder / ("a" + name), {&copy});
        write_composition_stream(folder / ("b" + name), {&copy}, root);
        EXPECT_TRUE(folder.read("a" + name) == folder.read("b" + name)) << name;
    }
}

TEST(composition_file, xml_holds_no_pictures_and_says_whose)
{
    const scratch_folder folder;
    state document;
    fill(document);
    document.layer_at(3).name = "Paint";
    EXPECT_TRUE(layers_without_media("a.zplcomp", document).empty());
    EXPECT_EQ(layers_without_media("a.XML", document).size(), 4u);
    write_composition_stream(folder / "a.xml", {&document}, root);
    state copy;
    read_composition_stream(folder / "a.xml", {&copy});
    ASSERT_EQ(copy.layer_count(), 5);
    EXPECT_EQ(copy.layer_at(3).source_type, ti_source_type::none);
    EXPECT_EQ(copy.layer_at(3).name, "Paint");
    EXPECT_EQ(copy.layer_at(4).source_type, ti_source_type::text);
}

TEST(composition_file, numbers_that_nobody_could_have_set_do_no_harm)
{
    const scratch_folder folder;
    state document;
    fill(document);
    document.fpcs_ = document.zoom_factor2_ = 0;
    document.aspect_ = document.tm_t_ = NAN;
    document.tm_n_ = -5;
    document.brush_size_ = 2'000'000'000;
    document.selection_ = {-1, 4, 99};
    document.layer_at(1).id = document.layer_at(2).id;
    document.layer_at(3).id = -7;
    document.layer_at(4).alpha_source_id = -7;
    document.playing_ = true;
    write_composition_stream(folder / "a.zplcomp", {&document}, root);

    state copy;
    read_composition_stream(folder / "a.zplcomp", {&copy});
    EXPECT_EQ(copy.fpcs(), 1);
    EXPECT_EQ(copy.zoom(), 0.01);
    EXPECT_EQ(copy.aspect_, 1);
    EXPECT_EQ(copy.time(), 0);
    EXPECT_EQ(copy.timeline_length(), state::shortest_timeline);
    EXPECT_EQ(copy.brush_size(), 400);
    EXPECT_EQ(copy.selection(), std::set<std::int32_t>{4});
    EXPECT_TRUE(copy.playing());
    std::set<int> ids;
    for (const track_info& layer : copy.tracks_)
        ids.insert(layer.id);
    EXPECT_EQ(ids.size(), 5u);
    EXPECT_GT(copy.layer_at(3).id, 0);
    EXPECT_EQ(copy.layer_at(4).alpha_source_id, copy.layer_at(3).id);
}

TEST(composition_file, relative_paths_begin_at_the_file)
{
    const scratch_folder folder;
    state document;
    document.tracks_.resize(4);
    const char* const paths[] = {"sub/deep/a.png", "/else/a.png", "C:\\shots\\a.png", ""};
    for (int i = 0; i < 4; i++)
        document.layer_at(i).path = paths[i];
    write_composition_stream(folder / "a.xml", {&document}, root);
    read_composition_stream(folder / "a.xml", {&document});
    EXPECT_EQ(document.layer_at(0).path, folder / "sub/deep/a.png");
    for (int i = 1; i < 4; i++)
        EXPECT_EQ(document.layer_at(i).path, paths[i]);
}

TEST(composition_file, damage_is_an_error_and_nothing_else)
{
    const scratch_folder folder;
    state document;
    fill(document);
    const std::string path = folder / "a.zplcomp";
    write_composition_stream(path, {&document}, root);
    const std::string good = unpacked(path);
    for (std::size_t i = 0; i < good.size(); i += good.size() / 500) {
        for (const char wrong : {'\x7f', '\xff'}) {
            std::string bad = good;
            bad[i] = wrong;
            pack(path, bad);
            state copy;
            try {
                read_composition_stream(path, {&copy});
            } catch (const std::exception&) {
            }
        }
    }
    pack(path, good.substr(0, good.size() - 1));
    EXPECT_THROW(read_composition_stream(path, {&document}), io::read_error);
    EXPECT_THROW(read_composition_stream("", {&document}), io::open_error);
}

TEST(composition_file, paintings_need_little_more_memory_than_their_size)
{
    state document;
    document.add_brush_layer(4096, 4096, 25);
    const std::vector<unsigned char> packed = pack_composition(document);
    const platform::memory_state busy{std::uint64_t{16} << 30, std::uint64_t{400} << 20};
    pretend_memory(&busy);
    EXPECT_NO_THROW(unpack_composition(packed, document));
    pretend_memory(nullptr);
}

TEST(composition_file, fields_of_newer_versions_do_no_harm_at_the_end_alone)
{
    const scratch_folder folder;
    state document;
    document.add_text_layer(8, 8, 25);
    const std::string path = folder / "a.zplcomp";
    write_composition_stream(path, {&document}, root);
    std::string bytes = unpacked(path);
    bytes[8]++; // the composition's version
    pack(path, bytes + "something new");
    read_composition_stream(path, {&document});
    EXPECT_EQ(document.layer_count(), 1);
    bytes[101]++; // the layer's
    pack(path, bytes);
    EXPECT_THROW(read_composition_stream(path, {&document}), io::invalid_version);
}

TEST(settings_file, brings_what_new_compositions_begin_with)
{
    const scratch_folder folder;
    state document;
    document.set_default_cfps(2400);
    document.default_back_color_ = state::back_color_type::white;
    document.default_aspect_ = {{{1920, 1080}, 1.0}, {{0, 1080}, 2.0}, {{720, 576}, 1.0925}};
    document.metadata_.visible = true;
    pp_state panel{{{"color", true}, {"text", false}}};
    for (const std::string name : {"a.dat", "a.xml"}) {
        write_settings_stream(folder / name, {&document, &panel}, "zantorplayer.settings");
        state copy;
        pp_state read;
        read_settings_stream(folder / name, {&copy, &read});
        EXPECT_EQ(copy.fpcs(), 2400);
        EXPECT_EQ(copy.background_type(), state::back_color_type::white);
        EXPECT_EQ(copy.default_aspect_.size(), 1u);
        EXPECT_FALSE(copy.metadata_.visible);
        EXPECT_EQ(read.open, panel.open);
    }
}

} // namespace
