#include "player/movies/ffmpeg_context.h"

#include "platform/system.h"
#include "player/base/exceptions.h"
#include "player/base/memory_load.h"
#include "player/movies/ffmpeg_handles.h"
#include "player/movies/ffmpeg_pictures.h"
#include "player/movies/ffmpeg_sound.h"
#include "player/movies/ffmpeg_versions.h"
#include "player/movies/movie_ending.h"
#include "player/movies/movie_file.h"
#include "player/movies/movie_length.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <condition_variable>
#include <deque>
#include <limits>
#include <mutex>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace {

constexpr std::int64_t no_end = std::numeric_limits<std::int64_t>::max();

// A decoded picture and the frames that show it.
struct shown_picture {
    std::shared_ptr<const AVFrame> picture;
    std::int64_t first = 0;
    std::int64_t end = 0;
    std::int64_t bytes = 0;
    bool taken = false; // a caller has had it
    bool shows(std::int64_t frame) const { return first <= frame && frame < end; }
};

// Goes through the movie from any frame on, one picture after the other.
class movie_walk
{
  public:
    // Null when the file has no moving pictures, with `error` 0, or can't be read.
    static std::unique_ptr<movie_walk> open(const std::shared_ptr<const movie_file>& file, int& error)
    {
        auto input = open_ffmpeg_input(file, error);
        if (!input) return nullptr;
        error = 0;
        ffmpeg_stream stream = open_ffmpeg_stream(*input, AVMEDIA_TYPE_VIDEO);
        if (!stream.stream) return nullptr;
        std::unique_ptr<movie_walk> walk(new movie_walk(std::move(input), std::move(stream)));
        if (lacks_index(*file, walk->input_->iformat->name)) walk->frames_.distrust_index();
        return walk;
    }

    AVFormatContext& input() { return *input_; }
    AVStream& stream() const { return frames_.stream(); }
    bool is_at_end() const { return frames_.is_at_end(); }
    std::int64_t position() const { return number_; } // of the next picture
    const AVFrame* picture() const { return picture_.get(); }

    // The movie's first picture gives its time to frame 0.
    bool begin(frame_times& times)
    {
        picture_ = frames_.next();
        number_ = 0;
        if (!picture_) return false;
        times.start = picture_->best_effort_timestamp;
        if (times.start == AV_NOPTS_VALUE) times.start = 0;
        return true;
    }

    // Decoders learn from the first packet who has made an H.264 movie, and some encoders want to be met
    // halfway.
    void learn_encoder()
    {
        if (stream().codecpar->codec_id == AV_CODEC_ID_H264) frames_.next();
    }

    // To a picture at or before the frame.
    void go_to(std::int64_t frame, const frame_times& times)
    {
        // The times in a file's index are those of decoding: what comes first may lie behind the frame.
        for (std::int64_t back = 0;; back = back * 4 + 8) {
            // A jump into the middle takes such a picture for another. Where they are small it's a short way.
            const bool goes_all_the_way = is_program_stream_ && is_small_;
            const std::int64_t target = goes_all_the_way ? 0 : std::max<std::int64_t>(frame - back, 0);
            if (target > 0)
                frames_.seek(times.time_of(target));
            else
                frames_.restart(times.start);
            number_ = -1;
            fetch(times);
            if (picture_ && number_ <= frame) return;
            if (target > 0) continue;
            if (picture_) {
                frames_.rewind();
                number_ = -1;
                fetch(times);
                if (picture_ && number_ <= frame) return;
            }
            number_ = picture_ ? frame : no_end; // nothing earlier can be decoded
            return;
        }
    }

    // The next one; without a picture at the end. Of several in one frame's time it's the last. `count` is
    // how many frames the movie should have.
    shown_picture next(const frame_times& times, std::int64_t count)
    {
        ffmpeg_ptr<AVFrame> picture;
        const std::int64_t first = number_;
        while (picture_ && number_ == first) {
            picture = std::move(picture_);
            fetch(times);
        }
        if (!picture) return {};
        std::int64_t bytes = 0;
        for (const AVBufferRef* block : picture->buf)
            if (block) bytes += static_cast<std::int64_t>(block->size);
        const std::int64_t end = number_ == no_end ? end_of_last(*picture, first, times, count) : number_;
        return {{picture.release(), ffmpeg_delete()}, first, end, bytes};
    }

