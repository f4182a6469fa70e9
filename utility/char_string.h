#pragma once

#include <memory>
#include <string>
#include <string_view>

namespace TUtils {

// The text of this library and the installer: UTF-8, shared by its copies until one of them changes. A null
// handle has no text at all, which isn't the same as an empty one.
class CharString
{
  public:
    CharString() = default;
    CharString(const char* text); // null gives a null handle
    CharString(std::string_view text);
    CharString(const std::string& text) : CharString(std::string_view(text)) {}

    const char* c_str() const { return body_ ? body_->c_str() : nullptr; }
    // Empty for a null handle, as are the length and empty().
    std::string_view view() const { return body_ ? std::string_view(*body_) : std::string_view(); }
    int length() const { return static_cast<int>(view().size()); }
    bool empty() const { return view().empty(); }
    bool isNull() const { return !body_; }

    void release() { body_.reset(); }
    CharString& assign(const char* text);
    // At most n bytes, up to the text's end. A null text or an n of 0 releases the handle.
    CharString& assignBytes(const char* text, int n);
    // Empties the source, unless both share one text.
    CharString& moveAssign(CharString& source);
    CharString& append(const char* text);
    CharString& append(std::string_view text);
    CharString& appendChar(char c); // nothing for NUL

    // A text of its own with room for `length` bytes. With `keep`, as much of the old text as fits in there.
    void reserve(int length, bool keep);

    // Runs an operation that changes a C text in place, such as path.edit(cleanPath), and returns its result.
    template <class Operation>
    auto edit(Operation&& operation);

  private:
    bool isAlone() const;
    void unshare();

    std::shared_ptr<std::string> body_;
};

// The same for a standard string. The text may only become shorter.
template <class Operation>
auto editText(std::string& text, Operation&& operation)
{
    const auto result = operation(text.data());
    text.resize(std::string_view(text.c_str()).size());
    return result;
}

template <class Operation>
auto CharString::edit(Operation&& operation)
{
    if (!body_) return operation(static_cast<char*>(nullptr));
    unshare();
    return editText(*body_, operation);
}

struct StringPair {
    CharString first;
    CharString second;
};

} // namespace TUtils
