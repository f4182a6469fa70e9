#include "player/base/command_messages.h"
#include "player/document/patient_work.h"
#include "player/document/shell_services.h"
#include "player/document/state.h"
#include "player/media/awaited_frame.h"
#include "player/media/frame_cache.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <set>
#include <thread>
#include <unistd.h>

namespace {

using jiv::state;
using texts = std::vector<std::string>;

std::string reported;

struct sequences : testing::Test {
    sequences()
    {
        reported.clear();
        command_message_hook = [](const std::string& line) { reported += line; };
    }
    ~sequences() override
    {
        command_message_hook = nullptr;
        flush_frame_cache();
    }

    void write_frames(const texts& names, int width = 6)
    {
        for (const std::string& name : names) {
            std::filesystem::create_directories(std::filesystem::path(scratch / name).parent_path());
            img::save_image(img::construct_image("BGR", 8, width, 4), scratch / name);
        }
    }
    void render(const std::string& name, int first, int count)
    {
        texts names;
        for (int i = first; i < first + count; i++)
            names.push_back(name + "." + std::to_string(i) + ".png");
        write_frames(names);
    }
    void choose_version(int layer, const std::string& version)
    {
        document.layer_at(layer).set_version(version);
        document.finish_looks();
    }
    bool open(const std::string& name, bool after_selected = false, bool pair_stereo = false)
    {
        return document.open_file_as_layer(scratch / name, false, after_selected, pair_stereo);
    }
    track_info& layer() { return document.layer_at(0); }

    // Of the uppermost whole film there; 0 without one.
    int frame_number_at(int time)
    {
        for (const track_info& film : document.tracks_)
            if (film.source_type == ti_source_type::sequence && film.scale_x == 100 &&
                film.source_frame_at(time) >= 0)
                return std::stoi(trailing_digits(film.frame_source_name(film.source_frame_index_at(time))));
        return 0;
    }
    // A brush layer whose pictures tell for which frame they are.
    void write_notes()
    {
        document.add_brush_sequence_layer();
        for (int time = 0; time < document.timeline_length(); time++)
            if (const int number = frame_number_at(time)) {
                img::image& canvas = *layer().brush_image_at(time);
                canvas.planes[0][time] = static_cast<std::uint8_t>(number);
                canvas.planes[3][time] = 255;
            }
    }
    // Frames that have theirs; below 0 where that is for another one.
    std::set<int> noted_frames()
    {
        std::set<int> frames;
        notes = 0;
        for (int time = 0; time < document.timeline_length(); time++) {
            if (!layer().has_brush_image_at(time)) continue;
            for (const int number : layer().brush_image_at(time)->planes[0]) {
                if (number == 0) continue;
                frames.insert(frame_number_at(time) == number ? number : -number);
                notes++;
            }
        }
        return frames;
    }

