/*
 * Drives the registry calls against a store in a scratch folder, to which ZANTOR_REGISTRY points
 * while a test runs. Changes go in through the calls and are read back through them; where the
 * form on disk matters, a test looks into machine.registry itself. Some tests write that file
 * directly, to damage it or to play another program. Errors are errno numbers, and 0 is success.
 */
#include "platform/registry.h"

#include "platform/environment.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>

using namespace platform;

namespace {

class Registry : public testing::Test
{
  protected:
    void SetUp() override { override_environment("ZANTOR_REGISTRY", folder_.path()); }
    void TearDown() override { override_environment("ZANTOR_REGISTRY", ""); }

    static registry_key key(const std::string& path) { return {registry_root::machine, path}; }
    // Puts error and data into one string, so that one comparison covers both: a missing value
    // reads as "error 2", which is ENOENT.
    static std::string read(const registry_key& key, const std::string& name)
    {
        registry_value value;
        const int error = read_registry_value(key, name, value);
        return error ? "error " + std::to_string(error) : value.data;
    }
    static registry_value text(const std::string& data) { return {registry_value::text, data}; }

    scratch_folder folder_;
};

using names = std::vector<std::string>;
const std::string products = "Software\\Microsoft\\Windows\\CurrentVersion\\Uninstall\\";

} // namespace

TEST_F(Registry, KeepsValuesOfEachTypeAsReadableText)
{
    // These cover escapes, the reversed digits of dword and qword, and the hex form. Explicit
    // lengths keep the zero bytes in the data. The number of 18 bytes doesn't fit dword and has to
    // come back through hex with its type.
    const registry_value values[] = {
        text("C:\\Zantor \"5\"\r\n[x]\nGröße"),
        {registry_value::expandable_text, "%HOME%;"},
        {registry_value::number, std::string("\x01\x02\x00\xff", 4)},
        {registry_value::number, "long, for a number"},
        {registry_value::large_number, "12345678"},
        {registry_value::binary, std::string("\0\x7f\xff", 3)},
        {registry_value::none, ""},
    };
    int created = 0;
    // The doubled and the trailing separator are dropped. That leaves Software and
    // Software\Zantor, two new keys; the root isn't counted.
    ASSERT_EQ(create_registry_key(key("Software\\\\Zantor\\"), &created), 0);
    EXPECT_EQ(created, 2);
    for (std::size_t i = 0; i < std::size(values); i++)
        ASSERT_EQ(set_registry_value(key("software\\ZANTOR"), "value " + std::to_string(i), values[i]), 0);
    for (std::size_t i = 0; i < std::size(values); i++) {
        registry_value value;
        ASSERT_EQ(read_registry_value(key("Software\\Zantor"), "VALUE " + std::to_string(i), value), 0);
        EXPECT_EQ(value.type, values[i].type);
        EXPECT_EQ(value.data, values[i].data);
    }
    const std::string file = folder_.read("machine.registry");
    // The key keeps the spelling of its creation, not that of the later calls. Backslashes are
    // doubled in the data but not in the path.
    EXPECT_NE(file.find("\n[HKEY_LOCAL_MACHINE\\Software\\Zantor]\n\"value 0\"=\"C:\\\\Zantor"), file.npos);
    EXPECT_NE(file.find("\n\"value 2\"=dword:ff000201\n"), file.npos);
}

TEST_F(Registry, ListsAndDeletesKeysWithoutFurtherKeys)
{
    for (const char* path : {"a\\b\\c", "a\\b d", "a\\B\\e", "ab", "a\\f"})
        ASSERT_EQ(create_registry_key(key(path)), 0);
    names found;
    EXPECT_EQ(list_registry_keys(key("A"), found), 0);
    EXPECT_EQ(found, (names{"b", "b d", "f"}));
    EXPECT_EQ(list_registry_keys(key(""), found), 0);
    EXPECT_EQ(found, (names{"a", "ab"}));
    EXPECT_EQ(list_registry_keys(key("b"), found), ENOENT);

    EXPECT_EQ(delete_registry_key(key("a\\b")), ENOTEMPTY);
    EXPECT_EQ(delete_registry_key(key("a\\b\\c")), 0);
    EXPECT_EQ(delete_registry_key(key("a\\b\\c")), ENOENT);
    EXPECT_EQ(delete_registry_key(key("")), EPERM);

    EXPECT_EQ(set_registry_value(key("a\\missing"), "x", text("1")), ENOENT);
    EXPECT_EQ(set_registry_value(key("a"), "", text("default")), 0);
    EXPECT_EQ(set_registry_value(key("a"), "X", text("1")), 0);
    EXPECT_EQ(list_registry_values(key("a"), found), 0);
    EXPECT_EQ(found, (names{"", "X"}));
    EXPECT_EQ(delete_registry_value(key("a"), "x"), 0);
    EXPECT_EQ(delete_registry_value(key("a"), "x"), ENOENT);

    // Neither the user's store nor what 32-bit programs see has any of this.
    EXPECT_EQ(find_registry_key({registry_root::user, "a"}), ENOENT);
    EXPECT_EQ(find_registry_key({registry_root::machine, "a", true}), ENOENT);
    EXPECT_EQ(find_registry_key(key("a")), 0);
}

