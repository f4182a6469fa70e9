#pragma once

#include "player/widgets/handlers.h"

// When the hint of what lies under the pointer shows, and where: once the pointer has rested there for a
// while. Handlers are only told apart here, never called, as they may be gone.
class hover_hint
{
  public:
    // The pointer did something else than rest.
    void restart(const ui::mouse_handler* handler, ui::point at);
    // The pointer is here now. A hint that shows stays where it is while the pointer moves a little.
    void track(const ui::mouse_handler* handler, ui::point at);

    // Returns whether it's to show now and not before.
    bool advance(int milliseconds);
    bool is_shown() const { return handler_ && clock_ < 0; }
    ui::point position() const { return position_; }

  private:
    const ui::mouse_handler* handler_ = nullptr;
    ui::point position_; // of the hint
    ui::point anchor_;   // where the pointer was last seen
    int clock_ = 2400;   // runs down
};
