#include "player/media/ffmpeg_context.h"

#include "platform/system.h"
#include "player/base/memory_load.h"
#include "player/media/ffmpeg_handles.h"
#include "player/media/ffmpeg_pictures.h"
#include "player/media/ffmpeg_sound.h"
#include "player/media/movie_file.h"

extern "C" {
#include <libavutil/mathematics.h>
#include <libavutil/parseutils.h>
}

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <condition_variable>
#include <deque>
#include <limits>
#include <mutex>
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
    bool taken = false; // somebody has had it
    bool shows(std::int64_t frame) const { return first <= frame && frame < end; }
};

struct frame_times {
    AVRational unit{1, 1}; // of the stream's times
    AVRational rate{1, 1};
    std::int64_t start = 0;

    std::int64_t number_at(std::int64_t time) const
    {
        return av_rescale_q_rnd(time - start, unit, av_inv_q(rate), AV_ROUND_NEAR_INF);
    }
    std::int64_t time_of(std::int64_t number) const
    {
        return start + av_rescale_q_rnd(number, av_inv_q(rate), unit, AV_ROUND_NEAR_INF);
    }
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
        return std::unique_ptr<movie_walk>(new movie_walk(std::move(input), std::move(stream)));
    }

    AVFormatContext& input() { return *input_; }
    AVStream& stream() const { return frames_.stream(); }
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

    // To a picture at or before the frame.
    void go_to(std::int64_t frame, const frame_times& times)
    {
        // The times in a file's index are those of decoding: what comes first may lie behind the frame.
        for (std::int64_t back = 0;; back = back * 4 + 8) {
            const std::int64_t target = std::max<std::int64_t>(frame - back, 0);
            if (target > 0)
                frames_.seek(times.time_of(target));
            else
                frames_.restart(times.start);
            number_ = -1;
            fetch(times);
            if (picture_ && number_ <= frame) return;
            if (target > 0) continue;
            number_ = picture_ ? frame : no_end; // nothing earlier can be decoded
            return;
        }
    }

    // The next one; without a picture at the end. Of several in one frame's time it's the last.
    shown_picture next(const frame_times& times)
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
        return {{picture.release(), ffmpeg_delete()}, first, number_, bytes};
    }

  private:
    movie_walk(ffmpeg_ptr<AVFormatContext> input, ffmpeg_stream stream)
        : input_(std::move(input)), frames_(*input_, std::move(stream))
    {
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
        } while (number_ < last);
    }

    ffmpeg_ptr<AVFormatContext> input_;
    ffmpeg_frames frames_;
    ffmpeg_ptr<AVFrame> picture_;
    std::int64_t number_ = 0;
};

// One of those who walk through a movie. All but the walk itself belongs to the movie's lock.
struct walker {
    std::unique_ptr<movie_walk> walk; // made when it's needed
    std::int64_t position = no_end;
    std::int64_t last_used = 0;
    bool busy = false; // with a thread that may use the walk
};

constexpr int most_walkers = 3; // each holds a dozen pictures and has threads of its own
constexpr int kept_after_use = 8;
std::atomic<int> open_movies = 0;

struct frame_counts {
    std::int32_t shown = 0;
    std::int32_t uncut = 0;
};

class open_movie final : public ffmpeg_context
{
  public:
    open_movie(std::shared_ptr<const movie_file> file, std::unique_ptr<movie_walk> first);
    ~open_movie() override { open_movies--; }

    const movie_file& file() const override { return *file_; }
    std::int32_t frame_count() const override { return counts_.shown; }
    std::int32_t uncut_frame_count() const override { return counts_.uncut; }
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
    frame_times times_;
    frame_counts counts_;
    int width_ = 0;
    int height_ = 0;
    std::uint32_t codec_ = 0;
    movie_sound sound_;

    std::mutex mutex_;
    std::condition_variable changed_;
    std::array<walker, most_walkers> walkers_;
    // What was decoded lately, the oldest first. Who plays backwards, or several threads that each read a
    // part, find here what another frame of the same group has cost already.
    std::deque<shown_picture> pictures_;
    std::int64_t picture_bytes_ = 0;
    int jumps_ = 0;
    std::vector<std::int64_t> groups_; // frames at which decoding can begin, as far as the file tells
    int index_entries_ = 0;
};

AVRational rate_of(const AVStream& stream)
{
    const AVRational average = stream.avg_frame_rate;
    const AVRational highest = stream.r_frame_rate;
    const auto is_rate = [](AVRational rate) { return rate.num > 0 && rate.den > 0; };
    if (!is_rate(average)) return is_rate(highest) ? highest : AVRational{25, 1};
    // An average is measured, and a hair off after hours.
    return is_rate(highest) && std::abs(av_q2d(average) / av_q2d(highest) - 1) < 0.001 ? highest : average;
}

