#include "player/base/archive.h"
#include "player/media/shared_image.h"
#include "player/media/source_opening.h"
#include "player/media/track_info.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/mman.h>
#include <unistd.h>

#include <array>
#include <cstring>
#include <string>
#include <vector>

namespace {

// A block of 2 x 1 pixels with a header of 27 words, alpha and all.
struct block_text {
    std::array<std::uint32_t, 27> words{0xfc7d001a, 0, 108, 2, 1, 108, 116, 0, 7, 83456};
    std::array<std::uint32_t, 2> pixels{445u << 22 | 685u << 12 | 95u << 2, 0};
    std::array<unsigned char, 4> alpha{255, 51};

    explicit block_text(const std::string& project)
    {
        std::memcpy(&words[10], project.data(), project.size());
    }
    std::vector<unsigned char> bytes() const
    {
        std::vector<unsigned char> all(sizeof *this);
        std::memcpy(all.data(), this, sizeof *this);
        return all;
    }
};

const std::string block_name = "zantor-test-" + std::to_string(getpid());

TEST(shared_image, every_rule_of_the_header_holds)
{
    const struct {
        int word;
        std::uint32_t value;
        bool good;
    } cases[] = {{0, 0xfc7d001a, true},  {0, 1, false},         {1, 1, false},   {2, 31, false},
                 {2, 500, false},        {3, 0, false},         {4, 0, false},   {4, 0x40000000, false},
                 {5, 0, false},          {5, 112, true},        {5, 113, false}, {5, 100, false},
                 {6, 0, true},           {6, 118, true},        {6, 119, false}, {7, 112, true},
                 {7, 0xfffffffc, false}, {3, 0x80000001, false}};
    for (const auto& c : cases) {
        block_text text("shot");
        text.words[c.word] = c.value;
        EXPECT_EQ(create_shared_image(block_name, text.bytes()) != nullptr, c.good)
            << c.word << ": " << c.value;
    }
    EXPECT_EQ(open_shared_image(block_name), nullptr) << "its name went with its maker";
}

TEST(shared_image, layers_show_what_is_there_now)
{
    block_text text(std::string(64, 'p')); // no 0 follows it
    const auto renderer = create_shared_image(block_name, text.bytes());
    ASSERT_TRUE(renderer);
    track_info layer;
    ASSERT_TRUE(open_reader_source(layer, ti_source_type::shmem, "shm:/" + block_name, 2500));
    EXPECT_EQ(layer.name, block_name);
    const img::image* picture = layer.load_frame(0, {});
    ASSERT_TRUE(picture);
    ASSERT_EQ(picture->names[3], 'A');
    EXPECT_EQ((std::array{picture->planes[2][0], picture->planes[1][0], picture->planes[0][0],
                          picture->planes[3][1]}),
              (std::array<std::uint8_t, 4>{108, 255, 0, 51}));
    ASSERT_TRUE(layer.load_frame_fp(0, {}));
    EXPECT_NEAR(layer.load_frame_fp(0, {})->planes[3][1], 0.2, 1e-6);
    EXPECT_EQ(layer.label_at(0), std::u16string(64, u'p') + u"ti_shm_caption_frameti_shm_caption_rtime");

    // A renderer that shortens its block costs it the picture, and us nothing.
    const int handle = shm_open(("/" + block_name).c_str(), O_RDWR, 0);
    ASSERT_EQ(ftruncate(handle, 50), 0);
    close(handle);
    EXPECT_TRUE(layer.load_frame(0, {})) << "the last one stays";
    EXPECT_FALSE(open_reader_source(layer, ti_source_type::shmem, "shm:/" + block_name, 2500));
}

TEST(shared_image, a_composition_keeps_the_block)
{
    io::memory_writer file;
    {
        io::binary_archive_writer archive(file);
        write_shared_image_record(archive, *create_shared_image(block_name, block_text("shot").bytes()));
    }
    io::memory_reader bytes(file.bytes());
    io::binary_archive_reader archive(bytes);
    std::vector<unsigned char> block;
    archive.read_array(block, archive.read_sequence_size());
    track_info layer;
    layer.source_type = ti_source_type::shmem;
    layer.path = "shm:/" + block_name;
    EXPECT_TRUE(open_stored_shared_memory(layer, block));
    EXPECT_EQ(layer.width, 2);
    EXPECT_TRUE(open_shared_image(block_name)) << "others find it while the layer lives";
}

} // namespace
