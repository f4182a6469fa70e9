#include "player/movies/movie_length.h"

#include "player/movies/ffmpeg_handles.h"

extern "C" {
#include <libavutil/avstring.h>
#include <libavutil/intreadwrite.h>
#include <libavutil/parseutils.h>
}

#include <algorithm>
#include <cmath>
#include <limits>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace {

bool is_rate(AVRational rate)
{
    return rate.num > 0 && rate.den > 0;
}

bool is_format(const AVFormatContext& input, std::string_view name)
{
    return std::string_view(input.iformat->name).substr(0, name.size()) == name;
}

// Streams of pictures without a file around them, and without times.
bool is_raw(const AVFormatContext& input)
{
    return av_match_name(input.iformat->name, "mpegvideo,h264,hevc,av1,obu,m4v,mjpeg,mpjpeg,vc1,dirac,dnxhd");
}

// --- Reading packets without decoding them

void go_to_beginning(AVFormatContext& input, const AVStream& stream, std::int64_t start)
{
    if (av_seek_frame(&input, stream.index, start, AVSEEK_FLAG_BACKWARD) < 0)
        av_seek_frame(&input, -1, 0, AVSEEK_FLAG_BYTE);
}

// Calls see(packet) for the stream's packets until that returns false, or there are no more.
template <class See>
void read_packets(AVFormatContext& input, const AVStream& stream, See see)
{
    const ffmpeg_ptr<AVPacket> packet(av_packet_alloc());
    for (bool wanted = packet != nullptr; wanted && av_read_frame(&input, packet.get()) >= 0;) {
        if (packet->stream_index == stream.index) wanted = see(*packet);
        av_packet_unref(packet.get());
    }
}

// --- What headers state

std::string header_of(AVIOContext& file)
{
    const std::int64_t before = avio_tell(&file);
    std::string bytes(65536, 0);
    avio_seek(&file, 0, SEEK_SET);
    const int count =
        avio_read(&file, reinterpret_cast<unsigned char*>(bytes.data()), static_cast<int>(bytes.size()));
    avio_seek(&file, before, SEEK_SET);
    bytes.resize(static_cast<std::size_t>(std::max(count, 0)));
    return bytes;
}

// A number that an FLV file tells of itself; 0 when it doesn't.
double flv_value(const std::string& header, std::string_view name)
{
    const std::size_t at = header.find(name);
    const std::size_t value = at + name.size() + 1; // after the kind, which is 0 for numbers
    if (at == std::string::npos || value + 8 > header.size() || header[value - 1] != 0) return 0;
    return av_int2double(AV_RB64(header.data() + value));
}

// An average is measured, and a hair off after hours.
bool rates_agree(const AVStream& stream)
{
    const AVRational average = stream.avg_frame_rate;
    const AVRational highest = stream.r_frame_rate;
    return is_rate(average) && is_rate(highest) && std::abs(av_q2d(average) / av_q2d(highest) - 1) < 0.001;
}

// Half a second can't tell some of them apart. What comes first is more usual.
constexpr AVRational usual_rates[] = {
    {24000, 1001}, {24, 1}, {25, 1}, {30000, 1001}, {30, 1}, {48, 1},        {50, 1},  {60000, 1001},
    {60, 1},       {15, 1}, {12, 1}, {10, 1},       {20, 1}, {120000, 1001}, {120, 1}, {240, 1}};

bool is_usual(AVRational rate)
{
    return is_rate(rate) && std::ranges::any_of(usual_rates, [&](AVRational usual) {
               return std::abs(av_q2d(rate) / av_q2d(usual) - 1) < 1e-4;
           });
}

// For DV files FFmpeg 7 gives the clock's 60,000 in place of an average.
bool is_average(const AVStream& stream)
{
    const AVRational average = stream.avg_frame_rate;
    const bool is_clock = av_cmp_q(average, av_inv_q(stream.time_base)) == 0;
    return is_rate(average) && !(is_clock && av_cmp_q(average, stream.r_frame_rate) > 0);
}

