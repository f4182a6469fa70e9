#pragma once

#include <memory>

class Installer;
class InstallerUI;

// What must hold before a check page may be passed: no device attached, no program running, no older product.
class DlgCondition
{
  public:
    virtual ~DlgCondition() = default;
    virtual bool evaluate(Installer& installer, InstallerUI& ui) = 0;
    void report(InstallerUI& ui, const char* text);
};

// Copies of a dialog share its condition.
using DlgConditionRef = std::shared_ptr<DlgCondition>;
