#pragma once

#include <array>
#include <cstdio>
#include <span>
#include <vector>

#include <jpeglib.h>

// libjpeg with streams in memory. Its errors are std::runtime_errors with the library's text.
namespace img {

// For a library object's error manager in place of its own exit, which would end the program.
[[noreturn]] void jpeg_error_exit(j_common_ptr object);

// Reads the stream, which must outlive it. One that ends early decodes as far as it goes.
class jpeg_decompressor
{
  public:
    explicit jpeg_decompressor(std::span<const unsigned char> stream);
    ~jpeg_decompressor() { jpeg_destroy_decompress(&state_); }
    jpeg_decompressor(const jpeg_decompressor&) = delete;
    jpeg_decompressor& operator=(const jpeg_decompressor&) = delete;

    jpeg_decompress_struct* operator->() { return &state_; }
    j_decompress_ptr get() { return &state_; }
    // Whether the decoder has missed data. What should have come from it is grey.
    bool ended_early() const { return errors_.lacks_data; }

  private:
    struct errors : jpeg_error_mgr {
        bool lacks_data = false;
    };
    errors errors_;
    jpeg_decompress_struct state_;
};

// Adds its stream to the end of the bytes; they are complete after jpeg_finish_compress.
class jpeg_compressor
{
  public:
    explicit jpeg_compressor(std::vector<unsigned char>& stream);
    ~jpeg_compressor() { jpeg_destroy_compress(&state_); }
    jpeg_compressor(const jpeg_compressor&) = delete;
    jpeg_compressor& operator=(const jpeg_compressor&) = delete;

    jpeg_compress_struct* operator->() { return &state_; }
    j_compress_ptr get() { return &state_; }

  private:
    struct destination : jpeg_destination_mgr {
        std::vector<unsigned char>* stream;
        std::array<unsigned char, 32768> buffer;
        void restart();
    };

    jpeg_error_mgr errors_;
    destination destination_;
    jpeg_compress_struct state_;
};

} // namespace img