// The average unless the highest one is right, too.
AVRational stated_rate(const AVStream& stream)
{
    if (rates_agree(stream) || !is_average(stream))
        return is_rate(stream.r_frame_rate) ? stream.r_frame_rate : AVRational{25, 1};
    return stream.avg_frame_rate;
}

// False where the library makes a guess from the first few packets, and where a header may hold the average
// of pictures with gaps between them.
bool states_rate(AVFormatContext& input, const AVStream& stream)
{
    if (is_format(input, "mpegts") || is_format(input, "asf")) return false;
    const bool is_guess = av_q2d(stream.time_base) > 0.0005;
    const bool is_likely = rates_agree(stream) && av_q2d(stream.r_frame_rate) <= 240; // no clock's 600
    if (is_guess && !is_raw(input) && !is_likely) return false;
    if (!is_format(input, "matroska") && !is_format(input, "flv")) return true;
    if (!is_usual(stated_rate(stream))) return false;
    constexpr std::string_view default_duration = "\x23\xE3\x83";
    const std::string header = header_of(*input.pb);
    return is_format(input, "flv") ? flv_value(header, "framerate") > 0
                                   : header.find(default_duration) != std::string::npos;
}

// When the pictures are shown, where a file begins with an index of all. It has the times of decoding: those
// of showing, a few pictures later.
std::vector<std::int64_t> indexed_times(const AVFormatContext& input, AVStream& stream, std::int64_t start)
{
    std::vector<std::int64_t> begins;
    const int count = is_format(input, "mov") ? avformat_index_get_entries_count(&stream) : 0;
    for (int i = 0; i < count; i++) {
        const AVIndexEntry* const entry = avformat_index_get_entry(&stream, i);
        const bool is_cut_off = entry->flags & AVINDEX_DISCARD_FRAME;
        if (!is_cut_off && entry->timestamp >= start) begins.push_back(entry->timestamp);
    }
    return begins;
}

// How far the times of pictures are from even ones, in units: below 1 it can be their rounding.
double unevenness(const std::vector<std::int64_t>& begins, AVRational unit, AVRational rate)
{
    const double distance = 1 / (av_q2d(rate) * av_q2d(unit));
    double lowest = 0, highest = 0;
    for (std::size_t i = 0; i < begins.size(); i++) {
        const double off = static_cast<double>(begins[i] - begins[0]) - static_cast<double>(i) * distance;
        lowest = std::min(lowest, off);
        highest = std::max(highest, off);
    }
    return highest - lowest;
}

// The same where pictures are left out. Most have to follow each other, or every high rate would do.
bool fits_with_gaps(const std::vector<std::int64_t>& begins, AVRational unit, AVRational rate)
{
    const double distance = 1 / (av_q2d(rate) * av_q2d(unit));
    double lowest = 0, highest = 0, last = 0;
    std::size_t single = 0;
    for (const std::int64_t begin : begins) {
        const double frames = static_cast<double>(begin - begins[0]) / distance;
        const double number = std::round(frames);
        lowest = std::min(lowest, (frames - number) * distance);
        highest = std::max(highest, (frames - number) * distance);
        single += number == std::exchange(last, number) + 1;
    }
    return highest - lowest <= std::min(2.0, distance / 4) && single > begins.size() / 2;
}

// How a movie's pictures lie in its frames at some rate.
struct frame_fit {
    std::size_t shared = 0; // pictures that nobody sees, as the next one has the same frame
    std::size_t single = 0; // that are followed by another one in the next frame
    std::int64_t late = 0;  // see frame_times
};

