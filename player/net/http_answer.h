#pragma once

#include "platform/tcp.h"
#include "player/net/http_route.h"

#include <cstdint>
#include <string>

// Answers on one connection. Each returns when all has been sent or the other side is gone.

void http_send_error_page(platform::tcp_connection& to, int code, const char* text);
// One that can't be opened is "Not found".
void http_send_file(platform::tcp_connection& to, const std::string& path, const char* type,
                    int refresh_after);
void http_send_bytes(platform::tcp_connection& to, const char* type, const void* bytes, std::size_t size,
                     int refresh_after);
