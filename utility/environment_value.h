#pragma once

#include <string>

namespace TUtils {

// A setting that an environment variable may override. The variable is read once, at the first get(); one
// thread has to do that before others share the object.
class EnvironmentValue
{
  public:
    EnvironmentValue(const char* name, std::string defaultValue)
        : name_(name), value_(std::move(defaultValue))
    {
    }

    // The default when the variable is unset or empty.
    const std::string& get();

  private:
    const char* name_;
    std::string value_;
    bool evaluated_ = false;
};

} // namespace TUtils
