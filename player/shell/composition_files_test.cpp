#include "player/shell/composition_files.h"

#include "player/base/paths.h"
#include "player/base/usage.h"
#include "player/document/state.h"
#include "player/shell/application.h"
#include "player/shell/autosave.h"
#include "player/shell/main_window.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

#include <QTimer>

#include <utility>

namespace {

TEST(composition_files, opening_one_notes_its_type)
{
    const scratch_folder home;
    set_env("HOME", home.path());
    application_object();
    save_composition_as(home / "a.zplcomp");
    ASSERT_TRUE(open_composition(home / "a.zplcomp"));
    EXPECT_EQ(usage.file_types_imported, std::vector<std::string>{".zplcomp"});
}

// The window's beats bring the end of a save, not the function that began it.
TEST(composition_files, the_window_goes_on_while_a_composition_is_saved)
{
    const scratch_folder home;
    set_env("HOME", home.path());
    application_object();
    jiv::document().add_text_layer(100, 100, 25);
    const std::string path = home / "a.zplcomp";
    bool begun = false;
    bool went_on = false;
    bool changed_later = false;
    int layers_read = 0;

    QTimer timer;
    QObject::connect(&timer, &QTimer::timeout, [&] {
        if (!std::exchange(begun, true)) {
            save_composition_as(path);
            went_on = current_composition_path() != path;
            jiv::document().set_zoom(3); // isn't in the file
        } else if (current_composition_path() == path) {
            changed_later = jiv::document().composition_changed();
            timer.stop();
            jiv::document().add_text_layer(100, 100, 25);
            save_composition_as(path);
            open_composition(path); // waits for that
            layers_read = jiv::document().layer_count();
            request_exit();
        }
    });
    timer.start(5);
    set_transient(true);
    EXPECT_EQ(run_main_window(), 0);
    EXPECT_TRUE(went_on);
    EXPECT_TRUE(changed_later);
    EXPECT_EQ(layers_read, 2);
    EXPECT_TRUE(is_regular_file(path));
}

// The work that makes room for it takes the last place in the folder.
TEST(composition_files, the_oldest_unsaved_one_stays_when_it_is_opened)
{
    const scratch_folder home;
    set_env("HOME", home.path());
    application_object();
    const std::string folder = home / ".zantorplayer/unsaved/";
    const auto leave_text = [](int length) {
        discard_composition(false);
        jiv::document().add_text_layer(100, 100, length);
    };
    for (int length = 20; length <= 44; length++) {
        leave_text(length);
        if (length < 44) discard_composition(true);
    }
    ASSERT_EQ(unsaved_compositions(folder).size(), 24U);
    ASSERT_TRUE(open_composition_unnamed(folder + unsaved_compositions(folder).back()));
    ASSERT_EQ(jiv::document().layer_at(0).length(), 20);
    discard_composition(true);
    ASSERT_TRUE(open_composition_unnamed(folder + unsaved_compositions(folder).front()));
    EXPECT_EQ(jiv::document().layer_at(0).length(), 20);
    discard_composition(false);
}

} // namespace
