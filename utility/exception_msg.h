#pragma once

namespace TUtils {

// An exception with a text like "[SequenceDetail::Block] Could not allocate memory", cut after 1023 bytes.
// Nothing here throws it: failures come back as an ErrorCode, and memory that runs out is a std::bad_alloc.
class ExceptionMsg
{
  public:
    [[gnu::format(printf, 2, 3)]] explicit ExceptionMsg(const char* format, ...);
    virtual ~ExceptionMsg() = default;
    virtual const char* message() const { return text_; }

  private:
    char text_[1024];
};

} // namespace TUtils
