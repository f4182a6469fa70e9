#pragma once

#include "installer/payload/archive_writer.h"

class Pages;

// Refuses pages whose texts or pictures aren't there. A page that says "I accept the licence" needs one.
void checkShownFiles(Pages& pages, const ArchiveContents& contents);
