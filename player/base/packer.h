#pragma once

#include "player/base/streams.h"

#include <memory>

namespace io {

// Compresses what is written into one zlib stream for another writer, which must outlive it. Long streams are
// packed by all threads. Copies share the stream; the last one to go finishes it and can't report a failure:
// call flush() where the bytes matter.
class packer : public binary_writer
{
  public:
    explicit packer(binary_writer& target);

    void write(const void* buffer, std::int64_t count) override;
    // Completes the stream: nothing can be written after it.
    void flush() override;
    const char* name() const override;

  private:
    struct stream;
    std::shared_ptr<stream> stream_;
};

// Reads a zlib stream from another reader, which must outlive it. The read that reaches the end of the stream
// is short; one that finds the source at its end throws io::eof_error, because the stream may have been cut
// off.
class unpacker : public binary_reader
{
  public:
    explicit unpacker(binary_reader& source);

    std::int64_t read(void* buffer, std::int64_t count) override;
    // Call it after the last record: damage that left the data readable shows only at the end of the stream.
    void check_end();
    const char* name() const override;

  private:
    struct stream;
    std::shared_ptr<stream> stream_;
};

} // namespace io
