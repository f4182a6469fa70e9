#include "player/net/http_answer.h"

namespace {

constexpr int patience = 10'000; // ms without progress

bool send_header(platform::tcp_connection& to, int code, const char* text, const char* type,
                 std::int64_t length, int refresh_after)
{
    std::string header = "HTTP/1.0 " + std::to_string(code) + " " + text + "\r\n";
    header += "Content-Length: " + std::to_string(length) + "\r\n";
    header += std::string("Content-Type: ") + type + "\r\nConnection: close\r\n";
    if (refresh_after > 0) header += "Refresh: " + std::to_string(refresh_after) + "\r\n";
    if (code == 401) header += "WWW-Authenticate: Basic realm=\"Zantor Player\"\r\n";
    header += "\r\n";
    return to.send(header.data(), header.size(), patience);
}

} // namespace

void http_send_error_page(platform::tcp_connection& to, int code, const char* text)
{
    const std::string title = std::to_string(code) + " " + text;
    const std::string body =
        "<html><head><title>" + title + "</title></head><body><h1>" + title + "</h1></body></html>";
    if (send_header(to, code, text, "text/html", static_cast<std::int64_t>(body.size()), 0))
        to.send(body.data(), body.size(), patience);
}

void http_send_file(platform::tcp_connection& to, const std::string& path, const char* type,
                    int refresh_after)
{
    // A pipe would keep its thread for ever.
    const auto found = platform::examine(path);
    platform::file file;
    if (!found || !found->regular || file.open(path, platform::open_mode::read) != 0)
        return http_send_error_page(to, 404, "Not found");
    std::int64_t size = 0;
    if (file.size(size) != 0) return http_send_error_page(to, 500, "Invalid file size");
    if (send_header(to, 200, "OK", type, size, refresh_after)) to.send_file(file, size, patience);
}

void http_send_bytes(platform::tcp_connection& to, const char* type, const void* bytes, std::size_t size,
                     int refresh_after)
{
    if (send_header(to, 200, "OK", type, static_cast<std::int64_t>(size), refresh_after))
        to.send(bytes, size, patience);
}