  private:
    movie_walk(ffmpeg_ptr<AVFormatContext> input, ffmpeg_stream stream)
        : input_(std::move(input)), frames_(*input_, std::move(stream)),
          is_program_stream_(input_->iformat->name == std::string_view("mpeg")),
          is_small_(avio_size(input_->pb) < 8'000'000)
    {
    }

    // The last picture stands as long as it wants to, or the sound goes on, and a little longer, since files
    // are rarely exact there. After that a file has been cut off.
    std::int64_t end_of_last(const AVFrame& picture, std::int64_t first, const frame_times& times,
                             std::int64_t count)
    {
        const auto half_a_second = static_cast<std::int64_t>(std::ceil(av_q2d(times.rate) / 2));
        const std::int64_t begin = times.time_of(first);
        const std::int64_t own_end = std::max(times.number_at(begin + duration_of(picture)), first + 1);
        if (own_end + half_a_second >= count) return no_end;
        const std::int64_t end =
            std::max(own_end, times.number_at(frames_.end_of_all(begin))) + half_a_second;
        return end >= count ? no_end : end;
    }

    void fetch(const frame_times& times)
    {
        const std::int64_t last = number_;
        do {
            picture_ = frames_.next();
            if (!picture_)
                number_ = no_end;
            else if (picture_->best_effort_timestamp == AV_NOPTS_VALUE)
                number_ = last + 1;
            else
                number_ = times.number_at(picture_->best_effort_timestamp);
            // Where pictures share packets, one may get the time of another.
            if (is_program_stream_ && number_ < last) number_ = last + 1;
        } while (number_ < last);
    }

    ffmpeg_ptr<AVFormatContext> input_;
    ffmpeg_frames frames_;
    bool is_program_stream_;
    bool is_small_;
    ffmpeg_ptr<AVFrame> picture_;
    std::int64_t number_ = 0;
};

// One of several readers that walk through a movie. All but the walk itself belongs to the movie's lock.
struct walker {
    std::unique_ptr<movie_walk> walk; // made when it's needed
    std::int64_t position = no_end;
    std::int64_t last_used = 0;
    bool busy = false; // with a thread that may use the walk
};

constexpr int most_walkers = 3; // each holds a dozen pictures and has threads of its own
constexpr int kept_after_use = 8;
std::atomic<int> open_movies = 0;

class open_movie final : public ffmpeg_context
{
  public:
    open_movie(std::shared_ptr<const movie_file> file, std::unique_ptr<movie_walk> first);
    ~open_movie() override { open_movies--; }

    const movie_file& file() const override { return *file_; }
    std::int32_t frame_count() const override { return counts_.shown; }
    bool had_frame_count(std::int32_t count) const override
    {
        return count == counts_.uncut || count == counts_.stated || count == counts_.averaged;
    }
    double frame_rate() const override { return av_q2d(times_.rate); }
    int width() const override { return width_; }
    int height() const override { return height_; }
    std::uint32_t codec() const override { return codec_; }
    bool read_frame(std::int32_t number, img::image& out) override;
    std::shared_ptr<wave_context> load_audio() const override { return load_movie_sound(file_, sound_); }

  private:
    std::shared_ptr<const AVFrame> picture_at(std::int64_t frame);
    template <class Work>
    void send(walker& who, std::unique_lock<std::mutex>& lock, Work work);
    walker* nearest_before(std::int64_t frame);
    walker* one_to_send();
    void keep(shown_picture picture);
    std::int64_t group_of(std::int64_t frame) const;
    void learn_groups(movie_walk& walk);

