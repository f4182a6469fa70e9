#pragma once

#include "player/image/image.h"
#include "player/image/timecode.h"

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

// The player's own movie files: 8-bit pictures cut into tiles that are coded as JPEG one by one, with sound
// and texts. Nothing here throws; operations return a result code, 0 for success.
namespace img {

// Fixed numbers: users find them in messages.
enum qivf_result {
    qivf_access_denied = 1,
    qivf_bad_descriptor = 2,
    qivf_file_exists = 3,
    qivf_invalid_argument = 4,
    qivf_too_many_files = 5,
    qivf_no_such_file = 6,
    qivf_out_of_memory = 7,
    qivf_disk_full = 8,
    qivf_system_error = 9,
    qivf_bad_magic = 10, // 10 to 27 name the header's first wrong field
    qivf_bad_version = 11,
    qivf_bad_reserved = 12,
    qivf_bad_width = 13, // also a frame that differs from the movie
    qivf_bad_height = 14,
    qivf_bad_tile_width = 15,
    qivf_bad_tile_height = 16,
    qivf_bad_field_mode = 17,
    qivf_bad_layout = 18,
    qivf_bad_quality = 19,
    qivf_bad_entropy = 20,
    qivf_bad_audio = 21,
    qivf_bad_audio_rate = 22,
    qivf_bad_audio_bits = 23,
    qivf_bad_audio_channels = 24,
    qivf_bad_rate = 25,
    qivf_bad_second_ratio = 26,
    qivf_bad_flag = 27,
    qivf_end_of_file = 28,
    qivf_no_header = 29,
    qivf_no_index = 30,
    qivf_bad_index = 31,
    qivf_no_frame = 32,
    qivf_wrong_record = 33,
    qivf_not_decoded = 34, // one tile or more; the others are in place
    qivf_not_encoded = 35,
    qivf_bad_length = 36,
};
int qivf_result_from_errno(int error);
std::string qivf_result_text(int result);

// As it stands in the file.
struct qivf_header {
    std::array<char, 4> magic = {'Q', 'I', 'V', 'F'};
    std::uint32_t version = 1;
    std::uint64_t index = 0; // offset of the first index block; the writer fills it and the frame count
    std::uint32_t frame_count = 0;
    std::uint32_t reserved = 0;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::uint32_t tile_width = 0; // at most the picture's
    std::uint32_t tile_height = 0;
    std::uint32_t field_mode = 0; // 1: every tile is stored as two fields
    std::uint32_t layout = 1;
    std::uint32_t quality = 90;
    std::uint32_t entropy = 0; // 0 standard Huffman tables, 1 optimised ones, 2 arithmetic coding
    std::uint32_t has_audio = 0;
    std::uint32_t audio_rate = 0;
    std::uint32_t audio_bits = 0;
    std::uint32_t audio_channels = 0;
    std::uint32_t rate_num = 0; // frames per second
    std::uint32_t rate_den = 0;
    std::uint32_t second_num = 1;
    std::uint32_t second_den = 1;
    std::uint32_t flag = 0;
    std::array<unsigned char, 100> rest{};
};
static_assert(sizeof(qivf_header) == 192);
int qivf_check_header(const qivf_header& header);

struct qivf_frame {
    int width = 0;
    int height = 0;
    std::array<byte_plane, 3> planes; // red, green, blue
    std::vector<timecode> timecodes;
    std::vector<std::string> attributes; // key=value
};

// ---- Reading. All of it may run on several threads at once. ----

struct qivf_load_context;
// Null when the file can't be used; the result says why. The last owner closes the file.
std::shared_ptr<const qivf_load_context> qivf_open(const std::string& path, int& result);
std::uint64_t qivf_file_stamp(const qivf_load_context& movie); // see platform::file_info
// Its frame count is that of the index.
const qivf_header& qivf_get_header(const qivf_load_context& movie);
const std::vector<std::string>& qivf_get_attributes(const qivf_load_context& movie);
// Tiles that can't be decoded are black. The frame's memory is used again.
int qivf_read_frame(const qivf_load_context& movie, std::int64_t number, qivf_frame& frame);
int qivf_read_audio(const qivf_load_context& movie, std::int64_t number, std::vector<unsigned char>& samples);

// ---- Writing, by one thread at a time. ----

struct qivf_writer;
struct qivf_write_item {
    const qivf_frame* frame = nullptr; // null: no picture at this place
    std::span<const unsigned char> audio;
};
// Empties a file that is there already.
std::shared_ptr<qivf_writer> qivf_create(const std::string& path, const qivf_header& header,
                                         const std::vector<std::string>& attributes, int& result);
// Adds frames; a batch of some dozen keeps all threads busy. The file is complete after every call. A frame
// of another size than the movie's is left out and the others are written; after a failed write nothing more
// is.
int qivf_write_frames(qivf_writer& writer, std::span<const qivf_write_item> items);
// Closes the file. Returns the first failed write of all, so that a caller who tests nothing else hears of
// it. A writer that is destroyed without it closes its file, too.
int qivf_finish(qivf_writer& writer);

} // namespace img
