#pragma once

#include "player/base/archive.h"
#include "player/movies/wave_context.h"

#include <memory>
#include <span>

// Sound as a record of a binary archive: in compositions, and on its way to and from helper programs.

void write_wave_format(io::binary_archive_writer& archive, const wave_format& format);
wave_format read_wave_format(io::binary_archive_reader& archive);

void write_wave_record(io::binary_archive_writer& archive, const wave_format& format,
                       std::span<const unsigned char> samples);
// Waits for what is still loading.
void write_wave_record(io::binary_archive_writer& archive, const wave_context& clip);
// Null when the format can't be played; the archive is read past it all the same.
std::shared_ptr<wave_context> read_wave_record(io::binary_archive_reader& archive);