    std::shared_ptr<const movie_file> file_;
    std::string format_;            // as the library calls it
    std::int64_t packet_bytes_ = 0; // where all have the same length
    frame_times times_;
    frame_counts counts_;
    picture_turn turn_;
    int width_ = 0;
    int height_ = 0;
    std::uint32_t codec_ = 0;
    movie_sound sound_;

    std::mutex mutex_;
    std::condition_variable changed_;
    std::array<walker, most_walkers> walkers_;
    // What was decoded lately, the oldest first. Threads that read backwards, or each a part, find here what
    // another frame of the same group has cost already.
    std::deque<shown_picture> pictures_;
    std::int64_t picture_bytes_ = 0;
    int jumps_ = 0;
    std::vector<std::int64_t> groups_; // frames at which decoding can begin, as far as the file tells
    int index_entries_ = 0;
    std::int64_t end_ = no_end; // of what the file holds, once a walker has met it
};

open_movie::open_movie(std::shared_ptr<const movie_file> file, std::unique_ptr<movie_walk> first)
    : file_(std::move(file))
{
    open_movies++;
    const AVStream& stream = first->stream();
    times_.unit = stream.time_base;
    format_ = first->input().iformat->name;
    packet_bytes_ = first->input().packet_size;
    codec_ = __builtin_bswap32(stream.codecpar->codec_tag);
    if (first->begin(times_)) {
        turn_ = turn_of(display_matrix_of(*first->picture(), stream));
        width_ = turn_.transposes ? first->picture()->height : first->picture()->width;
        height_ = turn_.transposes ? first->picture()->width : first->picture()->height;
        if (measure_movie(first->input(), first->stream(), *first->picture(), times_, counts_))
            first->go_to(0, times_);
    }
    sound_ = find_movie_sound(first->input(), static_cast<double>(times_.start) * av_q2d(times_.unit),
                              counts_.shown / av_q2d(times_.rate));
    learn_groups(*first);
    walkers_[0].position = 0;
    walkers_[0].walk = std::move(first);
}

// The walker is the caller's while it works, without the lock.
template <class Work>
void open_movie::send(walker& who, std::unique_lock<std::mutex>& lock, Work work)
{
    who.busy = true;
    lock.unlock();
    const auto come_back = [&] {
        lock.lock();
        who.busy = false;
        who.position = who.walk ? who.walk->position() : no_end;
        who.last_used = platform::clock_ms();
        changed_.notify_all();
    };
    try {
        work();
    } catch (...) {
        come_back();
        throw;
    }
    come_back();
}

// Where decoding could begin for a frame. Behind the last group that is known there may be others.
std::int64_t open_movie::group_of(std::int64_t frame) const
{
    const auto after = std::upper_bound(groups_.begin(), groups_.end(), frame);
    const std::int64_t guess = std::max<std::int64_t>(frame - 50, 0);
    if (after == groups_.begin()) return guess;
    return after == groups_.end() ? std::max(guess, groups_.back()) : *std::prev(after);
}

void open_movie::learn_groups(movie_walk& walk)
{
    // Some files bring their index with the first jump.
    AVStream& stream = walk.stream();
    const int count = avformat_index_get_entries_count(&stream);
    if (count <= index_entries_) return;
    index_entries_ = count;
    std::vector<std::int64_t> groups;
    for (int i = 0; i < count; i++) {
        const AVIndexEntry* entry = avformat_index_get_entry(&stream, i);
        if (entry->flags & AVINDEX_KEYFRAME) groups.push_back(times_.number_at(entry->timestamp));
    }
    std::sort(groups.begin(), groups.end());
    // Some indexes have the times of decoding, which come a little earlier. The first group shows frame 0.
    const std::int64_t early = groups.empty() ? 0 : groups.front();
    for (std::int64_t& group : groups)
        group -= early;
    groups_ = std::move(groups);
}

// One that gets there sooner by going on than by a jump.
walker* open_movie::nearest_before(std::int64_t frame)
{
    constexpr int few = 8; // frames that take no longer than a jump
    walker* nearest = nullptr;
    for (walker& who : walkers_)
        if (who.position <= frame && group_of(frame) <= who.position + few &&
            (!nearest || who.position > nearest->position))
            nearest = &who;
    return nearest;
}

