#include "player/net/http_pictures.h"

#include "player/formats/jpeg_encode.h"

#include <algorithm>

namespace {

constexpr int quality = 90;

} // namespace

std::shared_ptr<const http_pictures::jpeg> http_pictures::wait_for(int width, int height, bool whole)
{
    std::shared_ptr<picture> mine;
    {
        std::unique_lock lock(mutex_);
        const auto found = std::ranges::find_if(wanted_, [&](const auto& other) {
            return other->width == width && other->height == height && other->whole == whole;
        });
        if (found == wanted_.end()) {
            mine = std::make_shared<picture>();
            mine->width = width;
            mine->height = height;
            mine->whole = whole;
            wanted_.push_back(mine);
            lock.unlock();
            wake_();
            lock.lock();
        } else {
            mine = *found;
        }
        news_.wait(lock, [&] { return mine->served || ended_; });
        if (!mine->served) return {};
    }
    // The first one encodes it for all.
    std::call_once(mine->encoding, [&] {
        if (mine->image)
            mine->encoded = std::make_shared<const jpeg>(img::encode_jpeg(*mine->image, quality, false));
        mine->image.reset();
    });
    return mine->encoded;
}

bool http_pictures::serve_one(const renderer& render)
{
    std::shared_ptr<picture> first;
    {
        const std::lock_guard lock(mutex_);
        if (wanted_.empty()) return false;
        first = wanted_.front();
    }
    // Those who ask for this size while it's being rendered still get it.
    std::optional<http_picture> made = render(first->width, first->height, first->whole);
    if (!made) return false;
    const std::lock_guard lock(mutex_);
    first->image = std::move(*made);
    first->served = true;
    wanted_.pop_front();
    news_.notify_all();
    return !wanted_.empty();
}

void http_pictures::end()
{
    const std::lock_guard lock(mutex_);
    ended_ = true;
    news_.notify_all();
}
