#include "player/base/exceptions.h"
#include "player/media/source_opening.h"
#include "player/media/track_info.h"
#include "player/movies/ffmpeg_context.h"
#include "player/movies/ffmpeg_save.h"
#include "player/movies/wave_context.h"
#include "tests/scratch_folder.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <span>
#include <string>
#include <thread>
#include <vector>

namespace {

// Runs `ffmpeg` on a picture whose grey tells the number of its frame.
void make_movie(const std::string& path, int frames, const std::string& options)
{
    const std::string command = "ffmpeg -nostdin -v error -f lavfi -i "
                                "\"color=black:s=64x48:r=24000/1001,geq=lum='16+5*mod(N,40)':cb=128:cr=128\" "
                                "-frames:v " +
                                std::to_string(frames) + " -pix_fmt yuv420p " + options + " " + path;
    ASSERT_EQ(std::system(command.c_str()), 0) << command;
}

int grey_of(ffmpeg_context& movie, int frame)
{
    img::image picture;
    if (!movie.read_frame(frame, picture)) return -1;
    return picture.planes[1][picture.pixel_count() / 2];
}

int expected_grey(int frame)
{
    return static_cast<int>((frame % 40) * 5 * 1.164);
}

img::image grey_picture(int width, int height, int value)
{
    img::image picture = img::construct_image("BGR", 8, width, height);
    const auto level = static_cast<std::uint8_t>(value);
    img::fill_image(picture, level, level, level, 255);
    return picture;
}

TEST(movies, every_frame_is_the_right_one_in_any_order)
{
    const scratch_folder scratch;
    const std::string mp4 = scratch / "movie.mp4";
    make_movie(mp4, 300, "-c:v libx264 -qp 12 -bf 3 -g 100");
    const std::string mkv = scratch / "movie.mkv", ts = scratch / "movie.ts";
    ASSERT_EQ(
        std::system(("ffmpeg -nostdin -v error -i " + mp4 + " -c copy " + mkv + " -c copy " + ts).c_str()),
        0);
    const std::string h265 = scratch / "h265.ts", mpeg4 = scratch / "mpeg4.ts";
    make_movie(h265, 300, "-c:v libx265 -x265-params log-level=none:qp=12:keyint=100");
    make_movie(mpeg4, 300, "-c:v mpeg4 -q:v 2 -bf 2 -g 100");
    for (const std::string& path : {mp4, mkv, ts, h265, mpeg4}) {
        int error = 0;
        const auto movie = ffmpeg_context::open(path, error);
        ASSERT_TRUE(movie) << ffmpeg_error_text(error);
        EXPECT_EQ(movie->frame_count(), 300);
        EXPECT_NEAR(movie->frame_rate(), 24000.0 / 1001, 1e-6);
        EXPECT_EQ(movie->load_audio(), nullptr);
        std::vector<int> order = {299, 0, 150, 7, 151, 99, 100, 99, 98, 97};
        for (int i = 0; i < 300; i++)
            order.push_back(i);
        for (int i = 299; i >= 0; i--)
            order.push_back(i);
        for (const int frame : order)
            ASSERT_NEAR(grey_of(*movie, frame), expected_grey(frame), 2) << path << " frame " << frame;

        std::vector<std::thread> readers;
        std::atomic<int> wrong = 0;
        for (int reader = 0; reader < 4; reader++)
            readers.emplace_back([&, reader] {
                for (int frame = reader * 60; frame < reader * 60 + 60; frame++)
                    wrong += std::abs(grey_of(*movie, frame) - expected_grey(frame)) > 2;
            });
        for (std::thread& reader : readers)
            reader.join();
        EXPECT_EQ(wrong, 0) << path;
    }
}

std::string ffmpeg_output(const std::string& options, const std::string& path)
{
    const std::string command = "ffmpeg -nostdin -v error -y " + options + " " + path;
    EXPECT_EQ(std::system(command.c_str()), 0) << command;
    return path;
}

std::shared_ptr<ffmpeg_context> open_movie(const std::string& path)
{
    int error = 0;
    return ffmpeg_context::open(path, error);
}

TEST(movies, headers_that_tell_too_little_are_made_up_for)
{
    const scratch_folder scratch;
    const std::string whole = scratch / "whole.mp4";
    make_movie(whole, 90, "-c:v libx264 -qp 12 -g 25 -r 24000/1001");
    const std::string video = scratch / "video.mp4";
    make_movie(video, 200, "-vf settb=1/60000,setpts=N*1001 -r 60000/1001 -c:v libx264 -qp 12 -bf 2 -g 25");
    const struct {
        const char* options;
        int frames;
        double rate;
    } cases[] = {
        {"-c copy -f matroska - >", 90, 24000.0 / 1001},
        {"-c copy -f flv -flvflags no_metadata - >", 90, 24000.0 / 1001},
        {"-c:v mpeg4 -q:v 2 -f avi - >", 90, 24000.0 / 1001},
        {"-c:v mpeg2video -q:v 2 -bf 2 -f mxf - >", 90, 24000.0 / 1001},
        {"-c copy -movflags frag_keyframe -f mp4 ", 90, 24000.0 / 1001},
        {"-c:v mpeg2video -q:v 2 -bf 2 -f mpeg ", 90, 24000.0 / 1001},
    };
    for (const auto& c : cases) {
        const auto movie = open_movie(ffmpeg_output("-i " + whole + " " + c.options, scratch / "movie"));
        ASSERT_TRUE(movie) << c.options;
        EXPECT_EQ(movie->frame_count(), c.frames) << c.options;
        EXPECT_NEAR(movie->frame_rate(), c.rate, 1e-3) << c.options;
        for (const int frame : {c.frames - 1, 0, 60, 30, 59})
            EXPECT_NEAR(grey_of(*movie, frame), expected_grey(frame), 3) << c.options << frame;
    }
    const auto fast =
        open_movie(ffmpeg_output("-i " + video + " -c copy -f flv -flvflags no_metadata", scratch / "movie"));
    ASSERT_TRUE(fast);
    EXPECT_NEAR(fast->frame_rate(), 60000.0 / 1001, 1e-3);
    EXPECT_EQ(fast->frame_count(), 200);
    const auto slow = open_movie(
        ffmpeg_output("-f lavfi -i color=s=64x48:r=1:d=9 -c:v libx264 -bf 0", scratch / "slow.mkv"));
    ASSERT_TRUE(slow);
    EXPECT_EQ(slow->frame_count(), 9);
    const auto tape = open_movie(
        ffmpeg_output("-f lavfi -i color=s=720x576:r=25:d=0.4 -pix_fmt yuv420p", scratch / "tape.dv"));
    ASSERT_TRUE(tape);
    EXPECT_EQ(tape->frame_count(), 10);

    const std::string raw = ffmpeg_output("-i " + whole + " -c copy", scratch / "raw.h264");
    EXPECT_EQ(open_movie(raw)->frame_count(), 0);
}

TEST(movies, what_a_copy_lacks_is_missing)
{
    const scratch_folder scratch;
    const std::string picture = " -f lavfi -i color=s=64x48:r=25:d=4 ";
    const std::string sound = " -f lavfi -i sine=d=8 ";
    const std::string slides = " -vf settb=1/1000,setpts=N*2000 -vsync passthrough -frames:v 4 ";
    const struct {
        std::string options;
        const char* name;
        int frames;
    } whole[] = {{picture + sound + "-c:v libx264", "long.mp4", 100},
                 {picture + sound + "-c:v libx264 -c:a pcm_s16le", "long.avi", 100},
                 {picture + sound + "-c:v libx264", "long.mkv", 100},
                 {picture + slides + "-c:v libx264", "slides.mp4", 0},
                 {picture + slides + "-c:v libx264", "slides.mkv", 0}};
    for (const auto& c : whole) {
        const auto movie = open_movie(ffmpeg_output(c.options, scratch / c.name));
        ASSERT_TRUE(movie) << c.name;
        EXPECT_GE(movie->frame_count(), c.frames) << c.name;
        for (int frame = 0; frame < movie->frame_count(); frame++)
            EXPECT_GE(grey_of(*movie, frame), 0) << c.name << frame;
    }

    const std::string source = scratch / "source.mp4";
    make_movie(source, 240, "-c:v libx264 -qp 12 -g 24 -bf 0 -movflags +faststart");
    const struct {
        const char* name;
        const char* options;
    } cut[] = {{"cut.mp4", "-c copy -movflags +faststart"},
               {"cut.mkv", "-c copy"},
               {"cut.avi", "-c:v mjpeg -q:v 2"},
               {"cut.mxf", "-c:v mpeg2video -q:v 2 -bf 2"}};
    for (const auto& c : cut) {
        ffmpeg_output("-i " + source + " " + c.options, scratch / c.name);
        const std::string bytes = scratch.read(c.name);
        const auto movie = open_movie(scratch.write(c.name, bytes.substr(0, bytes.size() / 2)));
        ASSERT_TRUE(movie) << c.name;
        EXPECT_EQ(movie->frame_count(), 240) << c.name;
        EXPECT_THROW(grey_of(*movie, 239), io::eof_error) << c.name;
        for (const int frame : {50, 3, 40, 39})
            EXPECT_NEAR(grey_of(*movie, frame), expected_grey(frame), 3) << c.name << frame;
        EXPECT_THROW(grey_of(*movie, 200), io::eof_error) << c.name;
    }

    // These don't tell how long they were.
    for (const char* name :
         {"cut.ts", "cut.mpg", "cut.ogv", "cut.wmv", "cut.gif", "cut.apng", "cut.nut", "cut.y4m"}) {
        ffmpeg_output("-i " + source, scratch / name);
        const std::string bytes = scratch.read(name);
        std::vector<std::size_t> sizes{bytes.size(), bytes.size() / 2 + 1};
        if (bytes.starts_with("OggS")) sizes.push_back(bytes.rfind("OggS")); // without its last page
        for (const std::size_t size : sizes) {
            const auto movie = open_movie(scratch.write(name, bytes.substr(0, size)));
            ASSERT_TRUE(movie) << name;
            img::image picture;
            ASSERT_TRUE(movie->read_frame(movie->frame_count() - 1, picture)) << name;
            EXPECT_EQ(picture.fault.empty(), size == bytes.size()) << name;
        }
    }
}

TEST(movies, cameras_that_were_turned_show_upright_pictures)
{
    const scratch_folder scratch;
    ffmpeg_output("-f lavfi -i testsrc=s=64x48:d=0.2 -c:v ffv1 -pix_fmt bgr0", scratch / "flat.mov");
    const std::string flat = scratch.read("flat.mov");
    const std::size_t matrix = flat.find("tkhd") + 44; // of the track
    const std::string none(4, '\0'), one("\0\1\0\0", 4), minus_one("\xff\xff\0\0", 4);
    const struct {
        const char* angle;
        std::string cosine, sine, minus_sine;
    } turns[] = {{"0", one, none, none},
                 {"90", none, one, minus_one},
                 {"180", minus_one, none, none},
                 {"270", none, minus_one, one}};
    for (const auto& [angle, cosine, sine, minus_sine] : turns) {
        std::string file = flat;
        file.replace(matrix, 20, cosine + sine + none + minus_sine + cosine);
        const std::string turned = scratch.write("turned.mov", file);
        const std::string upright = ffmpeg_output("-i " + turned + " -c:v ffv1", scratch / "upright.mkv");
        const auto movie = open_movie(turned), expected = open_movie(upright);
        ASSERT_TRUE(movie && expected) << angle;
        EXPECT_EQ(movie->width(), expected->width()) << angle;
        img::image picture, wanted;
        ASSERT_TRUE(movie->read_frame(2, picture) && expected->read_frame(2, wanted)) << angle;
        EXPECT_EQ(picture.height, wanted.height) << angle;
        EXPECT_EQ(picture.planes, wanted.planes) << angle;
    }
}

// Frames stay on screen until the next one comes. Of several in one frame's time the last one counts.
TEST(movies, uneven_times_become_even_frames)
{
    const scratch_folder scratch;
    const std::string path = scratch / "uneven.mkv";
    make_movie(path, 39,
               "-c:v libx264 -qp 12 -bf 0 "
               "-bsf:v \"setts=time_base=1/1000:duration=41:ts='if(lt(N,21),N/3,7+(N-21)*3)/24/TB_OUT'\"");
    int error = 0;
    const auto movie = ffmpeg_context::open(path, error);
    ASSERT_TRUE(movie);
    int picture = 0;
    for (int frame = 0; frame < movie->frame_count(); frame++) {
        const auto begins_at = [&](int n) {
            return std::lround((n < 21 ? n / 3.0 : 7 + (n - 21) * 3) / 24 * movie->frame_rate());
        };
        while (picture < 38 && begins_at(picture + 1) <= frame)
            picture++;
        EXPECT_NEAR(grey_of(*movie, frame), expected_grey(picture), 2) << frame;
    }
    EXPECT_EQ(picture, 38);
}

// Pictures with 30 a second, at times in frames.
std::string make_recording(const std::string& path, const std::string& times)
{
    return ffmpeg_output("-f lavfi -i \"color=black:s=64x48:r=30,geq=lum='16+5*mod(N,40)':cb=128:cr=128,"
                         "settb=1/90000,setpts='(" +
                             times +
                             ")/30/TB'\" -vsync passthrough -enc_time_base 1:90000 "
                             "-video_track_timescale 90000 -frames:v 180 -c:v libx264 -qp 12 -bf 0 -g 30",
                         path);
}

void expect_all_pictures(ffmpeg_context& movie, int last, const std::string& name)
{
    int picture = 0;
    for (int frame = 0; frame < movie.frame_count(); frame++) {
        const int grey = grey_of(movie, frame);
        if (std::abs(grey - expected_grey(picture)) > 3) picture++;
        EXPECT_NEAR(grey, expected_grey(picture), 3) << name << frame;
    }
    EXPECT_EQ(picture, last) << name;
}

TEST(movies, pictures_at_uneven_times_have_a_frame_each)
{
    const scratch_folder scratch;
    const std::string recordings[] = {
        "N+0.2*mod(N*7,5)/5+max(N-60,0)*0.25-max(N-120,0)*0.25", // as phones do where the light changes
        "N+0.75*not(mod(N+5,20))",                               // some are late
        "N+0.5*gt(N,60)",
        "N+0.25*min(N,90)", // in the dark at first
        "N+0.45*random(1)",
    };
    for (const std::string& times : recordings) {
        const std::string phone = make_recording(scratch / "phone.mp4", times);
        for (const std::string name : {"phone.mp4", "copy.mkv", "copy.ts"}) {
            const std::string path = scratch / name;
            if (path != phone) ffmpeg_output("-i " + phone + " -c copy", path);
            const auto movie = open_movie(path);
            ASSERT_TRUE(movie) << name << times;
            EXPECT_EQ(movie->frame_rate(), 30) << name << times;
            expect_all_pictures(*movie, 179, name + times);
        }
    }
}

// Phones trim without encoding anew: an edit list tells where the film ends.
TEST(movies, trimmed_recordings_end_where_they_are_cut)
{
    const scratch_folder scratch;
    make_recording(scratch / "phone.mp4", "N+0.2*mod(N*7,5)/5+gt(N,20)");
    std::string bytes = scratch.read("phone.mp4");
    const std::size_t edits = bytes.find("elst");
    ASSERT_NE(edits, bytes.npos);
    bytes.replace(edits + 12, 4, std::string("\0\0\x0B\xB8", 4)); // 3000 ms
    const auto movie = open_movie(scratch.write("trimmed.mp4", bytes));
    ASSERT_TRUE(movie);
    EXPECT_EQ(movie->frame_count(), 90);
    expect_all_pictures(*movie, 88, "trimmed");
}

TEST(movies, a_glitch_leaves_the_rate_alone)
{
    const scratch_folder scratch;
    const std::string film = ffmpeg_output(
        "-f lavfi -i color=s=64x48:r=24000/1001:d=60 -video_track_timescale 24000 -c:v libx264 -bf 0",
        scratch / "film.mp4");
    for (const char* name : {"late.mp4", "late.mkv", "late.ts"}) {
        const auto movie = open_movie(ffmpeg_output(
            "-i " + film + " -c copy -bsf:v \"setts=ts=TS+eq(N\\,20)*0.6*DURATION\"", scratch / name));
        ASSERT_TRUE(movie) << name;
        EXPECT_NEAR(movie->frame_rate(), 23.976, 0.001) << name;
    }
}

TEST(movies, recordings_with_left_out_frames_lose_no_picture)
{
    const scratch_folder scratch;
    const std::string recorded =
        " -f lavfi -i \"color=black:s=64x48:r=60:d=4,geq=lum='16+5*mod(N,40)':cb=128:"
        "cr=128,select='lt(n,60)+gt(n,180)+not(mod(n,20))'\" -vsync vfr ";
    const struct {
        const char *name, *options;
    } cases[] = {{"whole.mp4", "-c:v libx264 -qp 12"},
                 {"parts.mp4", "-c:v libx264 -qp 12 -g 30 -movflags frag_keyframe"},
                 {"copy.mkv", nullptr}}; // states the average
    for (const auto& c : cases) {
        const std::string path =
            ffmpeg_output(c.options ? recorded + c.options : "-i " + (scratch / "whole.mp4") + " -c copy",
                          scratch / c.name);
        const auto movie = open_movie(path);
        ASSERT_TRUE(movie) << c.name;
        EXPECT_EQ(movie->frame_count(), 240) << c.name;
        EXPECT_EQ(movie->frame_rate(), 60) << c.name;
        for (int frame = 0; frame < 240; frame++) {
            const int picture = frame < 60 || frame > 180 ? frame : frame / 20 * 20;
            EXPECT_NEAR(grey_of(*movie, frame), expected_grey(picture), 3) << c.name << frame;
        }

        // A composition that was saved when such movies had their average rate.
        track_info layer;
        layer.source_type = ti_source_type::ffmpeg;
        layer.path = path;
        layer.frames = 126;
        layer.fpcs = layer.fpcs2 = 3150;
        layer.set_in_out_points(40, 100);
        layer.open_source();
        EXPECT_EQ(layer.frames, 240) << c.name;
        EXPECT_EQ(layer.length(), 126) << c.name;
        EXPECT_EQ(layer.in_point(), 40) << c.name;
        EXPECT_EQ(layer.out_point(), 100) << c.name;
    }

    // There were as many frames as pictures. The others don't cover what follows in a composition.
    track_info layer;
    layer.source_type = ti_source_type::ffmpeg;
    layer.path =
        ffmpeg_output("-f lavfi -i color=s=64x48:r=25:d=4 -vf \"select='lt(n,30)+gt(n,70)'\" -vsync vfr",
                      scratch / "short.gif");
    layer.frames = 59;
    layer.fpcs = layer.fpcs2 = 2500;
    layer.open_source();
    EXPECT_EQ(layer.frames, 100);
    EXPECT_EQ(layer.out_point(), 59);

    // Fields come at twice the rate of frames, and film has two or three of them.
    for (const char* times : {"2*N", "floor(2.5*N)"}) {
        const auto movie = open_movie(
            ffmpeg_output(std::string("-f lavfi -i color=s=64x48:d=4 -vf \"settb=1/60,setpts='") + times +
                              "'\" -vsync passthrough -enc_time_base 1:60 -bf 0 -c:v libx264",
                          scratch / "fields.mp4"));
        ASSERT_TRUE(movie) << times;
        EXPECT_EQ(movie->frame_count(), 100) << times;
    }
}

TEST(movies, what_was_cut_off_counts_for_nothing)
{
    const scratch_folder scratch;
    const std::string whole = scratch / "whole.mp4";
    make_movie(whole, 300, "-c:v libx264 -qp 12 -bf 0 -g 100 -sc_threshold 0");
    const struct {
        const char *name, *before, *after;
        int frames, uncut;
    } cases[] = {{"cut.mp4", "-ss 5", "", 180, 200}, {"late.mkv", "", "-output_ts_offset 5", 300, 420}};
    for (const auto& c : cases) {
        const std::string path = scratch / c.name;
        const std::string command = std::string("ffmpeg -nostdin -v error ") + c.before + " -i " + whole +
                                    " -c copy " + c.after + " " + path;
        ASSERT_EQ(std::system(command.c_str()), 0) << command;
        int error = 0;
        const auto movie = ffmpeg_context::open(path, error);
        ASSERT_TRUE(movie);
        EXPECT_EQ(movie->frame_count(), c.frames) << c.name;
        EXPECT_TRUE(movie->had_frame_count(c.uncut)) << c.name;
        EXPECT_NEAR(grey_of(*movie, 0), expected_grey(300 - c.frames), 2) << c.name;
        EXPECT_NEAR(grey_of(*movie, c.frames - 1), expected_grey(299), 2) << c.name;

        // A composition that knows the old length, and cuts 100 .. 150 out of it.
        track_info layer;
        layer.source_type = ti_source_type::ffmpeg;
        layer.path = path;
        layer.frames = c.uncut;
        layer.set_in_out_points(100, 150);
        layer.open_source();
        EXPECT_EQ(layer.frames, c.frames) << c.name;
        EXPECT_EQ(layer.in_point(), 100) << c.name;
        EXPECT_EQ(layer.out_point(), 150) << c.name;
        layer.ffmpeg_source.reset();
        layer.open_source(); // as it is stored now
        EXPECT_EQ(layer.in_point(), 100) << c.name;

        layer.ffmpeg_source.reset();
        layer.frames = c.uncut;
        layer.set_in_out_points(c.frames + 5, c.uncut * 3);
        layer.open_source();
        EXPECT_EQ(layer.in_point(), c.frames - 1) << c.name;
        EXPECT_EQ(layer.loop_count(), 3) << c.name;
    }
}

TEST(movies, one_that_is_exported_anew_does_not_mix_with_the_old)
{
    const scratch_folder scratch;
    const std::string path = scratch / "movie.mp4", anew = scratch / "new.mp4";
    make_movie(path, 300, "-c:v libx264 -qp 12 -g 50");
    make_movie(anew, 200, "-vf lutyuv=y=235 -c:v libx264 -qp 12");
    track_info layer;
    ASSERT_TRUE(open_reader_source(layer, ti_source_type::ffmpeg, path, 2500));
    layer.set_in_out_points(20, 90);
    const cache_key old_frame = layer.frame_cache_key(0, cache_resolution_type::full, layer.tf);

    std::filesystem::rename(anew, path);
    for (const int frame : {0, 299, 120})
        EXPECT_NEAR(grey_of(*layer.ffmpeg_source, frame), expected_grey(frame), 2) << frame;
    layer.reload_files();
    EXPECT_EQ(layer.frames, 200);
    EXPECT_EQ(layer.in_point(), 20);
    EXPECT_EQ(layer.out_point(), 90);
    EXPECT_NEAR(grey_of(*layer.ffmpeg_source, 120), 255, 2);
    EXPECT_NE(layer.frame_cache_key(0, cache_resolution_type::full, layer.tf), old_frame);

    make_movie(path, 100, "-y -c:v libx264 -qp 12"); // over the one that is open
    EXPECT_EQ(grey_of(*layer.ffmpeg_source, 10), -1);
    layer.take_newer_movie();
    EXPECT_EQ(layer.frames, 100);
    EXPECT_NEAR(grey_of(*layer.ffmpeg_source, 10), expected_grey(10), 2);
}

TEST(movies, colours_are_those_that_the_file_tells_of)
{
    const scratch_folder scratch;
    const char* options[] = {
        "-pix_fmt yuv420p -vf scale=out_color_matrix=bt601",
        "-pix_fmt yuv420p -vf scale=out_color_matrix=bt709 -colorspace bt709",
        "-pix_fmt yuv420p -vf scale=out_color_matrix=bt601:out_range=full -color_range pc",
        "-pix_fmt yuv420p10le -vf scale=out_color_matrix=bt709 -colorspace bt709",
        "-pix_fmt yuv444p -vf scale=out_color_matrix=bt601",
    };
    for (const char* option : options) {
        const std::string path = scratch / "movie.mkv";
        const std::string command =
            std::string("ffmpeg -nostdin -v error -y -f lavfi -i color=0xC86428:s=64x48 -frames:v 3 ") +
            option + " -c:v libx264 -qp 4 " + path;
        ASSERT_EQ(std::system(command.c_str()), 0) << command;
        int error = 0;
        const auto movie = ffmpeg_context::open(path, error);
        img::image picture;
        ASSERT_TRUE(movie && movie->read_frame(1, picture)) << option;
        EXPECT_NEAR(picture.planes[2][100], 0xC8, 3) << option;
        EXPECT_NEAR(picture.planes[1][100], 0x64, 3) << option;
        EXPECT_NEAR(picture.planes[0][100], 0x28, 3) << option;
    }
}

TEST(movies, sound_is_in_step_with_the_pictures)
{
    const scratch_folder scratch;
    const std::string pictures = scratch / "pictures.mkv";
    const std::string path = scratch / "click.mkv";
    make_movie(pictures, 50, "-c:v libx264");
    // The pictures begin half a second after the sound, which ticks at every whole second.
    const std::string command = "ffmpeg -nostdin -v error -itsoffset 0.5 -i " + pictures +
                                " -f lavfi -i \"aevalsrc='lt(mod(t,1),0.01)*0.9*sin(6283*t)':s=48000:d=3.5\" "
                                "-map 0 -map 1 -c:v copy -c:a pcm_s16le " +
                                path;
    ASSERT_EQ(std::system(command.c_str()), 0);
    // Browsers' recordings don't tell how long they are.
    const std::string recorded =
        ffmpeg_output("-i " + path + " -c copy -f matroska -live 1 - >", scratch / "recorded");
    for (const std::string& file : {path, recorded}) {
        const auto movie = open_movie(file);
        ASSERT_TRUE(movie) << file;
        const auto sound = movie->load_audio();
        ASSERT_TRUE(sound) << file;
        std::vector<std::int16_t> samples(48000 * 2);
        wave_context_read(*sound, 0, 1, samples, true);
        const auto loud = std::find_if(samples.begin(), samples.end(), [](int s) { return s > 8000; });
        EXPECT_NEAR(static_cast<double>(loud - samples.begin()) / 2 / 48000, 0.5, 0.005) << file;
    }
}

TEST(movies, sound_of_unknown_length_ends_with_the_pictures)
{
    const scratch_folder scratch;
    ffmpeg_output("-f lavfi -i color=s=64x48:d=1 -f lavfi -i sine=d=1 -movflags frag_keyframe+empty_moov",
                  scratch / "parts.mp4");
    std::string bytes = scratch.read("parts.mp4");
    for (std::size_t at = 0; (at = bytes.find("mdhd", at + 1)) != std::string::npos;)
        bytes.replace(at + 20, 4, 4, '\xFF'); // the length
    const auto sound = open_movie(scratch.write("parts.mp4", bytes))->load_audio();
    ASSERT_TRUE(sound);
    EXPECT_NEAR(wave_context_duration(*sound), 1, 0.1);
}

TEST(movies, joined_parts_stay_in_step)
{
    const scratch_folder scratch;
    const std::string part = scratch / "part.mp4", path = scratch / "joined.mp4";
    const std::string command =
        "ffmpeg -nostdin -v error -f lavfi -i color=s=64x48:r=25 -f lavfi -i "
        "\"aevalsrc='lt(t,0.01)*0.9*sin(6283*t)':s=48000\" -t 1 -c:v libx264 -c:a aac " +
        part + " && yes \"file '" + part + "'\" | head -20 > " + (scratch / "list") +
        " && ffmpeg -nostdin -v error -f concat -safe 0 -i " + (scratch / "list") + " -c copy " + path;
    ASSERT_EQ(std::system(command.c_str()), 0);
    int error = 0;
    const auto movie = ffmpeg_context::open(path, error);
    ASSERT_TRUE(movie);
    const auto sound = movie->load_audio();
    ASSERT_TRUE(sound);
    wave_context_wait(*sound);
    const std::span<const unsigned char> bytes = wave_context_samples(*sound);
    const std::span samples(reinterpret_cast<const std::int16_t*>(bytes.data()), bytes.size() / 2);
    for (int second = 0; second < 20; second++) {
        const auto around =
            samples.subspan(static_cast<std::size_t>(std::max(second * 48000 - 4800, 0)), 9600);
        const auto loud = std::find_if(around.begin(), around.end(), [](int s) { return s > 8000; });
        EXPECT_NEAR(static_cast<double>(loud - around.begin()), second ? 4800 : 0, 96) << second;
    }
}

TEST(movies, what_is_no_movie_is_refused)
{
    const scratch_folder scratch;
    make_movie(scratch / "movie.mp4", 30, "-c:v libx264");
    const std::string bytes = scratch.read("movie.mp4");
    scratch.write("text.txt", std::string(5000, 'a') + "\n#EXTM3U\n");
    scratch.write("cut.mp4", bytes.substr(0, bytes.size() / 2));
    scratch.write("remote.m3u8", "#EXTM3U\n#EXT-X-TARGETDURATION:5\n#EXTINF:5,\nhttp://127.0.0.1:1/a.ts\n");
    const std::string cover =
        "ffmpeg -nostdin -v error -f lavfi -i sine=d=1 -f lavfi -i color=red:s=64x64:d=0.04 -map 0 "
        "-map 1 -c:v mjpeg -disposition:v attached_pic " +
        (scratch / "song.mp3");
    ASSERT_EQ(std::system(cover.c_str()), 0);
    for (const char* file : {"text.txt", "cut.mp4", "remote.m3u8", "song.mp3", "missing.mp4"}) {
        int error = 0;
        const auto movie = ffmpeg_context::open(scratch / file, error);
        EXPECT_TRUE(!movie || movie->frame_count() == 0) << file;
    }
    // Damage within costs pictures, not the program.
    std::string damaged = bytes;
    for (std::size_t i = 0; i < 200; i++)
        damaged[(i * 7919 + 40) % damaged.size()] ^= 0x55;
    int error = 0;
    if (const auto movie = ffmpeg_context::open(scratch.write("damaged.mp4", damaged), error))
        for (int frame = 0; frame < std::min(movie->frame_count(), 40); frame++)
            grey_of(*movie, frame);
}

TEST(movie_writing, files_hold_every_frame_at_its_time)
{
    const scratch_folder scratch;
    const struct {
        const char* format;
        int width, height;
        int rate;
        double exact;
    } cases[] = {{"mp4", 64, 48, 2398, 24000.0 / 1001},
                 {"webm", 63, 47, 2500, 25},
                 {"wmv", 64, 48, 2997, 30000.0 / 1001}};
    for (const auto& c : cases) {
        const std::string path = scratch / (std::string("movie.") + c.format);
        int error = 0;
        const auto writer = ffmpeg_save_context::open(path, c.format, c.width, c.height, c.rate, 90, error);
        ASSERT_TRUE(writer) << ffmpeg_error_text(error);
        for (int i = 0; i < 30; i++)
            ASSERT_EQ(writer->write_frame(grey_picture(c.width + 1, c.height, i * 8)), 0);
        EXPECT_EQ(scratch.read(std::string("movie.") + c.format), "") << "it isn't complete yet";
        ASSERT_EQ(writer->close(), 0);
        const auto movie = ffmpeg_context::open(path, error);
        ASSERT_TRUE(movie) << c.format;
        EXPECT_EQ(movie->frame_count(), 30) << c.format;
        EXPECT_NEAR(movie->frame_rate(), c.exact, 0.01) << c.format;
        for (const int frame : {29, 0, 13})
            EXPECT_NEAR(grey_of(*movie, frame), frame * 8, 5) << c.format << " frame " << frame;
    }
}

TEST(movie_writing, the_quality_decides)
{
    const scratch_folder scratch;
    img::image noise = grey_picture(128, 96, 0);
    for (std::size_t i = 0; i < noise.pixel_count(); i++)
        noise.planes[1][i] = static_cast<std::uint8_t>(i * 2654435761u >> 13);
    const auto size_of = [&](const std::string& kind, int quality) {
        const std::string path = scratch / "movie";
        int error = 0;
        const auto writer =
            kind == "jpeg"
                ? ffmpeg_save_context::open_quicktime(path, 0x6A706567, 128, 96, 2500, quality, error)
                : ffmpeg_save_context::open(path, kind, 128, 96, 2500, quality, error);
        for (int i = 0; i < 5; i++)
            writer->write_frame(noise);
        EXPECT_EQ(writer->close(), 0);
        return static_cast<double>(scratch.read("movie").size());
    };
    for (const char* const kind : {"mp4", "webm", "jpeg"})
        EXPECT_GT(size_of(kind, 90), 1.2 * size_of(kind, 20)) << kind;
}

TEST(movie_writing, quicktime_files_open_elsewhere_whatever_the_codec)
{
    const scratch_folder scratch;
    for (const std::string codec : {"avc1", "apch", "raw ", "v210"}) {
        std::uint32_t code = 0;
        for (const char c : codec)
            code = code << 8 | static_cast<unsigned char>(c);
        const std::string path = scratch / "movie.mov";
        int error = 0;
        const auto writer = ffmpeg_save_context::open_quicktime(path, code, 65, 49, 2500, 90, error);
        ASSERT_TRUE(writer) << codec << ": " << ffmpeg_error_text(error);
        for (int i = 0; i < 3; i++)
            ASSERT_EQ(writer->write_frame(grey_picture(65, 49, 100 + i * 20)), 0);
        ASSERT_EQ(writer->close(), 0);
        EXPECT_EQ(scratch.read("movie.mov").find("colr") == std::string::npos, codec == "raw ") << codec;
        const auto movie = ffmpeg_context::open(path, error);
        ASSERT_TRUE(movie && movie->frame_count() == 3) << codec;
        EXPECT_NEAR(grey_of(*movie, 2), 140, 3) << codec;
    }
}

TEST(movie_writing, failures_reach_the_caller)
{
    const scratch_folder scratch;
    int error = 0;
    EXPECT_EQ(ffmpeg_save_context::open(scratch / "none/movie.mp4", "mp4", 64, 48, 2500, 50, error), nullptr);
    EXPECT_EQ(ffmpeg_error_text(error), "No such file or directory");
    EXPECT_EQ(ffmpeg_save_context::open(scratch / "movie.mp4", "mp4", 0, 48, 2500, 50, error), nullptr);
    EXPECT_LT(error, 0);

    for (const img::image& wrong :
         {grey_picture(66, 48, 0), grey_picture(63, 48, 0), img::construct_image("Y", 8, 64, 48)}) {
        const auto writer = ffmpeg_save_context::open(scratch / "movie.mp4", "mp4", 64, 48, 2500, 50, error);
        ASSERT_TRUE(writer);
        EXPECT_LT(writer->write_frame(wrong), 0);
        EXPECT_LT(writer->close(), 0);
    }
    EXPECT_TRUE(std::filesystem::is_empty(scratch.path()));

    const auto full = ffmpeg_save_context::open("/dev/full", "mp4", 64, 48, 2500, 50, error);
    if (full) {
        full->write_frame(grey_picture(64, 48, 100));
        EXPECT_EQ(ffmpeg_error_text(full->close()), "No space left on device");
    }
}

} // namespace
