#pragma once

#include <string>
#include <string_view>

// What the web server answers to a path: the current frame at a size, a file, or an error.
struct http_route {
    int error = 0; // a status code of HTTP, and its text
    const char* error_text = nullptr;
    int width = 0; // of a picture; 0: a file
    int height = 0;
    bool whole = false;    // all of the frame fits into it; else the window's zoom cuts it out
    std::string file;      // below the folder of web pages
    int refresh_after = 0; // seconds; 0: never
};

// "/640,360.jpg?refresh=2" is a picture that the browser asks for again every two seconds, "/640,360,fit.jpg"
// one of the whole frame. Whatever a path says, it leads to no file outside the folder, nor to one at its top
// whose name begins with a dot.
http_route route_http_path(std::string_view path);

// By the file's extension.
const char* http_content_type(std::string_view file);
