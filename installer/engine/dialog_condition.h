#pragma once

#include <memory>
#include <string>
#include <vector>

class Installer;
class InstallerUI;

// What must hold before a check page may be passed: no device attached, no program running, no older product.
class DlgCondition
{
  public:
    virtual ~DlgCondition() = default;
    virtual bool evaluate(Installer& installer, InstallerUI& ui) = 0;
    void report(InstallerUI& ui, const char* text);
    // What is to be done before the page may be passed, after an evaluation that said no.
    virtual std::string advice(Installer&) const { return {}; }
};

// Copies of a dialog share its condition.
using DlgConditionRef = std::shared_ptr<DlgCondition>;

class AttachedUsbCondition : public DlgCondition
{
  public:
    struct Device {
        unsigned vendor = 0;
        unsigned product = 0;
        bool expectAttached = false;
    };
    bool evaluate(Installer& installer, InstallerUI& ui) override;
    std::string advice(Installer& installer) const override;

    std::vector<Device> devices;
};

// Older products of others, which nobody but their user can uninstall.
class ExternalInstallationCondition : public DlgCondition
{
  public:
    struct Application {
        std::string name;
        int flags = 0; // of isApplicationRegistered()
    };
    bool evaluate(Installer& installer, InstallerUI& ui) override;
    std::string advice(Installer& installer) const override;

    std::vector<Application> applications;
};

// Shows the programs that still run, each time that these are others.
class RunningAppsCondition : public DlgCondition
{
  public:
    struct Program {
        std::string name;
        std::string folder; // wherever it lies, when this is empty
        bool shown = false;
    };
    bool evaluate(Installer& installer, InstallerUI& ui) override;
    std::string advice(Installer& installer) const override;

    std::vector<Program> programs;
};
