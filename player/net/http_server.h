#pragma once

#include "player/net/http_pictures.h"

#include <cstdint>

// Shows browsers the current frame and the files of the folder for web pages. It never starts unasked. All of
// this is for the interface thread.

// Reads the users again and listens at the port. Throws what is to be told when that fails; the server is
// stopped then.
void http_start_listening();
// Those who have been let in still get their answers.
void http_stop_listening();
void http_toggle_listening();
bool http_is_listening();

int http_port();
// Counts from the next start on. What is no port changes nothing.
void set_http_port(int port);

// Renders a picture that somebody waits for, if there is one. Returns whether another can be rendered at
// once.
bool http_serve_image_requests(const http_pictures::renderer& render);
// Tells that somebody waits, from any thread.
inline void (*http_image_requested)() = nullptr;

// Ends all connections and their threads. Before the program ends.
void http_end();
