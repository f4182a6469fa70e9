#pragma once

#include "utility/critical_section.h"
#include "utility/file_stream.h"

#include <atomic>
#include <cstdarg>

// Takes log lines. Each may begin with its number, thread and time, and ends with CR LF. Several threads may
// print to one console.
class PConsole
{
  public:
    enum Prefix : unsigned { lineNumber = 1, localTime = 2, threadId = 4 };

    virtual ~PConsole() = default;
    virtual TUtils::ErrorCode open(const char*, std::uint32_t) { return {}; }
    virtual TUtils::ErrorCode close() { return {}; }

    // Nothing without a console: callers pass null when there is no log.
    [[gnu::format(printf, 2, 3)]] static void print(PConsole* console, const char* format, ...);
    [[gnu::format(printf, 2, 3)]] static void alert(PConsole* console, const char* format, ...);
    void printLine(const char* text);

    void setEnabled(bool enabled) { enabled_ = enabled; }
    void setPrefix(unsigned prefix) { prefix_ = prefix; }

  protected:
    // One whole line. Never called by two threads at once.
    virtual void write(const char* bytes, int length) = 0;

    TUtils::CriticalSection lock_;

  private:
    static void printFormatted(PConsole* console, const char* start, const char* format,
                               std::va_list arguments);

    unsigned lines_ = 0;
    std::atomic<bool> enabled_ = true;
    std::atomic<unsigned> prefix_ = lineNumber | localTime;
};

// A log file. Products are uninstalled from theirs, so a line that is missing in it has to be known: the
// first failure since open() is kept.
class PFileConsole : public PConsole
{
  public:
    ~PFileConsole() override { close().release(); }

    // PFileStream::append keeps an old file, any other flags empty it.
    TUtils::ErrorCode open(const char* name, std::uint32_t flags) override;
    TUtils::ErrorCode close() override; // gives the first failure
    TUtils::ErrorCode getError();
    bool isOpen() const { return log_.GetOpenCount() != 0; }
    TUtils::ErrorCode flush() { return log_.Flush(); }        // down to the disk
    void setFlushing(bool flushing) { flushing_ = flushing; } // each line down to the disk; off after open()

  protected:
    void write(const char* bytes, int length) override;

  private:
    void keep(TUtils::ErrorCode error);

    PFileStream log_;
    bool flushing_ = false;
    TUtils::ErrorCode error_;
};