TEST_F(Registry, TransactionsHappenWholeOrNotAtAll)
{
    ASSERT_EQ(create_registry_key(key("a")), 0);
    {
        // Ends without commit(), which drops its changes, though reads inside the block already
        // see them.
        registry_transaction forgotten;
        EXPECT_EQ(set_registry_value(key("a"), "x", text("1")), 0);
        EXPECT_EQ(read(key("a"), "x"), "1");
        EXPECT_EQ(delete_registry_value(key("a"), "y"), ENOENT);
    }
    EXPECT_EQ(read(key("a"), "x"), "error 2");

    const std::string before = folder_.read("machine.registry");
    registry_transaction step;
    EXPECT_EQ(create_registry_key(key("a\\b")), 0);
    EXPECT_EQ(set_registry_value(key("a\\b"), "x", text("1")), 0);
    EXPECT_EQ(folder_.read("machine.registry"), before);
    // Meanwhile another program changes the same store.
    folder_.write("machine.registry", before + "\"theirs\"=\"2\"\n");
    // The steps are applied to the file as it is now, so the other program's value survives. It
    // belongs to "a" because that was the last key in the file.
    EXPECT_EQ(step.commit(), 0);
    EXPECT_EQ(read(key("a\\b"), "x"), "1");
    EXPECT_EQ(read(key("a"), "theirs"), "2");
}

TEST_F(Registry, GoesWithTheLastProduct)
{
    const registry_key product = key(products + "P"),
                       environment = key("SYSTEM\\CurrentControlSet\\Control\\Session Manager\\Environment");
    // Beside the root alone, the product leaves only empty keys that lead to the usual places and
    // an empty PATH, so the file goes. Software\Studio leads to none of them and keeps the file,
    // even without values.
    for (const char* other : {"", "Software\\Studio"}) {
        ASSERT_EQ(create_registry_key(key(other)), 0);
        ASSERT_EQ(create_registry_key(product), 0);
        ASSERT_EQ(set_registry_value(product, "x", text("1")), 0);
        ASSERT_EQ(create_registry_key(environment), 0);
        ASSERT_EQ(set_registry_value(environment, "PATH", text("")), 0);
        ASSERT_EQ(delete_registry_key(product), 0);
        EXPECT_EQ(std::filesystem::is_empty(folder_.path()), !*other) << "an empty key may mean something";
    }
}

TEST_F(Registry, DamagedStoresAreLeftAlone)
{
    // In turn: no closing quote, a value before any key, two digits where dword needs eight, no
    // closing bracket, a type without its parenthesis, an unknown escape. One such line is enough
    // to refuse the change.
    for (const char* damage : {"[a]\n\"x\"=\"1\n", "\"x\"=\"1\"\n", "[a]\n\"x\"=dword:12\n", "[a\n",
                               "[a]\n\"x\"=hex(3:00\n", "[a]\n\"x\"=\"\\q\"\n"}) {
        folder_.write("machine.registry", damage);
        EXPECT_EQ(create_registry_key(key("b")), EIO) << damage;
        EXPECT_EQ(folder_.read("machine.registry"), damage);
    }
}

TEST_F(Registry, ProcessesDontLoseEachOthersValues)
{
    constexpr int times = 50;
    // Runs the work in two processes at once. The number of failures becomes the exit status,
    // which has room for 255; here it is 50 at most.
    const auto run_twice = [](auto work) {
        pid_t children[2];
        for (pid_t& child : children) {
            child = fork();
            if (child != 0) continue;
            int errors = 0;
            for (int i = 0; i < times; i++)
                errors += work(std::to_string(getpid()), i) != 0;
            // Skips destructors and exit handlers: the child holds a copy of the fixture, and the
            // parent still needs the scratch folder.
            _exit(errors);
        }
        for (const pid_t child : children) {
            int status = -1;
            waitpid(child, &status, 0);
            EXPECT_EQ(status, 0);
        }
    };
    // Products come and go, and each time the last one takes the store with it.
    run_twice([](const std::string& process, int) {
        const registry_key product = key(products + process);
        return create_registry_key(product) + set_registry_value(product, "x", text("1")) +
               delete_registry_key(product);
    });
    EXPECT_TRUE(std::filesystem::is_empty(folder_.path()));

    ASSERT_EQ(create_registry_key(key("a")), 0);
    run_twice([](const std::string& process, int i) {
        // The process number keeps the names apart, so fewer than 100 values at the end would mean
        // that one process overwrote the other's change.
        return set_registry_value(key("a"), process + ' ' + std::to_string(i), text("1"));
    });
    names found;
    EXPECT_EQ(list_registry_values(key("a"), found), 0);
    EXPECT_EQ(found.size(), 2u * times);
}
