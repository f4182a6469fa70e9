#pragma once

#include <cstdint>
#include <vector>

class PluginBase;

// Libraries that are loaded while the program runs call the virtual operations below by their place: never
// change their order, and add new ones at the end only.

// An extension of some object, found there by its number.
class PluginInterface
{
  public:
    virtual ~PluginInterface() = default;
    virtual std::uint64_t getId() const = 0;
    virtual PluginBase* getOwner() const = 0;
    virtual const char* getName() const { return nullptr; }
    virtual void release(); // leaves it to the owner
};

class PluginBase
{
  public:
    PluginBase() = default;
    PluginBase(const PluginBase&) = delete;
    PluginBase& operator=(const PluginBase&) = delete;

    virtual ~PluginBase(); // releases the interfaces that it owns, the oldest first
    // The newest one with this number, or null.
    virtual PluginInterface* getInterface(std::uint64_t id);
    virtual void releaseInterface(PluginInterface*) {}
    virtual bool addInterface(PluginInterface* added, int owned);
    // Without releasing it. False when it was never added.
    virtual bool removeInterface(PluginInterface* removed);

  private:
    struct Attachment {
        PluginInterface* interface;
        bool owned;
    };
    std::vector<Attachment> attachments_;
};
