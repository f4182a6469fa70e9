#pragma once

#include "platform/process.h"
#include "player/base/archive.h"

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

// Codes of the requests that the programs for QuickTime movies serve on their standard input. A request is
// its code, the length of what follows, and that; an answer is a length and that many bytes. Only the last
// request is a code alone, and has no answer.
enum helper_request : std::uint32_t {
    reader_close = 814,
    reader_info = 815,
    reader_frame = 816,
    reader_audio_format = 818,
    reader_audio_data = 819,
    reader_audio_end = 820,
    writer_close = 914,
    writer_start = 915,
    writer_frame = 916,
    writer_audio = 917,
};

// A program beside the player that works on one movie. One thread at a time.
class helper_program
{
  public:
    // Returns 0 or an error code: -101 when the player's folder isn't known.
    int start(const std::string& program, const std::string& movie);

    // Sends what `put` writes and hands over the answer. False when the exchange has failed, now or ever
    // before: what comes after a broken one would be taken for something else.
    using put_request = std::function<void(io::binary_archive_writer&)>;
    using take_answer = std::function<void(io::binary_archive_reader&)>;
    bool ask(helper_request request, const put_request& put, const take_answer& take);

    // Sends the last request. The program's exit status, or 0 when none was started.
    int finish(helper_request close);
    // The same, and doesn't wait.
    void leave(helper_request close);

  private:
    bool send(helper_request request, const put_request& put);
    bool receive(std::vector<unsigned char>& answer);

    platform::process process_;
    bool running_ = false; // and every exchange has gone well
    bool started_ = false;
};
