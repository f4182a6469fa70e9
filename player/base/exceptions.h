#pragma once

#include <exception>
#include <string>

// Every failure of the player's streams, archives and image files is one of these, thrown by value.
namespace io {

class exception : public std::exception
{
  public:
    exception(std::string name, std::string message) : name_(std::move(name)), message_(std::move(message)) {}
    // The name of the class, never the message.
    const char* what() const noexcept override = 0;
    // What failed: a path, the name of a stream, or a fixed tag such as "(reader)".
    virtual const char* name() const { return name_.c_str(); }
    virtual const char* message() const { return message_.c_str(); }

  private:
    std::string name_;
    std::string message_;
};

class invalid_format : public exception
{
  public:
    using exception::exception;
    const char* what() const noexcept override { return "io::invalid_format"; }
};

class invalid_signature : public invalid_format
{
  public:
    explicit invalid_signature(std::string name, std::string message = "Invalid signature")
        : invalid_format(std::move(name), std::move(message))
    {
    }
    const char* what() const noexcept override { return "io::invalid_signature"; }
};

class invalid_version : public invalid_format
{
  public:
    explicit invalid_version(std::string name) : invalid_format(std::move(name), "Invalid version") {}
    invalid_version(std::string name, std::string message)
        : invalid_format(std::move(name), std::move(message))
    {
    }
    const char* what() const noexcept override { return "io::invalid_version"; }
};

class invalid_count : public invalid_format
{
  public:
    explicit invalid_count(std::string name) : invalid_format(std::move(name), "Negative sequence size") {}
    const char* what() const noexcept override { return "io::invalid_count"; }
};

class invalid_array_size : public invalid_format
{
  public:
    explicit invalid_array_size(std::string name) : invalid_format(std::move(name), "Invalid array size") {}
    const char* what() const noexcept override { return "io::invalid_array_size"; }
};

class logic_error : public exception
{
  public:
    using exception::exception;
    const char* what() const noexcept override { return "io::logic_error"; }
};

class file_error : public exception
{
  public:
    file_error(std::string name, int error);
    file_error(std::string name, std::string message) : exception(std::move(name), std::move(message)) {}
    const char* what() const noexcept override = 0;
};

class open_error : public file_error
{
  public:
    using file_error::file_error;
    const char* what() const noexcept override { return "io::open_error"; }
};

class read_error : public file_error
{
  public:
    using file_error::file_error;
    const char* what() const noexcept override { return "io::read_error"; }
};

class seek_error : public file_error
{
  public:
    using file_error::file_error;
    const char* what() const noexcept override { return "io::seek_error"; }
};

class write_error : public file_error
{
  public:
    using file_error::file_error;
    const char* what() const noexcept override { return "io::write_error"; }
};

class eof_error : public read_error
{
  public:
    explicit eof_error(std::string name) : read_error(std::move(name), "Unexpected end of file") {}
    const char* what() const noexcept override { return "io::eof_error"; }
};

class compression_error : public exception
{
  public:
    compression_error(std::string name, const char* message)
        : exception(std::move(name), message ? message : "")
    {
    }
    const char* what() const noexcept override { return "io::compression_error"; }
};

class decompression_error : public exception
{
  public:
    decompression_error(std::string name, const char* message)
        : exception(std::move(name), message ? message : "")
    {
    }
    const char* what() const noexcept override { return "io::decompression_error"; }
};

} // namespace io
