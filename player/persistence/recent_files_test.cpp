#include "player/persistence/recent_files.h"

#include "player/base/paths.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

namespace {

using items = std::vector<recent_item>;

class recent_files : public testing::Test
{
  protected:
    recent_files()
    {
        get_env("HOME", old_home);
        set_env("HOME", home.path());
    }
    ~recent_files() override { set_env("HOME", old_home); }

    const scratch_folder home;
    const std::string path = home / ".zantorplayer/zantorplayer.recent.xml";
    std::string old_home;
};

TEST_F(recent_files, the_newest_of_each_list_come_first)
{
    EXPECT_TRUE(get_recent_list("add").empty());
    EXPECT_FALSE(is_directory(home / ".zantorplayer"));

    add_recent_entry("open", "/b.zplcomp", 0);
    for (int i = 0; i < 30; i++)
        add_recent_entry("add", "/" + std::to_string(i) + ".png", 0);
    add_recent_entry("add", "/20.png", 1);
    add_recent_entry("add", "/20.PNG", 0);
    const items added = get_recent_list("add");
    ASSERT_EQ(added.size(), 24u);
    EXPECT_EQ(added[0], (recent_item{"/20.PNG", 0}));
    EXPECT_EQ(added[1], (recent_item{"/20.png", 1}));
    EXPECT_EQ(added[2], (recent_item{"/29.png", 0}));
    EXPECT_EQ(added[23], (recent_item{"/7.png", 0}));
    EXPECT_EQ(get_recent_list("open"), (items{{"/b.zplcomp", 0}}));
}

TEST_F(recent_files, additions_can_be_written_together)
{
    {
        const recent_entries_together together;
        add_recent_entry("add", "/a.png", 0);
        add_recent_entry("add", "/b & c.png", 0);
        EXPECT_FALSE(is_regular_file(path));
    }
    EXPECT_EQ(home.read(".zantorplayer/zantorplayer.recent.xml"),
              R"(<?xml version="1.0" encoding="utf-8" standalone="yes"?>

<stream version="4">

<m size="1" name="recent">
  <r name="[0]">
    <f name="key">add</f>
    <q size="2" name="value">
      <r v="0" name="[0]">
        <f name="path">/b&#32;&amp;&#32;c.png</f>
        <f name="flags">0</f>
      </r>
      <r v="0" name="[1]">
        <f name="path">/a.png</f>
        <f name="flags">0</f>
      </r>
    </q>
  </r>
</m>

</stream>
)");
}

TEST_F(recent_files, a_damaged_file_is_kept_and_what_can_be_read_stays)
{
    for (const char* const name : {"/a.png", "/b.png", "/c.png"})
        add_recent_entry("add", name, 0);
    add_recent_entry("open", "/d.zplcomp", 0);
    const std::string whole = home.read(".zantorplayer/zantorplayer.recent.xml");
    const std::string half = whole.substr(0, whole.find("/a.png") + 3);
    home.write(".zantorplayer/zantorplayer.recent.xml", half);
    EXPECT_EQ(get_recent_list("add"), (items{{"/c.png", 0}, {"/b.png", 0}}));
    EXPECT_TRUE(get_recent_list("open").empty());
    add_recent_entry("open", "/e.zplcomp", 0);
    EXPECT_EQ(get_recent_list("add"), (items{{"/c.png", 0}, {"/b.png", 0}}));
    EXPECT_EQ(get_recent_list("open"), (items{{"/e.zplcomp", 0}}));
    EXPECT_EQ(home.read(".zantorplayer/zantorplayer.recent.damaged.xml"), half);
}

} // namespace
