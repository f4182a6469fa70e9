#include "player/movies/movie_file.h"

#include <algorithm>

std::shared_ptr<const movie_file> movie_file::open(const std::string& path, int& error)
{
    const std::shared_ptr<movie_file> movie(new movie_file(path));
    error = movie->file_.open(path, platform::open_mode::read);
    if (error) return nullptr;
    const auto info = platform::examine(movie->file_);
    if (!info) {
        error = EIO;
        return nullptr;
    }
    movie->info_ = *info;
    movie->ending_ = movie->ending_at_first();
    return movie;
}

// The last bytes of what there was when it was opened.
movie_file::ending movie_file::ending_at_first() const
{
    ending bytes{};
    std::int64_t done = 0;
    const std::int64_t begin = std::max<std::int64_t>(info_.size - std::ssize(bytes), 0);
    file_.read_at(begin, bytes.data(), std::min(std::ssize(bytes), info_.size - begin), done);
    return bytes;
}

bool movie_file::holds_what_it_held() const
{
    if (overwritten_) return false;
    const auto now = platform::examine(file_);
    if (!now || now->stamp() == stamp() || (now->size > info_.size && ending_at_first() == ending_))
        return true;
    overwritten_ = true;
    return false;
}
