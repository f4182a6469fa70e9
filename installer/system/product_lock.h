#pragma once

#include "platform/file.h"

enum class ProductChange { none, installation, uninstallation, update };

// Products are installed side by side, but one goes alone: it leaves what others need, so that meanwhile
// nobody may begin to need something. An installation lasts until the product is registered, since nobody
// knows of it before. An update leaves things to others, too, and takes them back if it fails: it is alone
// until the new version is registered or the old one is back.
//
// There is one for the whole program, and programs that it starts are a part of it. It keeps nobody out for
// ever: see ChangeLock.
//
// False when this is a part of what has begun already.
bool beginProductChange(ProductChange change);
void endProductChange();

// Installations that go on side by side come one after the other to what others may have, too: while one of
// these lives, each replaces such files, and sets its values in them. Nobody waits for ever here, either. It
// isn't held while programs run that may ask something or install another product.
class InstallationTurn
{
  public:
    InstallationTurn();

  private:
    platform::file lock_;
};
