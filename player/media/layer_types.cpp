#include "player/media/layer_types.h"

#include <array>

namespace {

struct source_kind {
    const char* name;
    const char* info_key;
    char letter;
    bool image_like;
    bool single;
};

// By number of ti_source_type.
constexpr std::array<source_kind, 21> kinds{{
    {"none", "ti_st_none", 0, false, false},
    {"image", "ti_st_image", 0, true, true},
    {"sequence", "ti_st_sequence", 0, true, false},
    {"rtv", "ti_st_rtv", 'R', true, false},
    {"avi", "ti_st_avi", 'A', true, false},
    {"directshow", "ti_st_directshow", 'D', true, false},
    {"quicktime", "ti_st_quicktime", 'Q', true, false},
    {"wave", "ti_st_wave", 0, false, false},
    {"clipboard_image", "ti_st_clipboard_image", 0, false, true},
    {"shmem", "ti_st_shmem", 0, false, true},
    {"adjustment", "ti_st_adjustment", 0, false, true},
    {"brush", "ti_st_brush", 0, false, true},
    {"brush_sequence", "ti_st_brush_sequence", 0, false, false},
    {"ph_cine", "ti_st_ph_cine", 'P', true, false},
    {"text", "ti_st_text", 0, false, true},
    {"text_sequence", nullptr, 0, false, false},
    {"video", "ti_st_video", 0, false, true},
    {"embedded_audio", "ti_st_embedded_audio", 0, false, false},
    {"r3d", "ti_st_r3d", 'E', true, false},
    {"qivf", "ti_st_qivf", 'I', true, false},
    {nullptr, nullptr, 'F', true, false},
}};

// Compositions may hold any number.
const source_kind& kind_of(ti_source_type type)
{
    const auto i = static_cast<std::size_t>(type);
    return kinds[i < kinds.size() ? i : 0];
}

} // namespace

const char* source_type_name(ti_source_type type)
{
    return kind_of(type).name;
}

const char* source_type_info_key(ti_source_type type)
{
    return kind_of(type).info_key;
}

bool is_image_like(ti_source_type type)
{
    return kind_of(type).image_like;
}

bool is_reader_kind(ti_source_type type)
{
    return kind_of(type).letter != 0;
}

bool is_single_image(ti_source_type type)
{
    return kind_of(type).single;
}

char reader_letter(ti_source_type type)
{
    return kind_of(type).letter;
}

const char* channel_letters(channel_view channels)
{
    constexpr std::array<const char*, 12> letters{"B", "B", "RG", "G", "G", "RB",
                                                  "R", "R", "GB", "",  "A", "L"};
    const auto i = static_cast<std::size_t>(channels);
    return i < letters.size() ? letters[i] : "";
}
