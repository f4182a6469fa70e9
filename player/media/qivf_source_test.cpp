#include "player/formats/qivf.h"
#include "player/media/source_opening.h"
#include "player/media/track_info.h"
#include "player/movies/qivf_source.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace {

constexpr int samples_a_frame = 1920;

// Three frames of 16 x 16; the second one has no sound.
void write_movie(const std::string& path)
{
    img::qivf_header header;
    header.width = header.height = header.tile_width = header.tile_height = 16;
    header.rate_num = 25;
    header.rate_den = 1;
    header.has_audio = 1;
    header.audio_rate = 48000;
    header.audio_bits = 16;
    header.audio_channels = 1;
    int result = 0;
    const auto writer = img::qivf_create(path, header, {"scene=a=b", "draft"}, result);
    ASSERT_TRUE(writer) << result;
    img::qivf_frame frame;
    frame.width = frame.height = 16;
    for (std::size_t k = 0; k < 3; k++) {
        frame.planes[k].resize(256);
        std::fill(frame.planes[k].begin(), frame.planes[k].end(), static_cast<std::uint8_t>(200 - 60 * k));
    }
    frame.timecodes = {img::parse_timecode("01:02:03:04"), img::timecode(),
                       img::parse_timecode("00:00:00:01")};
    frame.attributes = {"scene=c"};
    const std::vector<unsigned char> sound(samples_a_frame * 2, 1);
    const img::qivf_write_item items[] = {{&frame, sound}, {&frame, {}}, {&frame, sound}};
    EXPECT_EQ(img::qivf_write_frames(*writer, items), 0);
    EXPECT_EQ(img::qivf_finish(*writer), 0);
}

TEST(qivf_source, a_layer_has_all_that_its_movie_holds)
{
    const scratch_folder scratch;
    const std::string path = scratch / "movie.qivf";
    write_movie(path);
    track_info layer;
    ASSERT_TRUE(open_reader_source(layer, ti_source_type::qivf, path, 2400));
    EXPECT_EQ(layer.frames, 3);
    EXPECT_EQ(layer.fpcs, 2500);
    img::image picture;
    ASSERT_TRUE(layer.read_frame(2, {}, picture));
    EXPECT_NEAR(picture.planes[2][0], 200, 3);
    EXPECT_NEAR(picture.planes[0][0], 80, 3);
    EXPECT_EQ(img::timecode_to_string(picture.timecode), "01:02:03:04");
    EXPECT_EQ(picture.frame, 2);
    EXPECT_EQ(static_cast<double>(picture.rate_num) / picture.rate_den, 25);
    EXPECT_EQ(picture.metadata,
              (std::map<std::string, std::string>{
                  {"draft", ""}, {"scene", "c"}, {"timecode", "01:02:03:04"}, {"timecode3", "00:00:00:01"}}));
    ASSERT_TRUE(layer.audible);
    std::vector<std::int16_t> heard(3 * samples_a_frame * 2);
    ASSERT_TRUE(layer.read_audio(0, 2500, 1, heard, true));
    for (std::size_t frame = 0; frame < 3; frame++)
        EXPECT_EQ(heard[(frame * samples_a_frame + 960) * 2], frame == 1 ? 0 : 257) << frame;
}

TEST(qivf_source, attribute_texts_are_split_once)
{
    std::map<std::string, std::string> metadata;
    for (const char* text : {"a=b=c", "plain", "="})
        add_attribute_text(metadata, text);
    EXPECT_EQ(metadata, (std::map<std::string, std::string>{{"a", "b=c"}, {"plain", ""}, {"", ""}}));
}

} // namespace
