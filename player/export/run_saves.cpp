#include "player/export/run_saves.h"

#include "player/base/command_messages.h"
#include "player/export/save_words.h"
#include "player/export/saves.h"

#include <optional>

namespace {

// What nobody knows leaves the usual way to write such a file.
void report_unknown_words(const save_words& words, bool is_image)
{
    const auto report = [&](const char* what, const std::string& word) {
        command_printf("\"%s\": Unknown %s \"%s\"\n", words.path.c_str(), what, word.c_str());
    };
    if (is_image && !words.codec.empty() && exr_compression_from_name(words.codec) == 0)
        report("codec", words.codec);
    if (!is_quality(words.quality)) report("quality", words.quality);
}

// What the extension stands for. None when nothing is known about it, which has been reported.
std::optional<save_target> target_of(const save_words& words)
{
    save_target target{.path = words.path};
    const auto movie = [&](movie_kind kind, int quality) {
        target.what = save_target::kind::movie;
        target.movie = {.kind = kind,
                        .codec = codec_fourcc(words.codec),
                        .quality = quality,
                        .compressed_sound = words.compressed_sound};
    };
    if (words.extension == ".wav") {
        target.what = save_target::kind::wave;
        return target;
    }
    if (words.extension == ".avi")
        movie(movie_kind::avi, 0);
    else if (words.extension == ".mov")
        movie(movie_kind::quicktime, quality_percent_from_name(words.quality));
    else if (words.extension == ".qivf")
        movie(movie_kind::qivf, image_quality_from_name(words.quality));
    else if (img::is_supported_image(words.path))
        target.image = image_options_of(words);
    else {
        report_invalid_file_type(words.path);
        return std::nullopt;
    }
    report_unknown_words(words, target.what == save_target::kind::images);
    return target;
}

} // namespace

bool run_save_layer_as(const jiv::state& document, const track_info& layer, const std::string& argument)
{
    const std::optional<save_target> target = target_of(parse_save_words(argument));
    return target && make_layer_save(document, layer, *target)->run();
}

bool run_save_mask_as_sequence(const jiv::state& document, const std::string& argument)
{
    const std::optional<save_target> target = target_of(parse_save_words(argument));
    return target && make_mask_save(document, *target)->run();
}