frame_fit fit_into_frames(const std::vector<std::int64_t>& begins, frame_times times)
{
    const std::int64_t distance = times.time_of(1) - times.start;
    frame_fit best{begins.size() + 1};
    // Some pictures come late, and all may go on half a frame beside the first ones.
    for (const std::int64_t late : {distance / 8, distance / 4, -distance / 4, distance * 9 / 20}) {
        times.late = late;
        frame_fit found{0, 0, late};
        std::int64_t last = INT64_MIN / 2; // far from the first one's
        for (const std::int64_t begin : begins) {
            const std::int64_t frames = times.number_at(begin) - last;
            found.shared += frames == 0;
            found.single += frames == 1;
            last += frames;
        }
        if (found.shared < best.shared) best = found;
    }
    return best;
}

// Whether a rate has a frame for each picture, but for a few glitches.
bool has_room(const std::vector<std::int64_t>& begins, const frame_times& times)
{
    return fit_into_frames(begins, times).shared <= begins.size() / (is_usual(times.rate) ? 40 : 100);
}

// Phones leave out frames, and screen recorders those that are equal to the last one. The others still come
// at the rate that they were taken at, and a lower one would have no frame for some of them. False where the
// highest rate is nobody's or that of fields: then hardly a picture follows another at that distance.
bool leaves_out_frames(const std::vector<std::int64_t>& begins, const frame_times& times, AVRational highest)
{
    if (!is_usual(highest) || av_cmp_q(highest, times.rate) <= 0) return false;
    // A few late pictures alone make the highest rate several times as high.
    if (av_q2d(highest) > 1.5 * av_q2d(times.rate) && has_room(begins, times)) return false;
    int single = 0, twofold = 0;
    int film = 0; // has frames of two and of three fields
    for (std::size_t i = 1; i < begins.size(); i++) {
        const auto distance = static_cast<double>(begins[i] - begins[i - 1]);
        const double frames = distance * av_q2d(times.unit) * av_q2d(highest);
        const auto is_about = [&](double wanted) { return std::abs(frames - wanted) < 0.2; };
        single += is_about(1);
        twofold += is_about(2);
        film += is_about(1.5);
    }
    return single > 1 + 4 * film + twofold / 20;
}

// Phones take pictures at uneven times, and fewer in the dark. At their average rate some would share a
// frame, and only one of them would be seen. Then it's the usual rate that has a frame for each. An average
// that is a hair off gives way to it, too.
AVRational rate_with_room(const std::vector<std::int64_t>& begins, frame_times times)
{
    const AVRational average = times.rate;
    const bool is_known = is_rate(average);
    const bool is_enough = is_known && has_room(begins, times);
    if (is_enough && is_usual(average)) return average;
    frame_fit best = is_known ? fit_into_frames(begins, times) : frame_fit{begins.size()};
    AVRational rate = average;
    for (const AVRational usual : usual_rates) {
        if (usual.den != 1) continue; // a hair too slow is one picture lost in half a minute
        if (is_enough && std::abs(av_q2d(usual) / av_q2d(average) - 1) > 0.01) continue;
        times.rate = usual;
        const frame_fit found = fit_into_frames(begins, times);
        if (found.single <= begins.size() / 2 || found.shared > best.shared) continue;
        if ((is_enough || found.shared == best.shared) && found.single < best.single) continue;
        best = found;
        rate = usual;
    }
    return rate;
}

constexpr double enough_seconds = 2.5; // after which 60 and 59.94 are apart

// When the next pictures are shown, in their order.
std::vector<std::int64_t> read_times(AVFormatContext& input, const AVStream& stream)
{
    std::vector<std::int64_t> begins;
    read_packets(input, stream, [&](const AVPacket& packet) {
        if (packet.pts == AV_NOPTS_VALUE) return true;
        begins.push_back(packet.pts);
        return static_cast<double>(packet.pts - begins.front()) * av_q2d(stream.time_base) <= enough_seconds;
    });
    std::ranges::sort(begins);
    return begins;
}