    scratch_folder scratch;
    state document;
    int notes = 0; // on those frames, several on some
};

TEST_F(sequences, a_frame_opens_its_sequence_and_is_shown)
{
    write_frames({"shot.0099.png", "shot.0100.png", "shot.0101.png", "shot.0103.png", "other.0102.png"});
    ASSERT_TRUE(open("shot.0101.png"));
    EXPECT_EQ(layer().name, "shot.####.png");
    EXPECT_EQ(layer().frames, 5); // one is still to come
    EXPECT_EQ(layer().width, 6);
    EXPECT_EQ(document.work_area_end(), 5);
    EXPECT_EQ(document.time(), 2);
    EXPECT_NE(layer().frame_image_at(document.context()), nullptr);
}

TEST_F(sequences, frames_go_by_number_and_most_gaps_keep_their_place)
{
    const struct {
        const char* opened;
        texts files, names;
    } cases[] = {
        {"a.0001.png",
         {"a.0001.png", "a.0002.png", "a.0004.png"},
         {"a.0001.png", "a.0002.png", "a.0003.png", "a.0004.png"}},
        {"b.0001.png",
         {"b.0001.png", "b.0005.png", "b.0010.png"},
         {"b.0001.png", "b.0005.png", "b.0010.png"}},
        {"c.8.png", {"c.8.png", "c.9.png", "c.11.png"}, {"c.8.png", "c.9.png", "c.10.png", "c.11.png"}},
        // A pattern may cover names with zeros.
        {"d.*.png", {"d.08.png", "d.09.png", "d.11.png"}, {"d.08.png", "d.09.png", "d.10.png", "d.11.png"}},
        // Two files for one frame: the one that was opened
        {"e.1.png", {"e.1.PNG", "e.1.png", "e.2.PNG"}, {"e.1.png", "e.2.PNG"}},
        {"g1.png", {"g01.png", "g1.png", "g2.png"}, {"g1.png", "g2.png"}},
        {"n.-002.png",
         {"n.-002.png", "n.-001.png", "n.0001.png", "n.0002.png"},
         {"n.-002.png", "n.-001.png", "n.0000.png", "n.0001.png", "n.0002.png"}},
        {"m.1.png", {"m.-2.png", "m.1.png", "m.-1.png"}, {"m.-2.png", "m.-1.png", "m.0.png", "m.1.png"}},
        // Numbers outgrow their zeros; a date and another take don't belong.
        {"h.?.png",
         {"h.8.png", "h.9.png", "h.10.png", "h.11.png", "h.20240512.png"},
         {"h.8.png", "h.9.png", "h.10.png", "h.11.png"}},
        {"k01.png", {"k01.png", "k02.png", "k101.png", "k102.png"}, {"k01.png", "k02.png"}},
        // Folders
        {"f", {"f/b10.png", "f/b2.png", "f/a.png", "f/notes/x.png"}, {"a.png", "b2.png", "b10.png"}},
    };
    for (const auto& c : cases) {
        write_frames(c.files);
        ASSERT_TRUE(open(c.opened)) << c.opened;
        EXPECT_EQ(*layer().names, c.names) << c.opened;
        EXPECT_EQ(layer().frames, std::ssize(c.names));
    }
    EXPECT_EQ(layer().name, "f");
    EXPECT_EQ(reported, "");
}

TEST_F(sequences, some_files_are_stills)
{
    document.set_fpcs(2398);
    write_frames(
        {"alone.0001.png", "title.png", "is it 7?.png", "x.20240131123456.png", "x.20240131123457.png"});
    for (const char* name : {"alone.0001.png", "title.png", "is it 7?.png", "x.20240131123456.png"}) {
        ASSERT_TRUE(open(name)) << name;
        EXPECT_EQ(layer().source_type, ti_source_type::image);
        EXPECT_EQ(layer().name, name);
        EXPECT_EQ(layer().length(), 24);
        EXPECT_EQ(layer().width, 6);
    }
    write_frames({"alone.0002.png"});
    EXPECT_TRUE(document.open_file_as_layer(scratch / "alone.0001.png", true, false, false));
    EXPECT_EQ(layer().source_type, ti_source_type::image);
}

TEST_F(sequences, what_cannot_be_opened_adds_nothing)
{
    scratch.write("readme.txt");
    scratch.write("last.zplcomp");
    EXPECT_FALSE(open(""));
    EXPECT_NE(reported.find("Path contains no images"), reported.npos) << reported;
    write_frames({"shot.98.png", "shot.99.png"});
    EXPECT_FALSE(open("shot.?.png"));
    scratch.write("damaged.png", "no picture");
    for (const char* const pipe : {"pipe.png", "pipe.mov"}) // nobody writes to them
        ASSERT_EQ(std::system(("mkfifo " + (scratch / pipe)).c_str()), 0);
    for (const char* name :
         {"gone.png", "damaged.png", "gone.mov", "pipe.png", "pipe.mov", "last.zplcomp", "LAST.JIVCOMP"}) {
        reported.clear();
        EXPECT_FALSE(open(name));
        EXPECT_NE(reported, "") << name;
    }
    EXPECT_EQ(document.layer_count(), 0);
}

TEST_F(sequences, a_disk_that_hangs_keeps_no_window_waiting)
{
    write_frames({"a.png"});
    // A file server that has leased a file to somebody answers once that one has given it back.
    std::signal(SIGIO, SIG_IGN);
    const int late = ::open(scratch.write("late.png").c_str(), O_RDWR | O_CLOEXEC);
    ASSERT_EQ(fcntl(late, F_SETLEASE, F_WRLCK), 0);
    static bool gives_up;
    jiv::shell.await_disk = [](const std::string&, const std::function<bool(int)>& wait) {
        return wait(gives_up ? 50 : 20'000);
    };
    gives_up = true;
    EXPECT_FALSE(open("late.png"));
    gives_up = false;
    EXPECT_TRUE(open("a.png"));
    EXPECT_EQ(document.layer_count(), 1);
    EXPECT_NE(layer().frame_image_at(document.context()), nullptr);
    EXPECT_EQ(reported, "");
    EXPECT_FALSE(open("none.png"));
    EXPECT_NE(reported, ""); // by the thread that waited

    jiv::shell.await_disk = nullptr;
    close(late);
}

TEST_F(sequences, a_list_names_frames_that_need_not_exist)
{
    EXPECT_TRUE(document.open_file_or_sequence(scratch / "shot.####.png", "1-5/2,4"));
    EXPECT_EQ(*layer().names, (texts{"shot.0001.png", "shot.0003.png", "shot.0005.png", "shot.0004.png"}));
    write_frames({"shot.0003.png"});
    layer().frame_image_fp_at(document.context_at(1));
    EXPECT_EQ(layer().width, 6);
    EXPECT_EQ(layer().crop_wh.y, 4);
    EXPECT_FALSE(document.open_file_or_sequence(scratch / "shot.####.png", "2-1"));
    EXPECT_EQ(document.layer_count(), 1);
}

TEST_F(sequences, a_new_layer_can_follow_the_selected_one)
{
    write_frames({"a.01.png", "a.02.png", "a.03.png"});
    open("a.01.png", true); // nothing is selected yet
    EXPECT_EQ(document.timeline_length(), 10);
    document.set_work_area_end(3);
    for (int i = 0; i < 3; i++)
        open("a.01.png", true);
    EXPECT_EQ(layer().begin, 9);
    EXPECT_EQ(document.timeline_length(), 12);
    EXPECT_EQ(document.work_area_end(), 12);
}

TEST_F(sequences, a_rescan_finds_new_frames_and_follows_the_render)
{
    texts names;
    for (int i = 10; i < 22; i++)
        names.push_back("r." + std::to_string(i) + ".png");
    write_frames(names);
    open("r.21.png"); // r.*.png
    document.set_time(11);
    names.clear();
    for (int i = 23; i < 32; i++)
        names.push_back("r." + std::to_string(i) + ".png");
    write_frames(names);
    document.rescan_sequence_layer(0);
    EXPECT_EQ(layer().frames, 22);
    EXPECT_EQ((*layer().names)[12], "r.22.png"); // later frames don't move when it comes
    EXPECT_EQ(document.work_area_end(), 22);
    EXPECT_EQ(document.time(), 20);

    layer().set_in_out_points(2, 20);
    write_frames({"r.32.png", "r.33.png"});
    document.rescan_sequence_layer(0);
    EXPECT_EQ(layer().frames, 24);
    EXPECT_EQ(layer().in_point(), 2);
    EXPECT_EQ(layer().out_point(), 20);

    for (const auto& file : std::filesystem::directory_iterator(scratch.path()))
        std::filesystem::remove(file);
    document.rescan_sequence_layer(0);
    EXPECT_EQ(layer().frames, 24);
}

// Who has painted on frame 1016 finds it there, whatever arrives.
TEST_F(sequences, a_render_that_grows_moves_no_frame)
{
    write_frames({"r.1011.png", "r.1012.png", "r.1013.png"});
    open("r.1011.png");
    document.add_brush_sequence_layer();
    track_info& notes = document.layer_at(0);
    track_info& film = document.layer_at(1);
    const auto is_at = [&](const char* name, int time) {
        return film.frame_source_name(film.source_frame_index_at(time)) == scratch / name;
    };
    document.set_time(1);
    notes.brush_image_at(1);
    document.begin_brush_stroke();

    write_frames({"r.1006.png", "r.1024.png"}); // few of those between
    document.rescan_sequence_layer(1);
    EXPECT_EQ(film.frames, 19);
    EXPECT_EQ(film.begin, 0);
    EXPECT_EQ(notes.begin, 0);
    EXPECT_EQ(document.time(), 6); // where the next stroke belongs
    EXPECT_TRUE(is_at("r.1012.png", 6));
    EXPECT_TRUE(notes.has_brush_image_at(6));
    EXPECT_EQ(notes.timeline_out_point(), 19);
    EXPECT_EQ(document.timeline_length(), 19);
    EXPECT_EQ(document.work_area_begin(), 0);
    EXPECT_FALSE(document.can_undo());

    // There is room in front, and the layer is cut and slower.
    film.begin = 40;
    film.set_retime_factor(2);
    film.set_in_out_points(4, 20);
    document.set_timeline_length(100, true);
    ASSERT_TRUE(is_at("r.1012.png", 52));
    document.nudge_selected_layers({1, 0});
    write_frames({"r.1004.png", "r.1030.png"});
    document.rescan_sequence_layer(1);
    EXPECT_TRUE(document.can_undo());
    EXPECT_FALSE(document.changed_since_undoable_edit()); // by people
    EXPECT_EQ(film.begin, 36);
    EXPECT_EQ(notes.begin, 0);
    EXPECT_EQ(film.timeline_in_point(), 44);
    EXPECT_EQ(film.timeline_out_point(), 60);
    EXPECT_TRUE(is_at("r.1012.png", 52));
}

// Those of a whole shot, say, of which the first ones are still missing.
TEST_F(sequences, a_rescan_leaves_named_frames_at_their_times)
{
    write_frames({"r.11.png", "r.12.png", "r.20.png"});
    document.open_file_or_sequence(scratch / "r.11.png", "9-30");
    document.rescan_sequence_layer(0);
    EXPECT_EQ(layer().frame_source_name(layer().source_frame_index_at(11)), scratch / "r.20.png");
}

TEST_F(sequences, closed_gaps_open_once_for_who_looks)
{
    write_frames({"r.01.png", "r.05.png", "r.10.png"});
    open("r.01.png");
    ASSERT_EQ(layer().frames, 3);
    layer().set_in_out_points(1, 2);
    document.rescan_sequence_layer(0);
    EXPECT_EQ(layer().frames, 10);
    EXPECT_EQ(layer().in_point(), 4);
    EXPECT_EQ(layer().out_point(), 5);

    write_frames({"s.1.png", "s.2.png", "s.20240131.png"});
    open("s.1.png");
    document.rescan_sequence_layer(0);
    EXPECT_EQ(*layer().names, (texts{"s.1.png", "s.2.png"})); // a date is no frame

    // Places don't go by numbers here.
    write_frames({"f/b5.png", "f/b9.png"});
    open("f");
    write_frames({"f/a.png"});
    document.rescan_sequence_layer(0);
    EXPECT_EQ(*layer().names, (texts{"a.png", "b5.png", "b9.png"}));
    EXPECT_EQ(layer().begin, 0);
}

TEST_F(sequences, notes_go_with_their_frames_when_others_come_between)
{
    write_frames({"r_v1/r.10.png", "r_v1/r.20.png", "r_v1/r.30.png", "r_v1/r.40.png"});
    render("r_v2/r", 10, 31);
    const struct {
        const char* frames;
        void (*edit)(track_info& film);
    } cases[] = {
        {"", [](track_info&) {}},
        {"10-40/10", [](track_info&) {}},
        {"", [](track_info& film) { film.set_in_out_points(1, 3); }},
        {"", [](track_info& film) { film.set_retime_factor(1.5); }},
        {"", [](track_info& film) { film.set_loop_count(2); }},
        {"",
         [](track_info& film) {
             film.set_retime_factor(2);
             film.set_in_out_points(0, 4);
         }},
    };
    for (const auto& c : cases) {
        for (const bool is_other_version : {false, true}) {
            document.layer_delete_all();
            *c.frames ? document.open_file_or_sequence(scratch / "r_v1/r.10.png", c.frames)
                      : open("r_v1/r.10.png");
            c.edit(layer());
            document.fit_timeline_to_layers();
            write_notes();
            const std::set<int> noted = noted_frames();
            const int written = notes;
            is_other_version ? choose_version(1, "v2") : document.rescan_sequence_layer(1);
            EXPECT_EQ(noted_frames(), noted) << &c - cases << (is_other_version ? " v2" : "");
            EXPECT_EQ(notes, written) << &c - cases;
        }
    }

    document.layer_delete_all();
    open("r_v1/r.10.png");
    write_notes();
    std::filesystem::remove_all(scratch / "r_v1"); // to be rendered anew
    for (const texts& arrived :
         {texts{"r.10.png", "r.11.png"}, {"r.04.png", "r.40.png"}, {"r.01.png", "r.55.png"}}) {
        for (const std::string& name : arrived)
            write_frames({"r_v1/" + name});
        document.rescan_sequence_layer(1);
    }
    EXPECT_EQ(noted_frames(), (std::set<int>{10, 20, 30, 40}));
}

TEST_F(sequences, a_picture_that_is_saved_anew_moves_no_notes)
{
    write_frames({"f/1.png", "f/2.png", "f/3.png", "f/4.png"});
    open("f");
    std::filesystem::remove(scratch / "f/2.png");
    document.rescan_sequence_layer(0);
    EXPECT_EQ(layer().frames, 3);
    write_frames({"f/2.png"});
    document.rescan_sequence_layer(0);
    EXPECT_EQ(document.work_area_begin(), 0);
    EXPECT_EQ(document.work_area_end(), 4);

    write_notes();
    const std::set<int> noted{1, 2, 3, 4};
    for (const texts& anew : {texts{"f/2.png"}, {"f/1.png", "f/4.png"}, {"f/1.png", "f/2.png", "f/3.png"}}) {
        for (const std::string& name : anew)
            std::filesystem::remove(scratch / name);
        document.rescan_sequence_layer(1);
        EXPECT_EQ(noted_frames(), noted);
        for (const std::string& name : anew) {
            write_frames({name});
            document.rescan_sequence_layer(1);
            EXPECT_EQ(noted_frames(), noted) << name;
        }
    }
    std::filesystem::remove(scratch / "f/3.png");
    document.rescan_sequence_layer(1);
    write_frames({"f/3.png", "f/2b5.png"}); // and one between them
    document.rescan_sequence_layer(1);
    EXPECT_EQ(noted_frames(), noted);
}

TEST_F(sequences, a_deleted_picture_leaves_no_gap)
{
    write_frames({"f/1.png", "f/2.png", "f/3.png", "f/4.png", "f/5.png"});
    open("f");
    write_notes();
    for (const int time : {1, 4})
        layer().erase_brush_frame(time);
    for (const char* const name : {"f/2.png", "f/3.png", "f/5.png"})
        std::filesystem::remove(scratch / name);
    document.rescan_sequence_layer(1);
    EXPECT_EQ(noted_frames(), (std::set<int>{1, 3, 4}));
    EXPECT_EQ(document.work_area_end(), 3);
    layer().erase_brush_frame(1); // the place stays as long as its note
    document.rescan_sequence_layer(1);
    EXPECT_EQ(noted_frames(), (std::set<int>{1, 4}));
    EXPECT_EQ(document.work_area_end(), 2);
}

TEST_F(sequences, deleted_frames_do_not_show_from_memory)
{
    write_frames({"f/1.png", "f/2.png", "s/s.1.png", "s/s.2.png"});
    open("f");
    open("s/s.1.png");
    write_notes(); // keep their places
    const auto shows = [&](int index, int frame) {
        return document.layer_at(index).load_frame_fp(frame, composition_context()) != nullptr;
    };
    EXPECT_TRUE(shows(1, 0) && shows(1, 1) && shows(2, 0) && shows(2, 1));
    for (const char* const name : {"f/1.png", "s/s.1.png", "s/s.2.png"}) // all that there is of the shot
        std::filesystem::remove(scratch / name);
    document.rescan_sequence_layer(1);
    document.rescan_sequence_layer(2);
    EXPECT_EQ(document.work_area_end(), 2);
    EXPECT_FALSE(shows(1, 0) || shows(1, 1) || shows(2, 0));
    EXPECT_TRUE(shows(2, 1));
}

TEST_F(sequences, a_shot_in_its_own_place_lacks_what_is_gone_for_good)
{
    render("s", 1, 6);
    open("s.1.png");
    write_notes();
    for (const int time : {0, 1, 5})
        layer().erase_brush_frame(time);
    for (const char* const name : {"s.1.png", "s.2.png", "s.6.png"})
        std::filesystem::remove(scratch / name);
    document.rescan_sequence_layer(1);
    EXPECT_EQ(document.work_area_end(), 6);
    document.select_layer(1);
    ASSERT_TRUE(document.replace_selected_layer(scratch / "s.3.png", false));
    EXPECT_EQ(document.work_area_end(), 3);
    EXPECT_EQ(noted_frames(), (std::set<int>{3, 4, 5}));
}

TEST_F(sequences, deleted_notes_come_back_over_their_frames_when_earlier_ones_have_arrived)
{
    write_frames({"r.11.png", "r.12.png"});
    open("r.11.png");
    write_notes();
    document.layer_delete_selected();
    write_frames({"r.09.png"});
    document.rescan_sequence_layer(0);
    document.undo();
    EXPECT_EQ(noted_frames(), (std::set<int>{11, 12}));
}

// As when a farm begins with the first, the middle and the last frame of each.
TEST_F(sequences, a_film_of_shots_makes_room_for_their_other_frames)
{
    write_frames({"a.01.png", "a.11.png", "a.21.png", "b.101.png", "b.111.png", "b.121.png"});
    render("actor", 50, 3);
    for (const int begin : {3, 21}) { // of the second one, which may have its place already
        document.layer_delete_all();
        open("a.01.png");
        open("a.01.png"); // another pass, seen in its place
        open("b.101.png");
        layer().begin = begin;
        open("actor.50.png"); // in a corner
        layer().scale_x = layer().scale_y = 30;
        document.fit_timeline_to_layers();
        document.set_work_area_end(begin + 3);
        write_notes();
        document.add_text_layer(8, 8, 1);
        layer().begin = begin + 1;
        document.set_time(begin + 1);
        document.select_layer(1);
        document.layer_delete_selected();
        for (const int film : {1, 2, 3, 4})
            document.rescan_sequence_layer(film);
        document.undo(); // the notes were deleted by mistake
        document.move_layer_in_stack(1, -1);
        EXPECT_EQ(noted_frames(), (std::set<int>{1, 11, 21, 101, 111, 121}));
        EXPECT_EQ(document.time(), 31); // frame 111
        EXPECT_EQ(document.layer_at(1).timeline_in_point(), 31);
        EXPECT_EQ(document.layer_at(1).timeline_out_point(), 32);
        EXPECT_EQ(document.work_area_end(), 42);
    }
}

// In step with a sound, say.
TEST_F(sequences, a_shot_that_was_given_its_time_keeps_it)
{
    write_frames({"a.01.png", "a.11.png", "a.21.png", "b.101.png", "b.111.png", "b.121.png"});
    open("a.01.png");
    open("b.101.png");
    layer().begin = 15;
    document.rescan_sequence_layer(1);
    EXPECT_EQ(document.layer_at(1).timeline_out_point(), 21);
    EXPECT_EQ(layer().begin, 15);
}

TEST_F(sequences, a_longer_sound_moves_no_pictures)
{
    const auto write_sound = [&](const std::string& name, char seconds) { // with eight samples in each
        std::string file("RIFF    WAVEfmt \20\0\0\0\1\0\1\0\10\0\0\0\10\0\0\0\1\0\10\0data \0\0\0", 44);
        file[40] = static_cast<char>(seconds * 8);
        return scratch.write(name, file + std::string(file[40], ' '));
    };
    render("a", 1, 25);
    render("b", 1, 25);
    open("a.1.png");
    open("b.1.png", true);
    ASSERT_TRUE(document.open_file_as_layer(write_sound("short.wav", 1), false, false, false));
    document.add_adjustment_layer(8, 8, 25);
    document.select_layer(1);
    ASSERT_TRUE(document.replace_selected_layer(write_sound("long.wav", 3), false));
    EXPECT_EQ(document.layer_at(1).timeline_out_point(), 75);
    EXPECT_EQ(document.layer_at(2).begin, 25);
    EXPECT_EQ(layer().timeline_out_point(), 25);
    EXPECT_EQ(document.work_area_end(), 50);

    ASSERT_TRUE(document.replace_selected_layer(write_sound("music.wav", 2), false));
    document.set_timeline_length(50, true);
    render("c", 1, 20);
    document.select_layer(3);
    ASSERT_TRUE(document.replace_selected_layer(scratch / "c.1.png", false));
    EXPECT_EQ(document.work_area_end(), 45); // no black frames where the music goes on
}

// An element over a plate, of which a farm has rendered the first, the middle and the last frame.
TEST_F(sequences, what_ends_over_another_film_keeps_its_length)
{
    render("plate", 1, 20);
    write_frames({"r.01.png", "r.21.png", "r.41.png"});
    open("plate.1.png");
    open("r.01.png");
    write_notes();
    document.add_text_layer(8, 8, 12);
    document.set_work_area_end(15);
    document.rescan_sequence_layer(2);
    EXPECT_EQ(document.timeline_length(), 41);
    EXPECT_EQ(layer().timeline_out_point(), 12);
    EXPECT_EQ(document.work_area_end(), 15);
    document.layer_delete_selected();
    noted_frames();
    EXPECT_EQ(notes, 20); // also those of the element's last frames

    document.layer_delete_all();
    render("e", 1, 2);
    open("plate.1.png");
    open("e.1.png");
    document.add_text_layer(8, 8, 4);
    for (int frame = 3; frame < 7; frame++) {
        render("e", frame, 1);
        document.rescan_sequence_layer(1);
    }
    EXPECT_EQ(layer().timeline_out_point(), 4);
}

TEST_F(sequences, what_covers_a_film_goes_on_doing_so)
{
    const struct {
        texts first, others;
        int frames;
    } cases[] = {{{"r.01.png", "r.10.png", "r.19.png", "r.28.png"}, {"r.02.png"}, 28},
                 {{"s.01.png", "s.02.png", "s.03.png", "s.04.png"}, {"s.05.png", "s.28.png"}, 28},
                 {{"t.11.png", "t.12.png", "t.13.png", "t.14.png"}, {"t.09.png", "t.10.png"}, 6}};
    write_frames({"logo.png"});
    for (const auto& c : cases) {
        write_frames(c.first);
        document.layer_delete_all();
        open(c.first.front());
        document.set_work_area_end(2); // while somebody looks at these
        document.add_adjustment_layer(8, 8, 1);
        layer().set_out_point(4); // dragged there
        open("logo.png");
        layer().cover(0, 4);
        write_frames(c.others);
        document.rescan_sequence_layer(2);
        EXPECT_EQ(document.layer_at(2).frames, c.frames);
        for (const int cover : {0, 1}) {
            EXPECT_EQ(document.layer_at(cover).timeline_in_point(), 0);
            EXPECT_EQ(document.layer_at(cover).timeline_out_point(), c.frames);
        }
    }
}

TEST_F(sequences, shots_make_room_at_both_ends)
{
    render("a", 1, 3);
    render("b", 11, 3);
    render("c", 1, 3);
    open("a.1.png");
    open("b.11.png", true);
    open("c.1.png", true);
    write_notes();
    render("b", 9, 8);
    document.rescan_sequence_layer(2);
    EXPECT_EQ(document.layer_at(2).timeline_in_point(), 3);
    EXPECT_EQ(document.layer_at(1).timeline_in_point(), 11);
    EXPECT_EQ(document.work_area_end(), 14);
    EXPECT_EQ(noted_frames(), (std::set<int>{1, 2, 3, 11, 12, 13}));
    EXPECT_EQ(notes, 9);
}

TEST_F(sequences, another_version_brings_its_size_and_length)
{
    write_frames({"s_v1/s.11.png", "s_v1/s.12.png", "s_v1/s.13.png", "s_v1/s.14.png"});
    write_frames({"s_v2/s.09.png", "s_v2/s.13.png", "s_v2/s.18.png"}, 12);
    write_frames({"s_v3/s.12.png", "s_v3/s.13.png"}, 8);
    open("s_v1/s.11.png");
    layer().set_in_out_points(1, 4);
    const auto is_at_2 = [&](const std::string& name) {
        return layer().frame_source_name(layer().source_frame_index_at(2)) == scratch / name;
    };
    const struct {
        const char* version;
        int width, begin, frames, in, out;
    } cases[] = {
        {"v2", 12, -2, 10, 1, 8}, {"v3", 8, 1, 2, 1, 3}, {"v2", 12, -2, 10, 1, 8}, {"v1", 6, 0, 4, 1, 4}};
    for (const auto& c : cases) {
        layer().set_version(c.version);
        document.finish_looks();
        EXPECT_EQ(layer().width, c.width) << c.version;
        EXPECT_EQ(layer().crop_wh.x, c.width) << c.version;
        EXPECT_EQ(layer().begin, c.begin) << c.version;
        EXPECT_EQ(layer().frames, c.frames) << c.version;
        EXPECT_EQ(layer().timeline_in_point(), c.in) << c.version;
        EXPECT_EQ(layer().timeline_out_point(), c.out) << c.version;
        EXPECT_TRUE(is_at_2(std::string("s_") + c.version + "/s.13.png")) << c.version;
    }
    EXPECT_EQ(document.time(), 0);

    // The same files, rendered anew
    write_frames({"s_v1/s.11.png", "s_v1/s.12.png", "s_v1/s.13.png", "s_v1/s.14.png"}, 30);
    open("s_v1/s.11.png");
    EXPECT_EQ(layer().width, 30);
    EXPECT_EQ(document.layer_at(1).width, 30);
    write_frames({"s_v1/s.11.png"}, 40);
    layer().reload_frame_file(0);
    layer().load_frame_fp(0, {});
    EXPECT_EQ(layer().width, 40);

    // A still
    write_frames({"t_v1_a.png"});
    write_frames({"t_v2_a.png"}, 20);
    open("t_v1_a.png");
    layer().set_version("v2_a");
    document.finish_looks();
    EXPECT_EQ(layer().width, 20);
    EXPECT_EQ(layer().length(), 25);
}

TEST_F(sequences, cuts_stay_at_their_frames_when_another_film_comes)
{
    render("a", 10, 20);
    render("b", 10, 30);
    render("short", 1, 4);
    write_frames({"still.png"});
    open("a.10.png");
    layer().set_in_out_points(5, 14);
    const struct {
        const char* file;
        int in, out;
    } cases[] = {{"b.10.png", 5, 14}, {"short.1.png", 3, 4}, {"a.10.png", 5, 14}, {"still.png", 5, 14}};
    for (const auto& c : cases) {
        ASSERT_TRUE(document.replace_selected_layer(scratch / c.file, false));
        EXPECT_EQ(layer().in_point(), c.in) << c.file;
        EXPECT_EQ(layer().out_point(), c.out) << c.file;
    }

    open("a.10.png");
    layer().set_in_out_points(5, 20); // to the end
    document.replace_selected_layer(scratch / "short.1.png", false);
    document.replace_selected_layer(scratch / "b.10.png", false);
    EXPECT_EQ(layer().in_point(), 5);
    EXPECT_EQ(layer().out_point(), 30);
    EXPECT_EQ(document.work_area_end(), 30);

    open("a.10.png");
    layer().set_retime_factor(2);
    layer().set_in_out_points(5, 30);
    document.replace_selected_layer(scratch / "still.png", false); // for now
    document.replace_selected_layer(scratch / "a.10.png", false);
    EXPECT_EQ(layer().retime, 2);
    EXPECT_EQ(layer().in_point(), 5);
    EXPECT_EQ(layer().out_point(), 30);

    write_frames({"still.png"}, 20);
    open("still.png");
    layer().set_out_point(100); // until the film is there
    document.replace_selected_layer(scratch / "b.10.png", false);
    EXPECT_EQ(layer().out_point(), 30);
    EXPECT_EQ(layer().crop_wh.x, 6);
}

TEST_F(sequences, a_longer_version_gives_its_room_back)
{
    render("s_v1/s", 10, 12);
    render("s_v2/s", 10, 20);
    render("s_v3/s", 10, 16);
    render("s_v4/s", 10, 25);
    render("s_v5/s", 5, 17);
    open("s_v1/s.10.png");
    const auto ends = [&](const texts& versions) {
        std::vector<int> found;
        for (const std::string& version : versions) {
            choose_version(document.layer_count() - 1, version);
            found.push_back(document.work_area_end());
        }
        return found;
    };
    using frames = std::vector<int>;
    EXPECT_EQ(ends({"v2", "v1", "v4", "v3", "v5", "v1"}), (frames{20, 12, 25, 16, 17, 12}));
    EXPECT_EQ(document.timeline_length(), 12); // new notes are as long

    // Notes go along, and so does what is undone.
    document.add_brush_sequence_layer(6, 4, 12);
    EXPECT_EQ(ends({"v2", "v1", "v4"}), (frames{20, 12, 25}));
    EXPECT_EQ(layer().timeline_out_point(), 25);
    document.set_selection({0, 1});
    document.layer_position_after();
    document.undo();
    EXPECT_EQ(ends({"v1"}), frames{12});
    document.select_layer(0);
    document.layer_delete_selected();

    // Another layer is still there, and somebody has chosen an end within the film.
    open("s_v3/s.10.png");
    EXPECT_EQ(ends({"v2", "v1"}), (frames{20, 16}));
    document.set_work_area_end(14);
    EXPECT_EQ(ends({"v2", "v1", "v4"}), (frames{14, 14, 14}));
    document.set_work_area_end(25); // with it
    EXPECT_EQ(ends({"v1", "v4"}), (frames{16, 25}));

    write_frames({"s_v0/s.10.png", "s_v0/s.30.png"}); // only these
    document.layer_delete_all();
    open("s_v0/s.10.png");
    EXPECT_EQ(ends({"v4", "v1"}), (frames{25, 12}));
}

TEST_F(sequences, a_watched_shot_stays_so_behind_versions_that_were_passed)
{
    for (const char* const version : {"s_v1/s", "s_v2/s", "s_v3/s"})
        render(version, 1, 2);
    open("s_v1/s.1.png");
    layer().toggle_directory_watch();
    layer().set_version("v2");
    choose_version(0, "v3");
    EXPECT_TRUE(layer().held.watcher);
}

TEST_F(sequences, a_version_that_is_numbered_anew_keeps_its_place)
{
    render("s_v1/s", 1, 12);
    render("s_v2/s", 1001, 14);
    open("s_v1/s.1.png");
    document.add_text_layer(8, 8, 5);
    choose_version(1, "v2");
    EXPECT_EQ(document.layer_at(1).begin, 0);
    EXPECT_EQ(document.work_area_end(), 14);
    EXPECT_EQ(layer().timeline_out_point(), 5);
}

TEST_F(sequences, a_version_that_has_begun_to_arrive_goes_by_numbers)
{
    render("s_v1/s", 9, 12);
    render("s_v2/s", 1, 5);
    open("s_v1/s.9.png");
    write_notes();
    choose_version(1, "v2");
    render("s_v2/s", 6, 20);
    document.rescan_sequence_layer(1);
    EXPECT_EQ(noted_frames().size(), 12);
    EXPECT_EQ(*noted_frames().begin(), 9);
}

TEST_F(sequences, both_eyes_of_a_shot_change_one_after_the_other)
{
    render("a", 1, 10);
    render("s_v1/s", 30, 15);
    render("s_v2/s", 26, 17);
    for (const int first : {1, 2}) {
        document.layer_delete_all();
        open("a.1.png");
        open("s_v1/s.30.png", true);
        open("s_v1/s.30.png");
        layer().begin = 10;
        open("a.1.png", true);
        for (const auto& [version, end] : {std::pair("v2", 27), {"v1", 25}}) {
            choose_version(first, version);
            choose_version(3 - first, version);
            for (const int eye : {1, 2}) {
                EXPECT_EQ(document.layer_at(eye).timeline_in_point(), 10) << first << version;
                EXPECT_EQ(document.layer_at(eye).timeline_out_point(), end) << first << version;
            }
            EXPECT_EQ(layer().begin, end) << first << version;
        }
    }
}

TEST_F(sequences, shots_stay_end_to_end_in_all_versions)
{
    render("a_v1/a", 11, 5);
    render("a_v2/a", 11, 3);
    render("a_v3/a", 10, 8);
    render("b_v1/b", 21, 4);
    render("b_v2/b", 22, 2);
    render("b_v3/b", 19, 8);
    open("a_v1/a.11.png");
    open("b_v1/b.21.png", true);
    document.set_work_area_end(9);
    document.add_adjustment_layer(8, 8, 4);
    layer().begin = 5;
    write_notes(); // on frames that all versions have
    for (const int time : {0, 3, 4, 5, 8})
        layer().erase_brush_frame(time);
    const struct {
        int layer;
        const char* version;
        std::vector<int> film;
    } cases[] = {{3, "v2", {11, 12, 13, 21, 22, 23, 24}},
                 {3, "v3", {10, 11, 12, 13, 14, 15, 16, 17, 21, 22, 23, 24}},
                 {2, "v3", {10, 11, 12, 13, 14, 15, 16, 17, 19, 20, 21, 22, 23, 24, 25, 26}},
                 {2, "v2", {10, 11, 12, 13, 14, 15, 16, 17, 22, 23}},
                 {3, "v1", {11, 12, 13, 14, 15, 22, 23}},
                 {2, "v1", {11, 12, 13, 14, 15, 21, 22, 23, 24}}};
    for (const auto& c : cases) {
        choose_version(c.layer, c.version);
        std::vector<int> film;
        for (int time = document.work_area_begin(); time < document.work_area_end(); time++)
            film.push_back(frame_number_at(time));
        EXPECT_EQ(film, c.film);
        EXPECT_EQ(document.work_area_begin(), 0);
        EXPECT_EQ(noted_frames(), (std::set<int>{12, 13, 22, 23}));
        const track_info& grade = document.layer_at(1);
        EXPECT_EQ(frame_number_at(grade.timeline_in_point()),
                  frame_number_at(document.layer_at(2).timeline_in_point()));
        EXPECT_EQ(grade.timeline_out_point(), document.work_area_end());
    }

    // A note on a frame that the next version lacks keeps its place.
    const int end = document.layer_at(2).begin;
    layer().brush_image_at(end - 1)->planes[0][0] = 15;
    choose_version(3, "v2");
    EXPECT_EQ(document.layer_at(2).begin, end);
    choose_version(3, "v1");
    EXPECT_EQ(noted_frames(), (std::set<int>{12, 13, 15, 22, 23}));
}

// Titles, and a chosen work area.
TEST_F(sequences, what_begins_or_ends_on_frames_that_a_version_lacks_stays_on_them)
{
    render("a_v1/a", 9, 12);
    render("a_v2/a", 12, 6);
    render("b_v1/b", 9, 12);
    render("b_v2/b", 12, 6);
    for (const auto& [begin, end] :
         {std::pair(0, 2), {1, 4}, {9, 11}, {11, 14}, {12, 14}, {13, 15}, {22, 24}}) {
        document.layer_delete_all();
        open("a_v1/a.9.png");
        open("b_v1/b.9.png", true);
        document.set_time(begin);
        for (const char* const version : {"v2", "v1"}) { // nothing is there yet
            choose_version(1, version);
            EXPECT_GE(document.time(), 0) << begin;
        }
        document.set_work_area_end(end);
        document.set_work_area_begin(begin);
        document.add_text_layer(8, 8, end - begin);
        layer().begin = begin;
        for (const char* const version : {"v2", "v1"})
            for (const int film : {1, 2})
                choose_version(film, version);
        EXPECT_EQ(std::pair(document.work_area_begin(), document.work_area_end()), std::pair(begin, end));
        EXPECT_EQ(std::pair(layer().timeline_in_point(), layer().timeline_out_point()),
                  std::pair(begin, end));
        EXPECT_EQ(document.layer_at(1).begin, 12) << begin;
    }
}

TEST_F(sequences, frames_that_arrive_while_a_disk_is_slow_stay)
{
    render("a", 1, 10);
    open("a.1.png");
    window_fetches_results = true;
    static jiv::state* shown;
    shown = &document;
    static const auto look = [] {
        for (int tries = 0; tries < 100 && !shown->rescan_sequences(); tries++)
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
    };
    jiv::shell.await_disk = [](const std::string&, const std::function<bool(int)>& wait) {
        look();
        return wait(20'000);
    };
    render("a", 11, 5);
    layer().look_for_files();
    change_patiently(layer(), [](track_info&) {});
    look();
    EXPECT_EQ(layer().frames, 15);
    jiv::shell.await_disk = nullptr;
    window_fetches_results = false;
}

TEST_F(sequences, the_next_shot_follows_a_movie_that_is_exported_anew)
{
    const auto export_movie = [&](int frames) {
        const std::string command =
            "ffmpeg -nostdin -v error -f lavfi -i color=s=64x48 -c:v mjpeg -frames:v " +
            std::to_string(frames) + ' ' + scratch / "new.mov";
        ASSERT_EQ(std::system(command.c_str()), 0) << command;
        std::filesystem::rename(scratch / "new.mov", scratch / "a.mov");
    };
    export_movie(20);
    render("b", 1, 10);
    open("a.mov");
    open("b.1.png", true);
    window_fetches_results = true;
    for (const int frames : {30, 15}) {
        export_movie(frames);
        document.layer_at(1).reload_files();
        while (!document.rescan_sequences())
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        EXPECT_EQ(layer().begin, frames);
        EXPECT_EQ(document.work_area_end(), frames + 10);
    }
    window_fetches_results = false;
}

TEST_F(sequences, notes_on_slow_frames_stay_there)
{
    render("s", 11, 7);
    open("s.11.png");
    layer().set_retime_factor(1.5);
    document.fit_timeline_to_layers();
    write_notes();
    const std::set<int> noted = noted_frames();
    render("s", 18, 7);
    document.rescan_sequence_layer(1);
    EXPECT_EQ(noted_frames(), noted);
}

// A farm deletes the old frames and sends several new ones at a time.
TEST_F(sequences, a_shot_that_is_rendered_anew_lengthens_the_film)
{
    render("s", 10, 30);
    open("s.10.png");
    const auto look = [&] {
        document.rescan_sequence_layer(0);
        EXPECT_EQ(document.work_area_begin(), 0);
        return std::pair(layer().frames, document.work_area_end());
    };
    const auto render_anew = [&] {
        for (const auto& file : std::filesystem::directory_iterator(scratch.path()))
            std::filesystem::remove(file);
        render("s", 12, 5);
    };
    using ends = std::pair<int, int>;
    render_anew();
    EXPECT_EQ(look(), ends(30, 30));
    render("s", 10, 27);
    EXPECT_EQ(look(), ends(30, 30));
    render("s", 37, 13);
    EXPECT_EQ(look(), ends(40, 40));

    document.set_work_area_end(20);
    render_anew();
    EXPECT_EQ(look(), ends(40, 20));
    render("s", 10, 20);
    EXPECT_EQ(look(), ends(40, 20));
    render("s", 30, 5);
    EXPECT_EQ(look(), ends(40, 20));
}

TEST_F(sequences, opened_files_are_nobody_s_work)
{
    write_frames({"a.png", "b.png", "c.png"});
    open("a.png");
    open("b.png");
    EXPECT_TRUE(document.is_only_looked_at());
    document.layer_at(1).opacity = 50;
    open("c.png");
    EXPECT_FALSE(document.is_only_looked_at());
    document.layer_at(2).opacity = 100;
    EXPECT_TRUE(document.is_only_looked_at());
}

TEST_F(sequences, the_other_eye_becomes_a_second_layer)
{
    write_frames({"L/a_L.01.png", "L/a_L.02.png", "R/a_R.01.png", "R/a_R.02.png"});
    ASSERT_TRUE(open("L/a_L.01.png", false, true));
    ASSERT_EQ(document.layer_count(), 2);
    EXPECT_EQ(layer().frame_source_name(1), scratch / "R/a_R.02.png");
    EXPECT_EQ(layer().name, "a_R.##.png");
    EXPECT_EQ(layer().target_view, target_view_type::right);
    EXPECT_EQ(document.layer_at(1).target_view, target_view_type::left);
    EXPECT_NE(layer().id, document.layer_at(1).id);
    EXPECT_EQ(document.selected_layer(), &layer());
}

} // namespace
