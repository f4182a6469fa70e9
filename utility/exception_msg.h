#pragma once

namespace TUtils {

// The library's one exception: "[SequenceDetail::Block] Could not allocate memory". The text is cut after
// 1023 bytes.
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
