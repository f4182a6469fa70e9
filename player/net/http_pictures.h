#pragma once

#include "player/image/image.h"

#include <condition_variable>
#include <functional>
#include <list>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

using http_picture = std::shared_ptr<const img::image>;

// Connections wait here for pictures of the current frame, which only the interface thread can render. Who
// asks for a size that somebody waits for already gets the same picture.
class http_pictures
{
  public:
    using jpeg = std::vector<unsigned char>;
    // Null when there is no picture to show; none when there will be one later.
    using renderer = std::function<std::optional<http_picture>(int width, int height, bool whole)>;

    // `wake` tells the interface thread that somebody waits.
    explicit http_pictures(std::function<void()> wake) : wake_(std::move(wake)) {}

    // On a connection's thread. Null when there is no picture, and from end() on. `whole` is that of a route.
    std::shared_ptr<const jpeg> wait_for(int width, int height, bool whole);

    // On the interface thread: renders the size that has been asked for first, and returns whether there is
    // more to do at once.
    bool serve_one(const renderer& render);
    // Nobody waits any longer.
    void end();

  private:
    struct picture {
        int width;
        int height;
        bool whole;
        bool served = false;
        http_picture image;
        std::once_flag encoding;
        std::shared_ptr<const jpeg> encoded;
    };

    std::function<void()> wake_;
    std::mutex mutex_;
    std::condition_variable news_;
    std::list<std::shared_ptr<picture>> wanted_;
    bool ended_ = false;
};
