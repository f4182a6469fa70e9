#include "player/net/http_request.h"
#include "player/net/http_route.h"
#include "player/net/http_users.h"

#include "player/base/exceptions.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <filesystem>

namespace {

// In pieces, as a network delivers it.
std::optional<http_request> read(std::string_view text)
{
    return read_http_request([&](char* to, std::size_t size) {
        const std::size_t count = std::min({size, text.size(), std::size_t{7}});
        std::memcpy(to, text.data(), count);
        text.remove_prefix(count);
        return count;
    });
}

TEST(http, requests_are_read_or_refused)
{
    const std::string login = "Authorization: Basic YW5uOnNlY3JldA==\r\n"; // ann:secret
    const auto request =
        read("GET /a?b HTTP/1.1\r\nHost: x\r\n" + login + "Authorization: Basic eA==\n\r\nrest");
    ASSERT_TRUE(request);
    EXPECT_EQ(request->path, "/a?b");
    EXPECT_EQ(request->user, "ann");
    EXPECT_EQ(request->password, "secret");
    EXPECT_EQ(read("GET / HTTP/1.0\nauthorization: Basic YW5uOnNlY3JldA==\n\n")->user, "");

    const std::string line = std::string(8000, 'x') + "\n";
    std::string many_lines;
    for (int i = 0; i < 9; ++i)
        many_lines += line;
    const std::string refused[] = {
        "",
        "\n\n",
        "POST / HTTP/1.0\n\n",
        "get / HTTP/1.0\n\n",
        "GET /\n\n",
        "GET / HTTP/1.0\nHost: x\n",
        "GET / HTTP/1.0\n" + std::string(9000, 'x') + "\n\n",
        "GET / HTTP/1.0\n" + many_lines + "\n",
    };
    for (const std::string& text : refused)
        EXPECT_FALSE(read(text)) << text.substr(0, 40);
}

TEST(http, paths_lead_to_pictures_and_files)
{
    const struct {
        const char* path;
        int error, width, height, refresh;
        const char* file;
    } cases[] = {
        {"/640,360", 0, 640, 360, 0, ""},
        {"/640,360.jpg?refresh=2", 0, 640, 360, 2, ""},
        {"/2048,1?refresh=9999999999", 0, 2048, 1, 0, ""},
        {"/0,100", 400, 0, 0, 0, ""},
        {"/-5,5", 400, 0, 0, 0, ""},
        {"/100,2049", 400, 0, 0, 0, ""},
        {"/4294967937,360", 400, 0, 0, 0, ""},
        {"x", 400, 0, 0, 0, ""},
        {"/?refresh=3", 0, 0, 0, 3, "index.html"},
        {"/page.html?x=1&refresh=3", 0, 0, 0, 0, "page.html"},
        {"/5,a/b.c", 0, 0, 0, 0, "5,a/b.c"},
        {"//a\\\\b/", 0, 0, 0, 0, "a/b"},
        {"/.htpasswd", 404, 0, 0, 0, ""},
        {"//.htpasswd", 404, 0, 0, 0, ""},
        {"/\\.htpasswd", 404, 0, 0, 0, ""},
        {"/./x", 404, 0, 0, 0, ""},
        {"/a/..\\x", 404, 0, 0, 0, ""},
    };
    for (const auto& c : cases) {
        const http_route route = route_http_path(c.path);
        EXPECT_EQ(route.error, c.error) << c.path;
        if (c.error) continue;
        EXPECT_EQ(route.width, c.width) << c.path;
        EXPECT_EQ(route.height, c.height) << c.path;
        EXPECT_EQ(route.refresh_after, c.refresh) << c.path;
        EXPECT_EQ(route.file, c.file) << c.path;
    }
    EXPECT_STREQ(http_content_type("a.b/Style.CSS"), "text/css");
    EXPECT_STREQ(http_content_type("a.css/b"), "application/octet-stream");
}

TEST(http, users_have_passwords)
{
    const scratch_folder scratch;
    const std::string path = scratch / ".htpasswd";
    EXPECT_TRUE(http_users::read(path)->admit("anybody", ""));
    EXPECT_TRUE(http_users::read(scratch / "none/.htpasswd")->admit("anybody", ""));
    scratch.write(".htpasswd", "# nobody\r\n\r\n; yet\n");
    EXPECT_TRUE(http_users::read(path)->admit("anybody", ""));

    scratch.write(".htpasswd", "\uFEFFbob::8e3a2777327b2c93b7369679d9a02bfe\nann:old\nno colon\nann:a:b\r\n");
    const auto users = http_users::read(path);
    EXPECT_TRUE(users->admit("ann", "a:b"));
    EXPECT_TRUE(users->admit("bob", "pw"));
    for (const auto& [name, password] :
         {std::pair{"ann", "old"}, {"ann", ""}, {"bob", "PW"}, {"carl", ""}, {"", ""}})
        EXPECT_FALSE(users->admit(name, password)) << name << ':' << password;

    for (const char* const nobody : {"ann\n", ":\n"}) {
        scratch.write(".htpasswd", nobody);
        EXPECT_THROW(http_users::read(path), io::invalid_format) << nobody;
    }
    std::filesystem::remove(path);
    std::filesystem::create_symlink("nowhere", path);
    EXPECT_THROW(http_users::read(path), io::open_error);
}

} // namespace
