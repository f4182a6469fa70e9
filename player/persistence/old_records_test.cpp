#include "player/document/archive_sink.h"
#include "player/persistence/settings_record.h"

#include <gtest/gtest.h>

#include <functional>

namespace {

using jiv::state;
using bytes = std::vector<unsigned char>;
using fields = std::map<std::string, bytes>;

// Each field's packed form.
class field_sink
{
  public:
    static constexpr bool holds_media = true;
    template <class T>
    void operator()(const std::string& name, const T& value)
    {
        io::memory_writer writer;
        io::binary_archive_writer archive(writer);
        archive_sink sink(archive);
        sink("", value);
        found[name] = writer.bytes();
    }
    fields found;
};

template <class T>
fields fields_of(const T& value)
{
    field_sink sink;
    record<T>::write(sink, value);
    return sink.found;
}

// How records looked once: the version in which each field came (0 for those not named), and what else stood
// before a field in a certain version.
struct history {
    std::map<std::string, int> since;
    std::function<void(archive_sink& to, const std::string& field, int version)> before = [](auto&&...) {};

    std::map<std::string, int> known_since = {}; // where another field of the same value came earlier

    bool has(const std::string& field, int version) const
    {
        const auto found = since.find(field);
        return found == since.end() || found->second <= version;
    }
    bool knows(const std::string& field, int version) const
    {
        const auto found = known_since.find(field);
        return found == known_since.end() ? has(field, version) : found->second <= version;
    }
};

class old_sink
{
  public:
    static constexpr bool holds_media = true;
    old_sink(archive_sink& to, const history& past, int version) : to_(to), past_(past), version_(version) {}
    template <class T>
    void operator()(const std::string& name, const T& value)
    {
        past_.before(to_, name, version_);
        if (past_.has(name, version_)) to_("", value);
    }

