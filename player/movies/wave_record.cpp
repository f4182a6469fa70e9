#include "player/movies/wave_record.h"

#include <vector>

void write_wave_format(io::binary_archive_writer& archive, const wave_format& format)
{
    archive.write_type_version(typeid(wave_format), 0);
    for (const std::int32_t value : {format.rate, format.bits, format.channels})
        archive.write_u32(static_cast<std::uint32_t>(value));
}

wave_format read_wave_format(io::binary_archive_reader& archive)
{
    archive.read_type_version(typeid(wave_format), 0);
    wave_format format;
    for (std::int32_t* value : {&format.rate, &format.bits, &format.channels})
        *value = static_cast<std::int32_t>(archive.read_u32());
    return format;
}

void write_wave_record(io::binary_archive_writer& archive, const wave_format& format,
                       std::span<const unsigned char> samples)
{
    write_wave_format(archive, format);
    archive.write_sequence_size(std::ssize(samples));
    archive.write_bytes(samples.data(), std::ssize(samples));
}

void write_wave_record(io::binary_archive_writer& archive, const wave_context& clip)
{
    wave_context_wait(clip);
    write_wave_record(archive, wave_context_format(clip), wave_context_samples(clip));
}

std::shared_ptr<wave_context> read_wave_record(io::binary_archive_reader& archive)
{
    const wave_format format = read_wave_format(archive);
    std::vector<unsigned char> samples;
    archive.read_array(samples, archive.read_sequence_size());
    return make_wave_context(format, samples);
}