// One that may jump. A walker that was on its way a moment ago will go on, and is left alone as long as there
// are others. One at the movie's end has nowhere to go: played in a loop, a movie needs no second decoder.
walker* open_movie::one_to_send()
{
    const std::int64_t lately = platform::clock_ms() - 1000;
    walker* best = nullptr;
    for (walker& who : walkers_) {
        if (who.busy) continue;
        if (who.walk && (who.position == no_end || who.last_used < lately)) return &who;
        if (!best || who.last_used < best->last_used) best = &who;
    }
    return best;
}

void open_movie::keep(shown_picture picture)
{
    if (!picture.picture) return; // the movie has ended
    picture_bytes_ += picture.bytes;
    pictures_.push_back(std::move(picture));
    const auto drop = [&](auto at) {
        picture_bytes_ -= at->bytes;
        return pictures_.erase(at);
    };
    auto used = std::count_if(pictures_.begin(), pictures_.end(), [](const auto& p) { return p.taken; });
    for (auto at = pictures_.begin(); used > kept_after_use;)
        at = at->taken ? (used--, drop(at)) : std::next(at);
    // A single jump needs few of them; jumping on and on, more and more of a group.
    const std::size_t room = std::size_t{64} << std::clamp(jumps_ - 1, 0, 16);
    const auto most = static_cast<std::int64_t>(total_memory() / 16) / open_movies;
    while ((picture_bytes_ > most || pictures_.size() > room) && pictures_.size() > kept_after_use)
        drop(pictures_.begin());
}

std::shared_ptr<const AVFrame> open_movie::picture_at(std::int64_t frame)
{
    std::unique_lock lock(mutex_);
    walker* sent = nullptr; // for this frame
    for (int jumps = 0;;) {
        if (frame >= end_) throw io::eof_error(file_->path());
        for (shown_picture& kept : pictures_) {
            if (!kept.shows(frame)) continue;
            kept.taken = true;
            return kept.picture;
        }
        walker* who = sent && sent->position <= frame ? sent : nearest_before(frame);
        const bool jump = !who;
        if (jump) who = one_to_send();
        if (!who || who->busy) {
            changed_.wait(lock);
            continue;
        }
        if (!jump) {
            shown_picture picture;
            send(*who, lock, [&] { picture = who->walk->next(times_, counts_.shown); });
            if (picture.picture && who->position == no_end && who->walk->is_at_end()) end_ = picture.end;
            keep(std::move(picture));
            continue;
        }
        if (++jumps > 3) return nullptr; // nothing can be decoded there
        jumps_++;
        sent = who;
        who->position = group_of(frame);
        send(*who, lock, [&] {
            int error = 0;
            if (!who->walk) {
                who->walk = movie_walk::open(file_, error);
                if (who->walk) who->walk->learn_encoder();
            }
            if (who->walk) who->walk->go_to(frame, times_);
        });
        if (who->walk) learn_groups(*who->walk);
    }
}

bool open_movie::read_frame(std::int32_t number, img::image& out)
{
    if (number >= counts_.shown)
        throw io::eof_error(file_->path()); // it had more before it was exported anew
    const auto picture = number >= 0 ? picture_at(number) : nullptr;
    if (!picture || !file_->holds_what_it_held() || !convert_movie_picture(*picture, turn_, out))
        return false;
    // Where nothing tells how many pictures there were, the last one speaks for those that are missing.
    const bool is_cut = number == counts_.shown - 1 && ends_early(*file_, format_, packet_bytes_);
    out.fault = is_cut ? io::eof_error(file_->path()).message() : "";
    return true;
}

} // namespace

std::shared_ptr<ffmpeg_context> ffmpeg_context::open(const std::string& path, int& error)
{
    auto file = movie_file::open(path, error);
    error = AVERROR(error);
    auto walk = file ? movie_walk::open(file, error) : nullptr;
    return walk ? std::make_shared<open_movie>(std::move(file), std::move(walk)) : nullptr;
}