  private:
    archive_sink& to_;
    const history& past_;
    int version_;
};

// A record of any version holds its own fields and gives the others the values of `absent`.
template <class T>
void check_versions(const T& sample, const T& absent, const history& past, const std::function<T()>& fresh)
{
    const fields stored = fields_of(sample);
    const fields otherwise = fields_of(absent);
    for (int version = 0; version <= record<T>::version; version++) {
        io::memory_writer writer;
        io::binary_archive_writer archive(writer);
        archive_sink sink(archive);
        old_sink old(sink, past, version);
        archive.write_type_version(typeid(T), static_cast<std::uint32_t>(version));
        record<T>::write(old, sample);

        io::memory_reader reader(writer.bytes());
        io::binary_archive_reader from(reader);
        T read = fresh();
        archive_source(from).read_root(read);
        EXPECT_EQ(reader.available(), 0) << version;
        for (const auto& [name, value] : fields_of(read))
            EXPECT_EQ(value, (past.knows(name, version) ? stored : otherwise).at(name))
                << name << ' ' << version;
    }
}

track_info sample_layer()
{
    track_info layer;
    layer.source_type = layer.source_type_at_open = ti_source_type::brush;
    layer.brush_image = blank_canvas(3, 2);
    layer.frames = 9;
    layer.width = 64;
    layer.height = 48;
    layer.fpcs = 2997;
    layer.fpcs2 = 2398;
    layer.range = "1-9";
    layer.names = std::vector<std::string>{"a.png", "b.png"};
    layer.vdev = "device";
    layer.alpha_source_range = alpha_source_range::midtones;
    layer.scale_x = 50;
    layer.scale_y = 70;
    layer.flip_x = layer.flip_y = layer.border = layer.crop = true;
    layer.border_color = {255, 1, 2, 3};
    layer.crop_xy = {4, 5};
    layer.crop_wh = {6, 7};
    layer.text = u"\u00e4\U0001f600";
    layer.text_attr.size = 33;
    layer.ck_primary.enabled = layer.ck_secondary.enabled = true;
    layer.fade_in = 1;
    layer.fade_out = 2;
    layer.blur_radius = 3;
    layer.layer = {2, 1, "depth"};
    layer.layers = {{2, 0, "rgb"}, {2, 1, "depth"}};
    layer.version = "v002";
    layer.versions = {"v001", "v002"};
    layer.target_view = target_view_type::left;
    layer.safe_area = layer.audible = true;
    layer.channels = channel_view::luma;
    layer.rds = r3d_decode_size::eighth;
    layer.rcs.video_track = 2;
    layer.group_id = 5;
    layer.volume = 40;
    layer.default_name = "first";
    layer.comparison_letter = 3;
    return layer;
}

TEST(old_records, layers)
{
    const track_info sample = sample_layer();
    track_info absent;
    absent.id = 1;
    absent.scale_y = sample.scale_x;
    absent.crop_wh = {sample.width, sample.height};
    const history past{{{"fpcs2", 5},
                        {"range", 7},
                        {"vdev", 9},
                        {"alpha_source_range", 21},
                        {"scale_y", 2},
                        {"flip_x", 1},
                        {"flip_y", 1},
                        {"border", 3},
                        {"border_color", 3},
                        {"crop", 4},
                        {"crop_xy", 4},
                        {"crop_wh", 4},
                        {"text", 8},
                        {"text_attr", 8},
                        {"ck_primary", 10},
                        {"ck_secondary", 10},
                        {"fade_in", 11},
                        {"fade_out", 11},
                        {"blur_radius", 11},
                        {"layer", 12},
                        {"layers", 12},
                        {"version", 13},
                        {"versions", 13},
                        {"target_view", 14},
                        {"safe_area", 15},
                        {"channels", 16},
                        {"rds", 17},
                        {"rcs", 17},
                        {"group_id", 18},
                        {"audible", 19},
                        {"volume", 19},
                        {"default_name", 20},
                        {"comparison_letter", 22}}};
    check_versions<track_info>(sample, absent, past, [] { return track_info(); });
}

state sample_document()
{
    state document;
    document.aspect_enabled_ = true;
    document.aspect_ = 1.5;
    document.resolution_ = cache_resolution_type::half;
    document.brush_size_ = 7;
    document.brush_softness_ = 8;
    document.brush_spacing_ = 9;
    document.brush_color_ = {1, 2, 3, 4};
    document.back_custom_color_ = document.default_back_custom_color_ = {255, 5, 6, 7};
    document.timeline_visible_ = document.pv_tooltip_enabled_ = false;
    document.mask_transforms_enabled_ = true;
    document.prev_track_max_ = 4;
    document.target_view_ = target_view_type::right;
    document.stereo_view_ = state::stereo_view_type::checkerboard;
    document.vars_ = {{"shot", "A12"}};
    document.metadata_.pos = {0.25, 0.5};
    document.fs_metadata_ = document.metadata_;
    document.counter_type_ = state::counter_type_t::embedded_frame;
    document.counter2_type_ = state::counter_type_t::timecode;
    document.comparison_state_ = jiv::img_comparison::state_t::abcd;
    document.comparison_bar_clr_ = state::comparison_color_t::orange;
    return document;
}

// The viewer's second place came one version later than the first, and began as that.
void add_metadata_viewers(history& past, int version)
{
    for (const std::string field :
         {"metadata_visible", "metadata_pos", "metadata_width", "metadata_height"}) {
        past.since[field] = version;
        past.since["fs_" + field] = version + 1;
        past.known_since["fs_" + field] = version;
    }
}

void put_bools(archive_sink& to, int count)
{
    for (; count > 0; count--)
        to("", true);
}

TEST(old_records, compositions)
{
    state sample = sample_document();
    sample.tracks_.resize(3);
    sample.set_selection({2});
    state absent;
    absent.set_selection({});
    absent.selection_ = {2};
    history past{{{"selection", 4},
                  {"aspect_enabled", 1},
                  {"aspect", 1},
                  {"resolution", 2},
                  {"brush_size", 3},
                  {"brush_softness", 3},
                  {"brush_spacing", 3},
                  {"brush_color", 3},
                  {"back_custom_color", 5},
                  {"timeline_visible", 6},
                  {"pv_tooltip_enabled", 6},
                  {"mask_transforms_enabled", 7},
                  {"lookup_table_map", 9},
                  {"prev_track_max", 10},
                  {"target_view", 11},
                  {"stereo_view", 11},
                  {"vars", 12},
                  {"counter2_type", 15},
                  {"comparison_state", 16},
                  {"comparison_bar_clr", 17}}};
    add_metadata_viewers(past, 13);
    past.before = [](archive_sink& to, const std::string& field, int version) {
        if (field == "selection" && version < 4) to("", 2);
        if (field == "resolution" && version >= 1 && version <= 7) put_bools(to, 1);
        if (field == "lookup_table_map" && version == 7) put_bools(to, 2);
    };
    check_versions<state>(sample, absent, past, [] { return state(); });
}

// XML writes a number that is none with all its 32 bits.
TEST(old_records, compositions_without_a_selected_layer)
{
    std::istringstream text("<f>4294967295</f>");
    io::xml_stream_reader stream(text, "");
    xml_source from(stream);
    state document;
    document.tracks_.resize(3);
    document.select_layer(1);
    read_selection(from, document, 3);
    EXPECT_FALSE(document.has_selection());
}

TEST(old_records, settings)
{
    static pp_state sample_panel{{{"color", true}}};
    static pp_state absent_panel;
    static pp_state read_panel;
    static state read;
    static state sample = sample_document();
    sample.mask_size_ = {720, 576};
    sample.safe_area_type_ = state::safe_area_type_t::orange;
    sample.mask_type_ = state::mask_type_t::crop;
    sample.default_alpha_type_ = img::alpha_type::ignore;
    sample.default_aspect_ = {{{720, 576}, 1.0925}};
    sample.pp_visible_ = sample.automatic_preload_ = sample.infobar_visible_ = sample.parallel_preload_ =
        false;
    sample.pp_pos_ = {0.5, 0.25};
    sample.pp_tab_ = 2;
    sample.vsync_ = sample.switch_views_ = sample.continue_playback_after_drag_ = sample.disable_caching_ =
        true;
    sample.volume_ = 40;
    sample.ext_device_ = state::ext_device_type::aja_dshow;
    sample.default_back_color_ = state::back_color_type::white;
    sample.memory_preset_ = 1;
    sample.lookup_table_map_["film"] = img::make_lookup_table_1d(std::vector<double>(3072, 0.5), true);
    sample.default_text_attr_.size = 40;
    sample.ext_alpha_ = state::ext_alpha_type::external;
    sample.default_frame_base_ = 1;
    sample.creation_timestamp_ = 5;
    sample.workspace_mode_ = 1;
    sample.video_quality_ = 50;
    static state absent;
    absent.creation_timestamp_ = 6;

    history past{{{"safe_area_type", 1},
                  {"mask_type", 1},
                  {"default_alpha_type", 2},
                  {"default_aspect", 3},
                  {"pp_visible", 4},
                  {"pp_position", 4},
                  {"pp_tab", 5},
                  {"vsync", 6},
                  {"volume", 7},
                  {"ext_device", 8},
                  {"default_back_color", 10},
                  {"brush_size", 10},
                  {"brush_softness", 10},
                  {"brush_spacing", 10},
                  {"brush_color", 10},
                  {"memory_preset", 34},
                  {"default_back_custom_color", 12},
                  {"automatic_preload", 13},
                  {"timeline_visible", 14},
                  {"pv_tooltip_enabled", 14},
                  {"counter_type", 15},
                  {"mask_transforms_enabled", 16},
                  {"lookup_table_map", 18},
                  {"default_text_attr", 19},
                  {"infobar_visible", 20},
                  {"stereo_view", 21},
                  {"switch_views", 22},
                  {"ext_alpha", 23},
                  {"continue_playback_after_drag", 24},
                  {"disable_caching_by_default", 24},
                  {"default_frame_base", 25},
                  {"creation_timestamp", 25},
                  {"aspect", 26},
                  {"disable_caching", 27},
                  {"pp_state", 28},
                  {"counter2_type", 31},
                  {"parallel_preload", 32},
                  {"workspace_mode", 33},
                  {"comparison_bar_clr", 35},
                  {"video_quality", 36}}};
    add_metadata_viewers(past, 29);
    past.before = [](archive_sink& to, const std::string& field, int version) {
        if (field == "default_back_color" && version >= 9 && version <= 16) put_bools(to, 1);
        if (field == "memory_preset" && version >= 11 && version < 34) put_bools(to, 1);
        if (field == "lookup_table_map" && version == 16) put_bools(to, 2);
    };
    check_versions<jiv::settings_view>({&sample, &sample_panel}, {&absent, &absent_panel}, past, [] {
        read = state();
        read.creation_timestamp_ = 6;
        read_panel = {};
        return jiv::settings_view{&read, &read_panel};
    });
}

img::transfer read_transfer(int version, const std::function<void(archive_sink& to)>& write)
{
    io::memory_writer writer;
    io::binary_archive_writer archive(writer);
    archive.write_type_version(typeid(img::transfer), static_cast<std::uint32_t>(version));
    archive_sink sink(archive);
    write(sink);
    io::memory_reader reader(writer.bytes());
    io::binary_archive_reader from(reader);
    img::transfer read;
    archive_source(from).read_root(read);
    EXPECT_EQ(reader.available(), 0) << version;
    return read;
}

TEST(old_records, colour_corrections)
{
    using triple = std::array<std::int32_t, 3>;
    img::transfer sample;
    sample.set_exposure(1, 50);
    sample.set_lift(2, 7);
    sample.set_temperature(5000);
    sample.set_lookup_table("film", img::make_lookup_table_1d(std::vector<double>(3072, 0.5), true));
    for (int version = 0; version <= record<img::transfer>::version; version++) {
        const img::transfer read = read_transfer(version, [&](archive_sink& to) {
            const auto one_or_all = [&](int value) {
                version >= 5 ? to("", triple{value, value, value}) : to("", value);
            };
            to("", version == 3 ? 3 : version == 4 ? 2 : 100);
            to("", true);
            if (version >= 4) {
                to("", std::string("film"));
                to("", sample.get_lookup_table());
            } else if (version == 3) {
                to("", std::string("film"));
                to("", std::array<std::array<double, 1024>, 3>{{{0.25}, {0.5}, {0.75}}});
            }
            one_or_all(50);
            if (version >= 7) to("", 5000);
            if (version >= 2) to("", triple{1, 2, 3});
            to("", triple{90, 91, 92});
            if (version >= 2) to("", triple{80, 81, 82});
            one_or_all(10);
            one_or_all(20);
            version == 5 ? to("", triple{10, 30, 20}) : to("", 30);
            if (version < 4) to("", 99);
            one_or_all(40);
            one_or_all(60);
            if (version >= 1) to("", true);
        });
        EXPECT_EQ(read.color_space_code(), version == 3 ? 0 : version == 4 ? 220 : 100);
        EXPECT_EQ(read.lookup_table_name(), version >= 3 ? "film" : "") << version;
        EXPECT_EQ(read.get_lookup_table().table_1d() != nullptr, version >= 3) << version;
        if (version == 3) {
            EXPECT_EQ(read.get_lookup_table().table_1d()[1024], 0.5);
        }
        EXPECT_EQ(read.temperature(), version >= 7 ? 5000 : 6600) << version;
        EXPECT_EQ(read.disable_cc(), version >= 1) << version;
        for (int channel = 0; channel < 3; channel++) {
            EXPECT_EQ(read.exposure(channel), 50) << version;
            EXPECT_EQ(read.lift(channel), version >= 2 ? 1 + channel : 0) << version;
            EXPECT_EQ(read.gamma(channel), 90 + channel) << version;
            EXPECT_EQ(read.gain(channel), version >= 2 ? 80 + channel : 100) << version;
            EXPECT_EQ(read.brightness(channel) + read.contrast(channel), 30) << version;
            EXPECT_EQ(read.hue(channel) + read.saturation(channel), 100) << version;
        }
        EXPECT_EQ(read.soft_clip(), 30) << version;
    }
}

} // namespace