// Clocks that count milliseconds make 16 and 17 of them out of 59.94 pictures a second, and what follows from
// the first few is 62.5, or 1000 where pictures come in another order than they show.
AVRational rate_at_beginning(const AVFormatContext& input, const AVStream& stream, const frame_times& times,
                             const std::vector<std::int64_t>& all)
{
    std::vector<std::int64_t> begins = all;
    const bool is_cut =
        !all.empty() && static_cast<double>(all.back() - all.front()) * av_q2d(times.unit) > enough_seconds;
    if (is_cut) begins.resize(begins.size() - std::min<std::size_t>(begins.size(), 8)); // others come between
    const AVRational stated = stated_rate(stream);
    if (begins.size() < 3) return stated;

    const auto fits = [&](AVRational rate, double rounding) {
        return is_rate(rate) && unevenness(begins, times.unit, rate) <= rounding;
    };
    for (const AVRational rate : {stated, stream.r_frame_rate})
        if (fits(rate, 1 + 1e-6)) return rate;
    for (const AVRational rate : usual_rates)
        if (fits_with_gaps(all, times.unit, rate)) return rate;
    if (fits_with_gaps(all, times.unit, stated)) return stated;
    for (const AVRational rate : usual_rates)
        if (fits(rate, 2)) return rate;
    // They are uneven, or unusual. An average from the first few can be far off, too.
    const double seconds = static_cast<double>(begins.back() - begins.front()) * av_q2d(times.unit);
    const double average = static_cast<double>(begins.size() - 1) / seconds;
    if (seconds <= 0) return stated;
    const bool is_guess = (is_format(input, "mpegts") && !is_usual(stated)) || av_q2d(stated) > 2 * average;
    const AVRational roomy =
        rate_with_room(begins, {times.unit, is_guess ? AVRational{} : stated, times.start});
    return is_rate(roomy) ? roomy : av_d2q(average, 1000);
}

// Without an index `begins` gets the times that it was measured with.
AVRational measured_rate(AVFormatContext& input, const AVStream& stream, frame_times times,
                         std::vector<std::int64_t>& begins)
{
    go_to_beginning(input, stream, times.start);
    const std::vector<std::int64_t> first = read_times(input, stream);
    times.rate = rate_at_beginning(input, stream, times, first);
    if (!begins.empty()) return times.rate;
    begins = first;
    // Some recordings begin in the dark, or with a screen that stands still.
    const std::int64_t length =
        av_rescale_q(std::max<std::int64_t>(input.duration, 0), AV_TIME_BASE_Q, times.unit);
    for (const int third : {1, 2}) {
        const std::int64_t from = times.start + length * third / 3;
        if (av_seek_frame(&input, stream.index, from, AVSEEK_FLAG_BACKWARD) < 0) break;
        const std::vector<std::int64_t> later = read_times(input, stream);
        begins.insert(begins.end(), later.begin(), later.end());
        if (has_room(later, times)) continue;
        const AVRational roomy = rate_with_room(later, {times.unit, {}, times.start});
        if (is_rate(roomy)) times.rate = roomy;
    }
    return times.rate;
}

// --- Lengths

