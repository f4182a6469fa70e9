/*
 * Connects libjpeg to memory and to C++ exceptions. Both constructors install the error handlers
 * before they create the library object, since creating it can already fail. The compressor's
 * output collects in a fixed buffer that is added to the caller's vector whenever it is full and
 * once more at the end.
 */
#include "player/formats/jpeg_library.h"

#include <stdexcept>

#include <jerror.h>

namespace img {

void jpeg_error_exit(j_common_ptr object)
{
    // The library expects that this function doesn't return, and throwing keeps to that.
    char text[JMSG_LENGTH_MAX];
    object->err->format_message(object, text);
    throw std::runtime_error(text);
}

namespace {

jpeg_error_mgr* start_errors(jpeg_error_mgr& errors)
{
    // Fills in all handlers, so replacements have to come after it.
    jpeg_std_error(&errors);
    errors.error_exit = jpeg_error_exit;
    errors.output_message = [](j_common_ptr) {}; // warnings, which the library would print
    return &errors;
}

} // namespace

jpeg_decompressor::jpeg_decompressor(std::span<const unsigned char> stream)
{
    state_.err = start_errors(errors_);
    errors_.emit_message = [](j_common_ptr object, int) {
        const int code = object->err->msg_code;
        if (code == JWRN_JPEG_EOF || code == JWRN_HIT_MARKER)
            static_cast<errors*>(object->err)->lacks_data = true;
    };
    // Clears the object except for `err`, which is why that is set before and the source after.
    jpeg_create_decompress(&state_);
    try {
        jpeg_mem_src(&state_, stream.data(), stream.size());
    } catch (...) { // an empty stream
        // A constructor that throws gets no destructor call, so the object is freed here.
        jpeg_destroy_decompress(&state_);
        throw;
    }
}

void jpeg_compressor::destination::restart()
{
    next_output_byte = buffer.data();
    free_in_buffer = buffer.size();
}

jpeg_compressor::jpeg_compressor(std::vector<unsigned char>& stream)
{
    state_.err = start_errors(errors_);
    jpeg_create_compress(&state_);

    destination_.stream = &stream;
    destination_.init_destination = [](j_compress_ptr c) { static_cast<destination*>(c->dest)->restart(); };
    destination_.empty_output_buffer = [](j_compress_ptr c) -> boolean {
        auto& to = *static_cast<destination*>(c->dest);
        // The whole buffer counts as full here, whatever free_in_buffer says. A stream of 70000
        // bytes comes as two times 32768 here and 4464 in term_destination.
        to.stream->insert(to.stream->end(), to.buffer.begin(), to.buffer.end());
        to.restart();
        return TRUE;
    };
    destination_.term_destination = [](j_compress_ptr c) {
        auto& to = *static_cast<destination*>(c->dest);
        to.stream->insert(to.stream->end(), to.buffer.data(), to.next_output_byte);
    };
    state_.dest = &destination_;
}

} // namespace img
