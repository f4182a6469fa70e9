/*
 * Checks the environment, memory, error text and named event calls. Most tests work on the running
 * process and its system; the memory test also builds small proc and cgroup trees in scratch
 * folders, so that limits and usage are known and the results can be worked out by hand.
 */
#include "platform/environment.h"
#include "platform/error_codes.h"
#include "platform/linux/physical_memory.h"
#include "platform/named_event.h"
#include "platform/system.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <random>

using namespace platform;

TEST(Environment, AnEmptyValueRemovesTheVariable)
{
    EXPECT_TRUE(set_environment("ZANTOR_TEST", "Größe"));
    EXPECT_EQ(get_environment("ZANTOR_TEST"), "Größe");
    const auto names = environment_names();
    EXPECT_EQ(std::count(names.begin(), names.end(), "ZANTOR_TEST"), 1);
    EXPECT_TRUE(set_environment("ZANTOR_TEST", ""));
    EXPECT_FALSE(get_environment("ZANTOR_TEST"));
}

TEST(Environment, OverridesHoldHereAndForThoseWhoAreTold)
{
    ASSERT_TRUE(set_environment("ZANTOR_TEST", "from the start"));
    EXPECT_TRUE(override_environment("ZANTOR_TEST", "a=b"));
    EXPECT_EQ(get_environment("ZANTOR_TEST"), "a=b");
    // The override doesn't reach the C library's environment. Child programs learn of it from the
    // entries of changed_environment().
    EXPECT_STREQ(std::getenv("ZANTOR_TEST"), "from the start");
    const auto entries = changed_environment();
    EXPECT_EQ(std::count(entries.begin(), entries.end(), "ZANTOR_TEST=a=b"), 1);

    EXPECT_TRUE(override_environment("ZANTOR_TEST", ""));
    EXPECT_FALSE(get_environment("ZANTOR_TEST"));
    const auto names = environment_names();
    EXPECT_EQ(std::count(names.begin(), names.end(), "ZANTOR_TEST"), 0);
    // In the form NAME=value this would read as A with the value "B=c", so such a name is refused.
    EXPECT_FALSE(override_environment("A=B", "c"));
}

TEST(Memory, IsTheMachinesOrTheControlGroups)
{
    const memory_state real = physical_memory();
    EXPECT_GT(real.available, 0u);
    EXPECT_LE(real.available, real.total);

    // Writes the files of one control group; a limit of 0 stands for "max", no limit.
    const auto group = [](const scratch_folder& root, const std::string& folder, const char* limit,
                          int limit_kb, const char* usage, int usage_kb, const std::string& cache) {
        std::filesystem::create_directories(root / folder);
        root.write(folder + "/" + limit, limit_kb ? std::to_string(limit_kb * 1024) : "max");
        root.write(folder + "/" + usage, std::to_string(usage_kb * 1024));
        root.write(folder + "/memory.stat", "anon 7\n" + cache + "\n");
    };
    const auto machine = [](const scratch_folder& root, const std::string& groups) {
        std::filesystem::create_directories(root / "proc/self");
        root.write("proc/meminfo", "MemTotal: 8000 kB\nMemFree: 10 kB\nMemAvailable: 6000 kB\n");
        root.write("proc/self/cgroup", groups);
    };
    const auto expect = [](const scratch_folder& root, unsigned total_kb, unsigned available_kb) {
        const memory_state memory = read_physical_memory(root.path());
        EXPECT_EQ(memory.total, total_kb * 1024);
        EXPECT_EQ(memory.available, available_kb * 1024);
    };

    scratch_folder unified; // the group's own limit is wide, the one above is what counts
    machine(unified, "0::/jobs/42\n");
    // No group has files yet, so the machine's numbers hold: MemAvailable, not the 10 kB of
    // MemFree.
    expect(unified, 8000, 6000);
    group(unified, "sys/fs/cgroup/jobs/42", "memory.max", 0, "memory.current", 900, "inactive_file 0");
    group(unified, "sys/fs/cgroup/jobs", "memory.max", 2000, "memory.current", 1500,
          "inactive_file 524288\nactive_file 499712");
    // The limit leaves 2000 - 1500 = 500 kB. File cache counts as available, too: 524288 + 499712
    // bytes are 1000 kB, which makes 1500.
    expect(unified, 2000, 1500);

    scratch_folder legacy;
    // The memory controller shares its line with cpuset, so it has to be found within a list.
    machine(legacy, "5:cpu:/\n4:cpuset,memory:/\n");
    group(legacy, "sys/fs/cgroup/memory", "memory.limit_in_bytes", 3000, "memory.usage_in_bytes", 3100,
          "total_inactive_file 0");
    // Usage is above the limit here. The result must stop at 0, as the unsigned difference would
    // wrap to a huge number.
    expect(legacy, 3000, 0);
}

TEST(Errors, HaveCodesAndEnglishTexts)
{
    EXPECT_EQ(error_text(ENOENT), "No such file or directory");
    EXPECT_EQ(code_of_error(0), 0);
    EXPECT_EQ(code_of_error(EEXIST), already_exists);
    EXPECT_EQ(code_of_error(EBADF), invalid_handle);
    EXPECT_EQ(code_of_error(ENOTTY), general_failure);
    EXPECT_EQ(code_text(module_not_found), "The specified module could not be found.");
    EXPECT_EQ(code_text(access_denied), "Access is denied.");
    EXPECT_EQ(code_text(9999), "");
}

TEST(NamedEvent, IsSignalledOnceForEachSignal)
{
    // A random name keeps test runs at the same time from signalling each other.
    const std::string name = "zantor-test-" + std::to_string(std::random_device()());
    EXPECT_FALSE(signal_event(name));
    {
        named_event event(name);
        EXPECT_FALSE(event.wait(1));
        EXPECT_TRUE(signal_event(name));
        // The signal came before this wait and was kept for it. This wait uses it up, so the next
        // one finds nothing.
        EXPECT_TRUE(event.wait(10000));
        EXPECT_FALSE(event.wait(1));
    }
    // The event went with its object, so there is nobody left to signal.
    EXPECT_FALSE(signal_event(name));
}