frame_counts count_frames(const AVFormatContext& input, const AVStream& stream, const frame_times& times,
                          const AVFrame& first)
{
    // Files may only know when the last of their streams ends. Some note it for each.
    std::int64_t file_end = input.duration;
    const AVDictionaryEntry* own = av_dict_get(stream.metadata, "DURATION", nullptr, 0);
    if (!own || av_parse_time(&file_end, own->value, 1) < 0 || file_end <= 0) file_end = input.duration;
    double end = static_cast<double>(file_end) / AV_TIME_BASE;
    const double rate = av_q2d(times.rate);
    const double uncut =
        stream.nb_frames > 0 ? static_cast<double>(stream.nb_frames) : std::round(end * rate);

    const double unit = av_q2d(stream.time_base);
    auto start = static_cast<double>(times.start);
    if (stream.duration > 0 && stream.start_time != AV_NOPTS_VALUE) {
        end = static_cast<double>(stream.start_time + stream.duration) * unit;
        // Where files only hold the times of decoding, the first picture comes out late.
        if (first.pts == AV_NOPTS_VALUE) start = static_cast<double>(stream.start_time);
    } else if (input.duration_estimation_method == AVFMT_DURATION_FROM_PTS) {
        end += 1 / rate; // it's the time at which the last frame begins
    }
    // Half a frame at the end is what sound or a coarse clock has left over.
    const double shown = std::ceil((end - start * unit) * rate - 0.51);

    // A damaged file may tell of billions, each with a mark of its own in the timeline.
    const auto most = static_cast<double>(std::clamp<std::int64_t>(avio_size(input.pb), 1, 100'000'000));
    const auto whole = [&](double count) {
        return count >= 1 ? static_cast<std::int32_t>(std::min(count, most)) : 0;
    };
    return {whole(std::min(shown, uncut)), whole(uncut)};
}

open_movie::open_movie(std::shared_ptr<const movie_file> file, std::unique_ptr<movie_walk> first)
    : file_(std::move(file))
{
    open_movies++;
    const AVStream& stream = first->stream();
    times_.unit = stream.time_base;
    times_.rate = rate_of(stream);
    codec_ = __builtin_bswap32(stream.codecpar->codec_tag);
    if (first->begin(times_)) {
        width_ = first->picture()->width;
        height_ = first->picture()->height;
        counts_ = count_frames(first->input(), stream, times_, *first->picture());
    }
    sound_ = find_movie_sound(first->input(), static_cast<double>(times_.start) * av_q2d(times_.unit));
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

// Where decoding could begin for a frame.
std::int64_t open_movie::group_of(std::int64_t frame) const
{
    const auto after = std::upper_bound(groups_.begin(), groups_.end(), frame);
    return after == groups_.begin() ? std::max<std::int64_t>(frame - 50, 0) : *std::prev(after);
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

// One that may jump. Who was on its way a moment ago will go on, and is left alone as long as there are
// others.
walker* open_movie::one_to_send()
{
    const std::int64_t lately = platform::clock_ms() - 1000;
    walker* best = nullptr;
    for (walker& who : walkers_) {
        if (who.busy) continue;
        if (who.walk && who.last_used < lately) return &who;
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
    // Who jumps once needs few of them, and who goes on doing so more and more of a group.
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
            send(*who, lock, [&] { picture = who->walk->next(times_); });
            keep(std::move(picture));
            continue;
        }
        if (++jumps > 3) return nullptr; // nothing can be decoded there
        jumps_++;
        sent = who;
        who->position = group_of(frame);
        send(*who, lock, [&] {
            int error = 0;
            if (!who->walk) who->walk = movie_walk::open(file_, error);
            if (who->walk) who->walk->go_to(frame, times_);
        });
        if (who->walk) learn_groups(*who->walk);
    }
}

bool open_movie::read_frame(std::int32_t number, img::image& out)
{
    const auto picture = number >= 0 ? picture_at(number) : nullptr;
    return picture && file_->holds_what_it_held() && convert_movie_picture(*picture, out);
}

} // namespace

std::shared_ptr<ffmpeg_context> ffmpeg_context::open(const std::string& path, int& error)
{
    auto file = movie_file::open(path, error);
    error = AVERROR(error);
    auto walk = file ? movie_walk::open(file, error) : nullptr;
    return walk ? std::make_shared<open_movie>(std::move(file), std::move(walk)) : nullptr;
}