frame_counts stated_counts(const AVFormatContext& input, const AVStream& stream, std::int64_t first_begin,
                           AVRational frame_rate, const AVFrame& first)
{
    // Files may only know when the last of their streams ends. Some note it for each.
    std::int64_t file_end = input.duration;
    const AVDictionaryEntry* own = av_dict_get(stream.metadata, "DURATION", nullptr, 0);
    if (!own || av_parse_time(&file_end, own->value, 1) < 0 || file_end <= 0) file_end = input.duration;
    double end = static_cast<double>(file_end) / AV_TIME_BASE;
    const double rate = av_q2d(frame_rate);
    const double uncut =
        stream.nb_frames > 0 ? static_cast<double>(stream.nb_frames) : std::round(end * rate);

    const double unit = av_q2d(stream.time_base);
    auto start = static_cast<double>(first_begin);
    // Some files have one for all their streams, which the library may add to a start that is too late.
    const bool has_length = stream.duration > 0 && !is_format(input, "matroska") && !is_format(input, "nut");
    if (has_length && stream.start_time != AV_NOPTS_VALUE) {
        end = static_cast<double>(stream.start_time + stream.duration) * unit;
        // Where files only hold the times of decoding, the first picture comes out late.
        if (first.pts == AV_NOPTS_VALUE) start = static_cast<double>(stream.start_time);
    } else if (input.duration_estimation_method == AVFMT_DURATION_FROM_PTS) {
        end += 1 / rate; // it's the time at which the last frame begins
    }
    // The library makes it shorter when the file is.
    if (is_format(input, "avi") && stream.nb_frames > stream.duration) end = start * unit + uncut / rate;
    // Half a frame at the end is what sound or a coarse clock has left over. Where the pictures' own end is
    // known, the last one may be that short.
    const auto frames_but = [&](double left_over) {
        return std::ceil((end - start * unit) * rate - left_over);
    };
    const double stated = std::min(frames_but(0.51), uncut);
    // Pictures that stand longer than a frame make it longer than their number.
    const double shown = has_length ? frames_but(0.51) : own ? frames_but(0.2) : stated;

    // A damaged file may tell of billions, each with a mark of its own in the timeline.
    const auto most = static_cast<double>(std::clamp<std::int64_t>(avio_size(input.pb), 1, 100'000'000));
    const auto whole = [&](double count) {
        return count >= 1 ? static_cast<std::int32_t>(std::min(count, most)) : 0;
    };
    return {whole(shown), whole(uncut), whole(stated)};
}

// MP4 files of recorders and servers come in fragments, each with an index of its own. What stands before
// the first one may be told of the beginning alone.
bool has_fragments(AVIOContext& file)
{
    const std::int64_t before = avio_tell(&file);
    const std::int64_t size = avio_size(&file);
    bool found = false;
    std::int64_t at = 0;
    for (int boxes = 0; boxes < 100 && !found && at + 8 <= size; boxes++) {
        if (avio_seek(&file, at, SEEK_SET) != at) break;
        std::int64_t length = avio_rb32(&file);
        found = avio_rb32(&file) == MKBETAG('m', 'o', 'o', 'f');
        if (length == 1) length = static_cast<std::int64_t>(avio_rb64(&file));
        if (length < 8 || length > size - at) break;
        at += length;
    }
    avio_seek(&file, before, SEEK_SET);
    return found;
}

enum class reading { none, ending, all };

// What has to be read to know how long the pictures go on.
reading needed_reading(const AVFormatContext& input, const AVStream& stream, AVRational rate,
                       const frame_counts& counts)
{
    if (is_raw(input)) return reading::none;
    if (counts.stated == 0) return reading::all;
    // Who can't go back to the header leaves the highest number there.
    if (is_format(input, "avi") && counts.uncut > avio_size(input.pb) / 8) return reading::all;
    if (is_format(input, "mov")) {
        const bool is_unknown = stream.duration >= std::numeric_limits<std::uint32_t>::max() - 1;
        return is_unknown || (stream.nb_frames > 0 && has_fragments(*input.pb)) ? reading::all
                                                                                : reading::none;
    }
    // Some programs write into the header when the last picture begins, and not when it ends.
    if (is_format(input, "matroska") && !av_dict_get(stream.metadata, "DURATION", nullptr, 0))
        return reading::ending;
    if (is_format(input, "nut")) return reading::ending;
    // Nothing tells how long the last of uneven pictures stands.
    const bool is_uneven = !is_usual(stated_rate(stream)) || av_cmp_q(rate, stated_rate(stream)) != 0;
    if (is_format(input, "mpegts") && is_uneven) return reading::ending;
    // Without it the library takes the time at which the last packet is decoded.
    if (is_format(input, "flv"))
        return flv_value(header_of(*input.pb), "duration") > 0 ? reading::none : reading::all;
    // Here not every picture bears a time.
    return input.iformat->name == std::string_view("mpeg") ? reading::ending : reading::none;
}

