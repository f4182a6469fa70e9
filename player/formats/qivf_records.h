#pragma once

#include "player/formats/qivf.h"

#include <new>

// How a movie file is made up: one record after another, each with its kind and length in front. The records
// of frames and of the whole file's texts hold smaller ones of the same form.
namespace img {

enum qivf_record_type : std::uint32_t {
    qivf_header_record = 1,
    qivf_index_record = 2,
    qivf_frame_record = 3, // its tiles follow it
    qivf_tile_record = 4,
    qivf_audio_record = 5,
    qivf_attributes_record = 6,
    qivf_timecode_part = 7,
    qivf_text_part = 8,
};

struct qivf_record {
    std::uint32_t type = 0;
    std::int32_t length = 0; // of what follows
};
static_assert(sizeof(qivf_record) == 8);

// Where a frame's records begin; 0 when it has none.
struct qivf_index_entry {
    std::uint64_t frame = 0;
    std::uint64_t audio = 0;
};
static_assert(sizeof(qivf_index_entry) == 16);
static_assert(sizeof(timecode) == 16);

// An index block as it is written. Other programs' blocks may be longer or shorter.
struct qivf_index_block {
    std::uint64_t next = 0; // 0: the last
    std::array<qivf_index_entry, 511> entries{};
};
static_assert(sizeof(qivf_index_block) == 8184);

// Memory may run out anywhere; callers get a code for that, too.
template <class Work>
int without_exceptions(Work work)
{
    try {
        return work();
    } catch (const std::bad_alloc&) {
        return qivf_out_of_memory;
    } catch (const std::exception&) {
        return qivf_system_error;
    }
}

} // namespace img
