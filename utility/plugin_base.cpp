#include "utility/plugin_base.h"

#include <algorithm>

void PluginInterface::release()
{
    if (PluginBase* owner = getOwner()) owner->releaseInterface(this);
}

PluginBase::~PluginBase()
{
    for (const Attachment& attachment : attachments_)
        if (attachment.owned) attachment.interface->release();
}

PluginInterface* PluginBase::getInterface(std::uint64_t id)
{
    const auto found = std::find_if(attachments_.rbegin(), attachments_.rend(),
                                    [&](const Attachment& a) { return a.interface->getId() == id; });
    return found == attachments_.rend() ? nullptr : found->interface;
}

bool PluginBase::addInterface(PluginInterface* added, int owned)
{
    attachments_.push_back({added, owned == 1});
    return true;
}

bool PluginBase::removeInterface(PluginInterface* removed)
{
    const auto found = std::find_if(attachments_.rbegin(), attachments_.rend(),
                                    [&](const Attachment& a) { return a.interface == removed; });
    if (found == attachments_.rend()) return false;
    attachments_.erase(std::next(found).base());
    return true;
}
