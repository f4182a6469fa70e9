#pragma once

#include "installer/product/product.h"

enum class PayloadKind { archive = 0, fileTree = 1, actionLog = 2 };
enum InitFlags {
    initUninstall = 0x01,   // there is no payload
    initMakeBackup = 0x02,  // of a previous installation
    initWithFileData = 0x04 // at once, not only when the dialogs start
};

// Reads where the product comes from, its archive or its action log, and from an archive its description.
TUtils::ErrorCode openProduct(Product& product, const char* path, std::int64_t offset, int flags,
                              PayloadKind kind);
TUtils::ErrorCode unpackAndParseXML(Product& product); // nothing when that has been done
