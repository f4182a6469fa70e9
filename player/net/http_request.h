#pragma once

#include <cstddef>
#include <functional>
#include <optional>
#include <string>

// What a browser asks for, as far as the web server looks at it.
struct http_request {
    std::string path; // as it was sent: nothing in it is decoded
    std::string user; // both empty without a login
    std::string password;
};

// Where requests come from: writes up to `size` bytes and returns how many; 0 when no more will come.
using http_source = std::function<std::size_t(char* to, std::size_t size)>;

// Reads up to the empty line that ends a request. None for one that ends before it, that is too long, or that
// isn't a GET of HTTP.
std::optional<http_request> read_http_request(const http_source& source);
