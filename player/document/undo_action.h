#pragma once

#include "player/media/track_info.h"

#include <span>
#include <string>

namespace jiv {
class state;
}

// What it takes to reverse one edit. Records find their layers again by id or index, never by pointer, and
// look at each use whether the document still is as they left it.
class undo_action
{
  public:
    virtual ~undo_action() = default;
    // The entry of the menu: what would be undone, or redone.
    virtual std::u16string text() const = 0;
    virtual bool is_valid(const jiv::state& document) const = 0;
    // What undoing would bring back.
    virtual std::span<track_info> deleted() { return {}; }
    // Undoes, then redoes, and so on. True when the record is used up.
    virtual bool toggle(jiv::state& document) = 0;
};
