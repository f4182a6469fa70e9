#include "player/movies/helper_program.h"

#include "platform/system.h"
#include "player/base/app_folders.h"
#include "player/base/command_messages.h"

#include <algorithm>
#include <cstring>

int helper_program::start(const std::string& program, const std::string& movie)
{
    const std::string folder = app_folder_path(app_folder::program);
    if (folder.empty()) return -101;
    const platform::program_settings pipes{.input = platform::new_pipe, .output = platform::new_pipe};
    const int error = process_.start({folder + program, movie}, pipes);
    if (error) report_open_error_text(folder + program, platform::error_text(error));
    running_ = started_ = error == 0;
    return error;
}

bool helper_program::send(helper_request request, const put_request& put)
{
    io::memory_writer message;
    const std::uint32_t head[2] = {request, 0};
    message.write(head, sizeof head);
    io::binary_archive_writer archive(message);
    if (put) put(archive);
    const auto length = static_cast<std::uint32_t>(message.bytes().size() - sizeof head);
    std::memcpy(message.bytes().data() + 4, &length, sizeof length);
    return process_.input().write(message.bytes().data(), std::ssize(message.bytes())) == 0;
}

bool helper_program::receive(std::vector<unsigned char>& answer)
{
    const auto read = [this](void* to, std::int64_t count) {
        std::int64_t done = 0;
        return process_.output().read(to, count, done) == 0 && done == count;
    };
    std::uint32_t length = 0;
    if (!read(&length, sizeof length)) return false;
    // Memory is taken for what has come, not for what is announced.
    constexpr std::size_t step = 1 << 20;
    for (std::size_t done = 0; done < length;) {
        const std::size_t next = std::min<std::size_t>(length - done, std::max(step, done));
        answer.resize(done + next);
        if (!read(answer.data() + done, static_cast<std::int64_t>(next))) return false;
        done += next;
    }
    return true;
}

bool helper_program::ask(helper_request request, const put_request& put, const take_answer& take)
{
    if (!running_) return false;
    running_ = false;
    std::vector<unsigned char> answer;
    if (!send(request, put) || !receive(answer)) return false;
    io::memory_reader bytes(answer);
    io::binary_archive_reader archive(bytes);
    if (take) take(archive);
    running_ = true;
    return true;
}

void helper_program::leave(helper_request close)
{
    const std::uint32_t code = close;
    if (started_) process_.input().write(&code, sizeof code);
    process_.input().close();
    process_.output().close();
    running_ = started_ = false;
}

int helper_program::finish(helper_request close)
{
    if (!started_) return 0;
    leave(close);
    return process_.wait().value_or(-1);
}
