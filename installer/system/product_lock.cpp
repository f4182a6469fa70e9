#include "installer/system/product_lock.h"

#include "installer/system/change_lock.h"
#include "platform/environment.h"

#include <mutex>
#include <string>

namespace {

constexpr const char* partOfOther = "ZANTOR_PRODUCT_CHANGE"; // tells it to programs that we start

std::mutex mutex; // with windows, pages and changes have threads of their own
ProductChange current = ProductChange::none;
platform::file held;

} // namespace

bool beginProductChange(ProductChange change)
{
    static const bool isPart = platform::get_environment(partOfOther).has_value();
    const std::lock_guard guard(mutex);
    if (isPart || change == current || current == ProductChange::update) return false;
    if (current == ProductChange::none && openLockFile("zantor-products.lock", held) != 0) return false;
    current = change;
    platform::override_environment(partOfOther, "1");
    const bool isAlone = change != ProductChange::installation;
    waitForLock(held, isAlone,
                isAlone ? "Another installation is going on."
                        : "Another product is being removed or updated.");
    return true;
}

InstallationTurn::InstallationTurn()
{
    if (openLockFile("zantor-turn.lock", lock_) == 0)
        waitForLock(lock_, true, "Another installation changes files that this one may change, too.");
}

void endProductChange()
{
    const std::lock_guard guard(mutex);
    if (current == ProductChange::none) return;
    current = ProductChange::none;
    held.close();
    platform::override_environment(partOfOther, "");
}
