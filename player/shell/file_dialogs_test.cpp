#include "player/shell/file_dialogs.h"

#include <gtest/gtest.h>

TEST(file_dialogs, names_get_the_type_that_is_selected)
{
    const char* const all = "SGI (*.rgb *.sgi);;PNG (*.png);;EXR (*.exr)";
    const struct {
        const char *chosen, *selected, *completed;
    } cases[] = {
        {"/a/clip", "SGI (*.rgb *.sgi)", "/a/clip.rgb"},
        {"/a/f.0001", "PNG (*.png)", "/a/f.0001.png"},
        {"/a/f.jpg", "PNG (*.png)", "/a/f.jpg.png"},
        {"/a/f.EXR", "PNG (*.png)", "/a/f.EXR"},
        {"/a/f.sgi", "PNG (*.png)", "/a/f.sgi"},
        {"/a.b/f", "EXR (*.exr)", "/a.b/f.exr"},
        {"/a/f", "", "/a/f"},
        {"", "", ""},
    };
    for (const auto& c : cases)
        EXPECT_EQ(add_default_extension(c.chosen, c.selected, all), c.completed);
}
