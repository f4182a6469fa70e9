#pragma once

#include <memory>
#include <utility>

namespace lib {

// A value that copies share until one of them changes it. Layers are copied for undo, for saving and for
// every preload request: their thousands of frame names and painted canvases must cost nothing then.
template <class T>
class shared_value
{
  public:
    shared_value() = default;
    shared_value(T value) : value_(std::make_shared<T>(std::move(value))) {}

    const T& operator*() const { return get(); }
    const T* operator->() const { return &get(); }
    const T& get() const
    {
        static const T nothing{};
        return value_ ? *value_ : nothing;
    }
    // The value to change: a private copy first when others hold it too.
    T& edit()
    {
        if (!value_)
            value_ = std::make_shared<T>();
        else if (value_.use_count() > 1)
            value_ = std::make_shared<T>(*value_);
        else // another thread may just have let go of it: counting once more orders what it read before
             // what we write now
            std::shared_ptr<T>(value_).reset();
        return *value_;
    }
    void reset() { value_.reset(); }
    friend bool operator==(const shared_value& a, const shared_value& b)
    {
        return a.value_ == b.value_ || a.get() == b.get();
    }

  private:
    std::shared_ptr<T> value_;
};

} // namespace lib
