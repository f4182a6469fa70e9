#pragma once

#include "player/formats/format.h"

#include <cstdint>
#include <string>

// What "file.ext,codec,quality,pcm" asks for; words that are missing are empty.
struct save_words {
    std::string path;
    std::string extension; // in lower case, with its dot
    std::string codec;
    std::string quality;
    bool compressed_sound = true;
};
save_words parse_save_words(const std::string& argument);

// "lowest", "low", "normal", "high", "best" or a number from 1 to 100. Each kind of file has its own scale,
// and takes anything else for the usual quality.
bool is_quality(const std::string& word);               // numbers beyond these count, too
int image_quality_from_name(const std::string& word);   // images and QIVF, 0 to 100
int quality_percent_from_name(const std::string& word); // QuickTime, 0 to 100

img::export_options image_options_of(const save_words& words);
int exr_compression_from_name(const std::string& word); // 0: the writer's own choice

// Four letters with the first one in the highest byte; a shorter word ends in blanks.
std::uint32_t codec_fourcc(const std::string& word);
