#pragma once

#include "utility/file_stream.h"

#include <string>

class PXML;

// Root does what an action log, a backup and the description beside them say. So it reads only those that
// nobody else can have written, whoever owns their folder. Streams open them with PFileStream::own.

bool isOwnRecord(const std::string& path); // false for a missing one, too
// Why root doesn't act on it; empty for its own and for what is missing.
std::string objectionTo(const std::string& path);
// The same for a product's action log, its description and its backup.
std::string objectionToRecords(const std::string& log);

TUtils::ErrorCode parseOwnXml(PXML& tree, const char* path, int flags);
// Replaces the record. Only root may read the new one.
int writeRecord(const std::string& path, std::string_view text);
