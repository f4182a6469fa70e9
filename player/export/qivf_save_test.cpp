#include "player/export/qivf_save.h"

#include "platform/file.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

namespace {

struct QivfSave : testing::Test {
    scratch_folder folder;
    const std::string path = folder / "a.qivf";
    const img::image frame = img::construct_image("BGR", 8, 480, 288);
    int result = -1;

    std::unique_ptr<qivf_save_context2> begin(int width = 480, int quality = 90)
    {
        return std::make_unique<qivf_save_context2>(path, width, 288, quality, "me", &output_wave_format,
                                                    2500, result);
    }
    unsigned saved_frames()
    {
        const auto movie = img::qivf_open(path, result);
        return movie ? img::qivf_get_header(*movie).frame_count : 0;
    }
};

TEST_F(QivfSave, ReplacesAMovieOnlyWhenItIsComplete)
{
    begin(320);
    EXPECT_EQ(result, img::qivf_bad_tile_width);
    begin(480, 0);
    EXPECT_EQ(result, img::qivf_bad_quality);

    const auto add = [&](qivf_save_context2& movie, int count) {
        for (int i = 0; i < count; i++)
            EXPECT_EQ(movie.add_frame(frame, std::vector<unsigned char>(7680, 1)), 0);
    };
    add(*begin(), 20);
    EXPECT_FALSE(platform::examine(path)); // given up before anything was in the file
    add(*begin(), 30);
    EXPECT_EQ(saved_frames(), 25u);
    auto movie = begin();
    add(*movie, 60);
    EXPECT_EQ(saved_frames(), 25u);
    EXPECT_EQ(movie->finish(), 0);
    EXPECT_EQ(saved_frames(), 60u);
    add(*begin(), 30);
    EXPECT_EQ(saved_frames(), 60u);
}

TEST_F(QivfSave, KeepsWhatIsKnownOfAFrame)
{
    img::qivf_frame saved;
    write_frame_metadata(saved, frame);
    EXPECT_TRUE(saved.timecodes.empty() && saved.attributes.empty());

    img::image known = frame;
    known.frame = 7;
    known.rate_num = 24000;
    known.rate_den = 1001;
    known.keycode = img::make_keycode(1, 2, 3, 4, 5, 4, 64);
    known.timecode2 = img::timecode_from_frame(25, 2500);
    write_frame_metadata(saved, known);
    EXPECT_EQ(saved.timecodes, (std::vector{img::timecode{}, known.timecode2}));
    EXPECT_EQ(saved.attributes, (std::vector<std::string>{"source_frame=7", "source_frame_rate=23.98",
                                                          "source_keycode=01 02 000003 0004 05"}));
}

} // namespace
