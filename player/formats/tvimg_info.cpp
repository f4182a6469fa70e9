/*
 * Turns the blocks that describe a picture into entries of a text map. load_tvimg_info first sorts
 * out the kinds it knows, then reads the payload in one piece and gives it to the function for
 * that kind. It always uses up the payload, also for kinds it skips, so the caller can go on with
 * the next block.
 */
#include "player/base/printed.h"
#include "player/formats/tvimg_file.h"

#include <algorithm>

namespace img {

namespace {

using texts = std::map<std::string, std::string>;

// Expects at least 104 bytes, which next_block ensures: 16 floats for the matrix, an integer and 9
// more floats, each of 4 bytes. What follows them is ignored.
void add_camera(texts& info, const std::string& data)
{
    const auto number = [&](std::size_t i) {
        return printed("%f", static_cast<double>(load_little<float>(data.data() + 4 * i)));
    };
    std::string transform = "[";
    for (std::size_t row = 0; row < 4; row++) {
        transform += "  [ ";
        for (std::size_t column = 0; column < 4; column++)
            transform += number(4 * row + column) + " ";
        transform += "]";
    }
    info["camera_info/transform"] = transform + "]";
    info["camera_info/projection"] = std::to_string(load_little<std::int32_t>(data.data() + 64));
    // Counts in units of 4 bytes: the matrix is 0 to 15 and the projection, at byte 64, is 16. The
    // order of the names is the order in the file.
    std::size_t i = 17;
    for (const char* name : {"aperture", "fov", "targetDistance", "nearRange", "farRange", "nearClip",
                             "farClip", "focalLength", "fNumber"})
        info[std::string("camera_info/") + name] = number(i++);
}

std::string duration_text(std::int32_t milliseconds)
{
    // 3723400 ms are 3723.4 s: 1 hour, then 62 - 60 = 2 minutes, and 3723.4 - 3720 = 3.4 seconds,
    // written as "1h 2m 3.4s".
    const float time = static_cast<float>(milliseconds) * 0.001f;
    const int hours = static_cast<int>(time / 3600);
    const int minutes = static_cast<int>(time / 60) - 60 * hours;
    const float seconds = time - static_cast<float>(3600 * hours + 60 * minutes);
    return printed("%ih %im %.1fs", hours, minutes, static_cast<double>(seconds));
}

// The time, the scene's name and the project's folder; the last one's length is known.
void add_render(texts& info, const std::string& data, std::size_t folder_size)
{
    // The caller has checked that the data holds the 4 bytes of time and the folder; otherwise the
    // subtraction below would wrap. In 20 bytes with a folder of 8, the name has the 8 bytes
    // between.
    const std::string_view names = std::string_view(data).substr(4);
    info["render_time"] = duration_text(load_little<std::int32_t>(data.data()));
    info["scene_name"] = text_until_zero(names.substr(0, names.size() - folder_size));
    info["project_path"] = text_until_zero(names.substr(names.size() - folder_size));
}

// Keys and values take turns, and each ends with a zero byte. A key at the very end has no value.
void add_renderer(texts& info, std::string_view pairs)
{
    const auto next = [&] {
        const std::string text = text_until_zero(pairs);
        // The last text may lack its zero byte, and then one more than its length would be past
        // the end.
        pairs.remove_prefix(std::min(pairs.size(), text.size() + 1));
        return text;
    };
    while (!pairs.empty()) {
        const std::string key = next();
        if (!pairs.empty()) info["tavro_info/" + key] = next();
    }
}

// key=value;key=value
void add_attributes(texts& info, std::string_view pairs)
{
    while (!pairs.empty()) {
        // The length is given because the zero byte, which also separates pairs, would otherwise
        // end the set of separators.
        const std::string_view pair = pairs.substr(0, pairs.find_first_of(std::string_view(";\0", 2)));
        pairs.remove_prefix(std::min(pairs.size(), pair.size() + 1));
        const std::size_t equals = pair.find('=');
        // Only the first equals sign divides, so "a=b=c" gives a the value "b=c". Pairs without
        // one are dropped, and a value may be empty.
        if (equals != pair.npos) info[std::string(pair.substr(0, equals))] = pair.substr(equals + 1);
    }
}

} // namespace

void load_tvimg_info(tvimg_file& file, const tvimg_block& block, texts& info)
{
    switch (block.type) {
    case tvimg_camera:
    case tvimg_render:
    case tvimg_stamp:
    case tvimg_note:
    case tvimg_renderer:
    case tvimg_attributes:
        break;
    case tvimg_frame:
        // The number is in the block's header, so the payload is skipped like that of an unknown
        // kind.
        info["framenumber"] = std::to_string(block.at<std::uint32_t>(8));
        [[fallthrough]];
    default:
        return file.skip(block.payload);
    }

    // Only render blocks use this. In 64 bits, 4 plus the largest size stays large; in 32 bits it
    // would wrap to 3 and pass the check.
    const std::int64_t folder_size = block.at<std::uint32_t>(12);
    if (block.type == tvimg_render && block.payload < 4 + folder_size)
        file.refuse("Invalid render information");
    const std::string data = file.read_text(block.payload);
    switch (block.type) {
    case tvimg_camera:
        return add_camera(info, data);
    case tvimg_render:
        return add_render(info, data, static_cast<std::size_t>(folder_size));
    case tvimg_renderer:
        return add_renderer(info, data);
    case tvimg_attributes:
        return add_attributes(info, data);
    default:
        info[block.type == tvimg_stamp ? "stamp" : "note"] = text_until_zero(data);
    }
}

} // namespace img
