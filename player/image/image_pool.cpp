/*
 * Keeps used images for another turn, byte images and float images in a list each. Putting one
 * swaps it into a node at the end of its list; taking one moves the last node out and swaps its
 * image to the caller. A mutex guards each list with its sum of bytes, and nodes are made before
 * the lock and freed after it.
 */
#include "player/image/image_pool.h"

#include "platform/system.h"

#include <list>
#include <mutex>

namespace img {

namespace {

template <class Image>
class pool
{
  public:
    void put(Image& used) noexcept
    {
        if (used.width == 0 || used.height == 0) return;
        std::list<Image> entry;
        std::list<Image> too_old; // freed when nobody waits for the lock any more
        try {
            entry.emplace_back().swap(used);
        } catch (const std::bad_alloc&) {
            // Without memory for a node the image is freed instead, and the caller still gets an
            // empty one back.
            Image().swap(used);
            return;
        }
        const std::lock_guard lock(mutex_);
        bytes_ += size_of(entry.back());
        images_.splice(images_.end(), entry);
        // The oldest go first, but one image stays even if it alone exceeds the limit.
        while (bytes_ > most_ && images_.size() > 1) {
            bytes_ -= size_of(images_.front());
            too_old.splice(too_old.end(), images_, images_.begin());
        }
    }

    void take(Image& out)
    {
        std::list<Image> entry;
        {
            const std::lock_guard lock(mutex_);
            if (images_.empty()) return;
            entry.splice(entry.end(), images_, std::prev(images_.end()));
            bytes_ -= size_of(entry.back());
        }
        // What the caller's image held until now is freed with the node.
        entry.back().swap(out);
    }

    void empty() noexcept
    {
        std::list<Image> all;
        const std::lock_guard lock(mutex_);
        all.swap(images_);
        bytes_ = 0;
    }

  private:
    static std::size_t size_of(const Image& image)
    {
        // Capacity counts, not size, since that is the memory held.
        std::size_t bytes = 0;
        for (const auto& plane : image.planes)
            bytes += plane.capacity() * sizeof(plane[0]);
        return bytes;
    }

    std::mutex mutex_;
    std::list<Image> images_;
    std::size_t bytes_ = 0;
    const std::size_t most_ = platform::physical_memory().total / 8;
};

// Never destroyed: a snapshot may come back while the program ends.
template <class Image>
pool<Image>& the_pool()
{
    static auto* const made = new pool<Image>;
    return *made;
}

} // namespace

void image_pool_put(image& used) noexcept
{
    the_pool<image>().put(used);
}

void image_fp_pool_put(image_fp& used) noexcept
{
    the_pool<image_fp>().put(used);
}

void image_pool_take(image& out)
{
    the_pool<image>().take(out);
}

void image_fp_pool_take(image_fp& out)
{
    the_pool<image_fp>().take(out);
}

void empty_image_pools() noexcept
{
    the_pool<image>().empty();
    the_pool<image_fp>().empty();
}

} // namespace img