// When the last picture is over. 0 when that can't be found.
std::int64_t find_end(AVFormatContext& input, AVStream& stream, const frame_times& times, reading from)
{
    const std::int64_t distance = times.time_of(1) - times.start;
    if (is_format(input, "mov") && from == reading::all) {
        // Without anybody who wants packets only the indexes are read.
        std::vector<AVDiscard> discarded;
        for (unsigned i = 0; i < input.nb_streams; i++)
            discarded.push_back(std::exchange(input.streams[i]->discard, AVDISCARD_ALL));
        read_packets(input, stream, [](const AVPacket&) { return true; });
        for (unsigned i = 0; i < input.nb_streams; i++)
            input.streams[i]->discard = discarded[i];
        const int count = avformat_index_get_entries_count(&stream);
        if (count == 0) return 0;
        return times.start + distance + avformat_index_get_entry(&stream, count - 1)->timestamp -
               avformat_index_get_entry(&stream, 0)->timestamp;
    }
    const std::int64_t second = av_rescale_q(1, {1, 1}, times.unit);
    if (from == reading::all || input.duration <= 0 ||
        av_seek_frame(
            &input, stream.index,
            std::max(av_rescale_q(input.duration, {1, AV_TIME_BASE}, times.unit) - second, times.start),
            AVSEEK_FLAG_BACKWARD) < 0)
        go_to_beginning(input, stream, times.start);
    std::int64_t end = 0;
    bool all_bear_times = true;
    read_packets(input, stream, [&](const AVPacket& packet) {
        if (packet.flags & AV_PKT_FLAG_DISCARD) return true; // somebody has cut it off
        const std::int64_t length = std::max(packet.duration, distance);
        if (packet.pts == AV_NOPTS_VALUE) all_bear_times = false;
        if (packet.pts != AV_NOPTS_VALUE) end = std::max(end, packet.pts + length);
        // Pictures come out as many frames after they are decoded as have to wait for others.
        if (!all_bear_times && packet.dts != AV_NOPTS_VALUE)
            end = std::max(end, packet.dts + length * (1 + stream.codecpar->video_delay));
        return true;
    });
    return end;
}

} // namespace

bool measure_movie(AVFormatContext& input, AVStream& stream, const AVFrame& first, frame_times& times,
                   frame_counts& counts)
{
    const AVRational stated = stated_rate(stream);
    const bool measures_rate = !states_rate(input, stream);
    frame_times averaged = times;
    std::vector<std::int64_t> begins = indexed_times(input, stream, times.start);
    const bool has_index = !begins.empty();
    averaged.rate = measures_rate ? measured_rate(input, stream, times, begins) : stated;
    times.rate = averaged.rate;
    if (has_index) times.rate = rate_with_room(begins, times);
    if (has_index && !rates_agree(stream) && leaves_out_frames(begins, times, stream.r_frame_rate))
        times.rate = stream.r_frame_rate;
    const bool leaves_out = av_cmp_q(times.rate, averaged.rate) != 0;
    times.late = fit_into_frames(begins, times).late;

    counts = stated_counts(input, stream, times.start, times.rate, first);
    const frame_counts before = stated_counts(input, stream, times.start, stated, first);
    counts.uncut = before.uncut;
    counts.stated = before.stated;
    counts.averaged = stated_counts(input, stream, times.start, averaged.rate, first).stated;
    if (is_raw(input)) counts.shown = 0;
    const reading needed = needed_reading(input, stream, times.rate, counts);
    if (needed == reading::none && !leaves_out) return measures_rate;
    // Where frames are left out, the header tells when the last picture is decoded, and it may show much
    // later.
    const std::int64_t end =
        find_end(input, stream, times, needed == reading::none ? reading::ending : needed);
    const auto correct = [&](std::int32_t& count, const frame_times& own) {
        const auto found =
            static_cast<std::int32_t>(std::clamp<std::int64_t>(own.number_at(end), 0, 100'000'000));
        count = needed == reading::all ? found : std::max(count, found);
    };
    correct(counts.shown, times);
    if (needed != reading::none) correct(counts.averaged, averaged);
    return true;
}
