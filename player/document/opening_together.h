#pragma once

namespace jiv {

// Each layer that is opened has its work area loaded ahead, which would keep the next one waiting for its
// first frame. As long as one of these lives, that waits, too: in the end all are loaded.
class opening_together
{
  public:
    opening_together();
    ~opening_together();
    opening_together(const opening_together&) = delete;
    opening_together& operator=(const opening_together&) = delete;

    static bool is_going_on();
};

} // namespace jiv
