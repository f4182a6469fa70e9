#pragma once

#include <functional>

enum class ProductChange { none, installation, uninstallation };

// Products are installed side by side, but one goes alone: it leaves what others need, so that meanwhile
// nobody may begin to need something. One that is put over itself leaves files to others, too, and counts as
// an uninstallation until then. An installation lasts until the product is registered, since nobody knows of
// it before.
//
// There is one for the whole program, and programs that it starts are a part of it. It keeps nobody out for
// ever: see ChangeLock.
//
// Who has to wait for long is told what for.
void beginProductChange(ProductChange change, const std::function<void(const char*)>& tell = {});
void endProductChange();
