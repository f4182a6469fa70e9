/*
 * Runs the allocation functions against a pretended machine of 1000 megabytes, so that results
 * don't depend on the real one. The fixture sets how much is left and installs a release function
 * that plays a cache: it counts its calls and takes the requested bytes off the count of used
 * memory. The tests then look at how many releases it took until a block was granted or refused.
 * The last one follows the load figures themselves.
 */
#include "player/base/block_memory.h"
#include "player/base/heap.h"
#include "player/base/memory_load.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <cstdlib>
#include <memory>
#include <new>

namespace {

constexpr std::size_t megabyte = 1 << 20;

// Somebody who can give memory back.
int releases;
// The allocator of the first test fails until there were so many releases.
int releases_needed;
// Makes the release function answer false, which ends the retries.
bool nothing_left;

class heap : public testing::Test
{
  protected:
    heap()
    {
        leave(800);
        releases = releases_needed = 0;
        nothing_left = false;
        lib::release_memory = [](std::size_t bytes) {
            if (nothing_left) return false;
            // A negative count makes room at once, without measuring again.
            count_memory(-static_cast<std::int64_t>(bytes));
            ++releases;
            return true;
        };
    }
    ~heap() override
    {
        // Both settings hold for the whole program and would otherwise reach into later tests.
        lib::release_memory = nullptr;
        pretend_memory(nullptr);
    }
    static void leave(std::size_t megabytes)
    {
        const platform::memory_state machine{1000 * megabyte, megabytes * megabyte};
        pretend_memory(&machine);
    }
};

TEST_F(heap, tries_again_while_memory_is_released)
{
    const auto allocate = [](std::size_t bytes, std::size_t) {
        return releases < releases_needed ? nullptr : std::malloc(bytes);
    };
    // Each of the 16 tries is followed by a release, and one last attempt comes after them. So 16
    // releases still lead to a block, and 17 don't.
    for (const int needed : {0, 1, 15, 16}) {
        releases = 0;
        releases_needed = needed;
        const std::unique_ptr<void, void (*)(void*)> block(lib::allocate_patiently(allocate, 100), std::free);
        EXPECT_TRUE(block) << needed;
        EXPECT_EQ(releases, needed);
    }
    releases = 0;
    releases_needed = 17;
    EXPECT_EQ(lib::allocate_patiently(allocate, 100), nullptr);
    EXPECT_EQ(releases, 16);
    nothing_left = true;
    EXPECT_EQ(lib::allocate_patiently(allocate, 100), nullptr);
}

// The system would grant all of these and end the program later.
TEST_F(heap, large_planes_fit_into_what_is_left)
{
    leave(50);
    // A 32nd of the machine, about 31 megabytes, is kept for others, so 70 don't fit into 50. One
    // release makes that 120, which is enough.
    lib::plane<char> plane(70 * megabyte);
    EXPECT_EQ(releases, 1);

    releases = 0;
    EXPECT_THROW(lib::plane<char>(1001 * megabyte), std::bad_alloc); // no cache is emptied for this
    EXPECT_EQ(releases, 0);
    nothing_left = true;
    EXPECT_THROW(lib::plane<char>(200 * megabyte), std::bad_alloc);
    lib::plane<char> last(10 * megabyte); // what was kept for others is better than nothing
}

#if !defined(ZANTOR_SANITIZED)
TEST_F(heap, holds_for_new_as_well)
{
    // The default deleter can't delete a void pointer.
    struct release {
        void operator()(void* block) const { ::operator delete(block); }
    };
    const auto fresh = [](std::size_t bytes) {
        return std::unique_ptr<void, release>(::operator new(bytes));
    };
    leave(50);
    EXPECT_TRUE(fresh(70 * megabyte));
    EXPECT_EQ(releases, 1);
    // More than the whole machine has is refused before anything is released, so the count stays
    // at 1.
    EXPECT_THROW(fresh(PTRDIFF_MAX), std::bad_alloc);
    EXPECT_EQ(::operator new(SIZE_MAX, std::nothrow), nullptr);
    EXPECT_EQ(releases, 1);

    // Begins with zero bytes, for which `new` must return a block too.
    for (std::size_t bytes = 0; bytes < 100; bytes += 9)
        EXPECT_EQ(reinterpret_cast<std::uintptr_t>(fresh(bytes).get()) % 16, 0u);
    // Stricter than what plain `new` promises, so this takes the form with an alignment.
    struct alignas(256) wide {
        char bytes[300];
    };
    EXPECT_EQ(reinterpret_cast<std::uintptr_t>(std::make_unique<wide>().get()) % 256, 0u);
}
#endif

TEST_F(heap, the_load_follows_what_we_take_and_free)
{
    EXPECT_EQ(memory_load_percent(), 20);
    {
        const lib::plane<char> plane(100 * megabyte);
        EXPECT_EQ(memory_load_percent(), 30);
        count_leaving_memory(100 * megabyte); // somebody is about to free it
        EXPECT_EQ(memory_load_percent(), 20);
        // 800 megabytes are left and 30 percent in use would leave 700, so there is room for 100.
        EXPECT_EQ(memory_room(30) / megabyte, 100);
        // The fixture doesn't reset this count, so it has to be balanced here.
        count_leaving_memory(-100 * megabyte);
    }
    EXPECT_EQ(memory_load_percent(), 20);
}

} // namespace
