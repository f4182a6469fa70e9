#include "installer/system/product_lock.h"

#include "installer/system/change_lock.h"
#include "platform/environment.h"

#include <mutex>

namespace {

constexpr const char* partOfOther = "ZANTOR_PRODUCT_CHANGE"; // tells it to programs that we start

std::mutex mutex; // with windows, pages and changes have threads of their own
ProductChange current = ProductChange::none;
platform::file held;

} // namespace

void beginProductChange(ProductChange change)
{
    static const bool isPart = platform::get_environment(partOfOther).has_value();
    const std::lock_guard guard(mutex);
    if (isPart || change == current) return;
    if (current == ProductChange::none && openLockFile("zantor-products.lock", held) != 0) return;
    current = change;
    platform::override_environment(partOfOther, "1");
    waitForLock(held, change == ProductChange::uninstallation);
}

void endProductChange()
{
    const std::lock_guard guard(mutex);
    if (current == ProductChange::none) return;
    current = ProductChange::none;
    held.close();
    platform::override_environment(partOfOther, "");
}
