#pragma once

#include "platform/file.h"
#include "platform/replace_file.h"
#include "player/base/exceptions.h"

#include <cstdint>
#include <cstdio>
#include <span>
#include <string>
#include <vector>

namespace io {

class binary_reader
{
  public:
    virtual ~binary_reader() = default;
    // Fewer bytes than asked for mean the end of the data, which is no error. A null buffer skips.
    virtual std::int64_t read(void* buffer, std::int64_t count) = 0;
    virtual const char* name() const = 0;
};

class binary_writer
{
  public:
    virtual ~binary_writer() = default;
    // Writes everything or throws.
    virtual void write(const void* buffer, std::int64_t count) = 0;
    virtual void flush() = 0;
    virtual const char* name() const = 0;
};

// Reads exactly `count` bytes or throws io::eof_error.
void read_exactly(binary_reader& reader, void* buffer, std::int64_t count);
// Appends all that is left. What came before a failure is in the text.
void read_rest(binary_reader& reader, std::string& text);

// A file of the C library; errors carry its error texts.
class file : public binary_reader, public binary_writer
{
  public:
    file(const std::string& path, const char* mode);
    ~file() override;
    file(const file&) = delete;
    file& operator=(const file&) = delete;

    std::int64_t read(void* buffer, std::int64_t count) override;
    void write(const void* buffer, std::int64_t count) override;
    void flush() override;
    // Writers call it at their end: only now does the system tell of a full disk. Throws io::write_error.
    void close();
    const char* name() const override { return name_.c_str(); }
    std::FILE* handle() { return file_; }

  private:
    std::FILE* file_;
    std::string name_;
};

// A file without a buffer of its own; errors carry the name of the failed operation, such as "CreateFile".
class llfile : public binary_reader, public binary_writer
{
  public:
    llfile(const std::string& path, bool write);

    std::int64_t read(void* buffer, std::int64_t count) override;
    void write(const void* buffer, std::int64_t count) override;
    void flush() override {}
    void close();
    const char* name() const override { return name_.c_str(); }

    // The new position, or -1.
    std::int64_t seek(std::int64_t distance, platform::file::from where);
    std::int64_t tell();
    platform::file& handle() { return file_; }

  private:
    platform::file file_;
    std::string name_;
};

// Replaces the file of its name, whole and only by commit(); until then and without it the old one stays.
class file_replacement : public binary_writer
{
  public:
    explicit file_replacement(const std::string& path);

    void write(const void* buffer, std::int64_t count) override;
    void flush() override {}
    // Throws io::write_error when anything that was written didn't reach the disk.
    void commit();
    const char* name() const override { return name_.c_str(); }

  private:
    platform::file_replacement file_;
    std::string name_;
};

// Puts a buffer in front of another reader, which must outlive it.
class buffered_reader : public binary_reader
{
  public:
    buffered_reader(binary_reader& source, std::int64_t buffer_size = 32768);

    std::int64_t read(void* buffer, std::int64_t count) override;
    const char* name() const override { return source_.name(); }
    std::int64_t available() const { return end_ - cursor_; }
    void discard();
    // Goes back over bytes read since the last refill; false, and nothing done, when they are gone.
    bool unget(std::int64_t count);
    // Takes what is buffered, then the rest straight from the source.
    std::int64_t read_direct(void* buffer, std::int64_t count);

  private:
    std::int64_t take(unsigned char*& to, std::int64_t count);

    std::vector<unsigned char> buffer_;
    unsigned char* cursor_;
    unsigned char* end_;
    binary_reader& source_;
};

// Gathers small writes for another writer, which must outlive it. Its end can't report a failure: call
// flush() first where the bytes matter.
class buffered_writer : public binary_writer
{
  public:
    buffered_writer(binary_writer& target, std::int64_t buffer_size = 32768);
    ~buffered_writer() override;
    buffered_writer(const buffered_writer&) = delete;
    buffered_writer& operator=(const buffered_writer&) = delete;

    void write(const void* buffer, std::int64_t count) override;
    void flush() override;
    const char* name() const override { return target_.name(); }

  private:
    std::vector<unsigned char> buffer_;
    std::int64_t fill_ = 0;
    binary_writer& target_;
};

// Reads from bytes that someone else holds.
class memory_reader : public binary_reader
{
  public:
    explicit memory_reader(std::span<const unsigned char> bytes) : rest_(bytes) {}
    std::int64_t read(void* buffer, std::int64_t count) override;
    const char* name() const override { return "(memory_reader)"; }
    std::int64_t available() const { return static_cast<std::int64_t>(rest_.size()); }

  private:
    std::span<const unsigned char> rest_;
};

// Keeps what is written.
class memory_writer : public binary_writer
{
  public:
    void write(const void* buffer, std::int64_t count) override;
    void flush() override {}
    const char* name() const override { return "(memory_writer)"; }
    std::vector<unsigned char>& bytes() { return bytes_; }

  private:
    std::vector<unsigned char> bytes_;
};

} // namespace io
