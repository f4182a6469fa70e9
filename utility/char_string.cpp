#include "utility/char_string.h"

#include <atomic>
#include <cstring>
#include <utility>

namespace TUtils {

CharString::CharString(const char* text)
{
    if (text) body_ = std::make_shared<std::string>(text);
}

// A C text ends at its first NUL. What follows one would be seen by view() and by nobody else.
CharString::CharString(std::string_view text)
    : body_(std::make_shared<std::string>(text.substr(0, text.find('\0'))))
{
}

CharString& CharString::assign(const char* text)
{
    if (!text)
        release();
    else if (text != c_str())
        body_ = std::make_shared<std::string>(text);
    return *this;
}

CharString& CharString::assignBytes(const char* text, int n)
{
    if (text && n > 0)
        body_ = std::make_shared<std::string>(text, strnlen(text, static_cast<std::size_t>(n)));
    else
        release();
    return *this;
}

CharString& CharString::moveAssign(CharString& source)
{
    if (body_ != source.body_) body_ = std::exchange(source.body_, nullptr);
    return *this;
}

CharString& CharString::append(const char* text)
{
    return text ? append(std::string_view(text)) : *this;
}

// `text` may be a part of the old text, which stays until the new one is complete.
CharString& CharString::append(std::string_view text)
{
    text = text.substr(0, text.find('\0'));
    if (isAlone())
        body_->append(text);
    else
        body_ = std::make_shared<std::string>(std::string(view()).append(text));
    return *this;
}

CharString& CharString::appendChar(char c)
{
    return c ? append(std::string_view(&c, 1)) : *this;
}

void CharString::reserve(int length, bool keep)
{
    const std::size_t room = length > 0 ? static_cast<std::size_t>(length) : 0;
    if (!isAlone())
        body_ = std::make_shared<std::string>(keep ? view().substr(0, room) : std::string_view());
    else if (body_->size() > room)
        body_->resize(room);
    body_->reserve(room);
}

bool CharString::isAlone() const
{
    if (body_.use_count() != 1) return false;
    // What other threads read through handles that are gone now comes before our changes.
    std::atomic_thread_fence(std::memory_order_acquire);
    return true;
}

void CharString::unshare()
{
    if (!isAlone()) body_ = std::make_shared<std::string>(*body_);
}

} // namespace TUtils
