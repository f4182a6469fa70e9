#pragma once

#include <wx/window.h>

// A check box or radio button, whoever draws it.
class wxSettableControl
{
  public:
    virtual ~wxSettableControl() = default;
    virtual void SetValue(bool value) = 0;
    virtual bool GetValue() const = 0;
    virtual wxWindow* GetControl() = 0;
};
