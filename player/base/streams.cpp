/*
 * Carries bytes between readers and writers, through a buffer or to and from memory. The buffered
 * reader holds its unread bytes between cursor_ and end_ and refills when the two meet. The
 * buffered writer holds fill_ bytes and passes them on when it needs room or is flushed.
 */
#include "player/base/streams.h"

#include <algorithm>
#include <cstring>

namespace io {

void read_exactly(binary_reader& reader, void* buffer, std::int64_t count)
{
    if (count > 0 && reader.read(buffer, count) != count) throw eof_error(reader.name());
}

void read_rest(binary_reader& reader, std::string& text)
{
    char part[16384];
    // A short part doesn't end the loop, only an empty one does.
    while (const std::int64_t count = reader.read(part, sizeof part))
        text.append(part, static_cast<std::size_t>(count));
}

// At least one byte, because with none write() would never get on. buffer_ is declared before the
// two pointers, so they can be set from it.
buffered_reader::buffered_reader(binary_reader& source, std::int64_t buffer_size)
    : buffer_(static_cast<std::size_t>(std::max<std::int64_t>(buffer_size, 1))), cursor_(buffer_.data()),
      end_(buffer_.data()), source_(source)
{
}

// Hands out buffered bytes; `to` moves on unless it is null.
std::int64_t buffered_reader::take(unsigned char*& to, std::int64_t count)
{
    count = std::min<std::int64_t>(count, end_ - cursor_);
    if (to && count > 0) {
        std::memcpy(to, cursor_, static_cast<std::size_t>(count));
        to += count;
    }
    cursor_ += count;
    return count;
}

std::int64_t buffered_reader::read(void* buffer, std::int64_t count)
{
    auto* to = static_cast<unsigned char*>(buffer);
    std::int64_t done = 0;
    while (done < count) {
        if (cursor_ == end_) {
            // Comes before the source is asked: if that throws, the buffer is empty and not full
            // of old bytes.
            discard();
            const std::int64_t filled =
                source_.read(buffer_.data(), static_cast<std::int64_t>(buffer_.size()));
            // The end of the source; the caller gets the count so far.
            if (filled <= 0) break;
            end_ = cursor_ + filled;
        }
        done += take(to, count - done);
    }
    return done;
}

// Unread bytes are lost too, since the source already stands behind them.
void buffered_reader::discard()
{
    cursor_ = end_ = buffer_.data();
}

bool buffered_reader::unget(std::int64_t count)
{
    // The distance is what was taken from the present filling: after 10 bytes, 10 can go back but
    // not 11.
    if (count < 0 || count > cursor_ - buffer_.data()) return false;
    cursor_ -= count;
    return true;
}

std::int64_t buffered_reader::read_direct(void* buffer, std::int64_t count)
{
    if (count < 1) return 0;
    auto* to = static_cast<unsigned char*>(buffer);
    const std::int64_t buffered = take(to, count);
    // take() has moved `to` behind the buffered bytes. With 3 buffered and 10 wanted, the source
    // is asked once for 7; a null `to` makes it skip them.
    return buffered == count ? count : buffered + source_.read(to, count - buffered);
}

buffered_writer::buffered_writer(binary_writer& target, std::int64_t buffer_size)
    : buffer_(static_cast<std::size_t>(std::max<std::int64_t>(buffer_size, 1))), target_(target)
{
}

buffered_writer::~buffered_writer()
{
    // An exception that left a destructor would end the program.
    try {
        flush();
    } catch (...) {
    }
}

// A full buffer waits for the next write or flush().
void buffered_writer::write(const void* buffer, std::int64_t count)
{
    const auto* from = static_cast<const unsigned char*>(buffer);
    const auto size = static_cast<std::int64_t>(buffer_.size());
    while (count > 0) {
        // With room for 4, a write of 6 fills the buffer, passes those 4 on and keeps 2. fill_ is
        // cleared only after the target took them, so a failed write leaves them here for another
        // try.
        if (fill_ == size) {
            target_.write(buffer_.data(), fill_);
            fill_ = 0;
        }
        const std::int64_t part = std::min(count, size - fill_);
        std::memcpy(buffer_.data() + fill_, from, static_cast<std::size_t>(part));
        fill_ += part;
        from += part;
        count -= part;
    }
}

void buffered_writer::flush()
{
    if (fill_ > 0) {
        target_.write(buffer_.data(), fill_);
        fill_ = 0;
    }
    // Passed on even when nothing waited here, so a packer as target completes its stream.
    target_.flush();
}

std::int64_t memory_reader::read(void* buffer, std::int64_t count)
{
    if (count <= 0) return 0;
    const auto part = static_cast<std::size_t>(std::min<std::int64_t>(count, available()));
    // A null buffer only skips the copy; the position moves on all the same.
    if (buffer && part) std::memcpy(buffer, rest_.data(), part);
    rest_ = rest_.subspan(part);
    return static_cast<std::int64_t>(part);
}

void memory_writer::write(const void* buffer, std::int64_t count)
{
    if (count <= 0) return;
    const auto* from = static_cast<const unsigned char*>(buffer);
    // The source must not lie in bytes_ itself, because growing may move that storage.
    bytes_.insert(bytes_.end(), from, from + count);
}

} // namespace io
